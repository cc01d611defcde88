/**
 * The convention that every block plug-in follows. While a note is edited, a stored element is a non-editable `div` or
 * `span` whose `data-qnote-tag` names it; the parts that hold its data carry `data-qnote-key`. A parser rule builds
 * the block, a serializer rule turns it back.
 */
import hugerte, { type AstNode, type Editor } from 'hugerte'
import { getAttr } from './dom'
import { listen, log } from './events'
import { rawNode, serializeChildren, serializeNode } from './markup'
import { option } from './options'

/** Both kinds of rule are added in the editor's `PreInit` event: parser and serializer don't exist earlier. */
export function addBlockSerializer(
  editor: Editor,
  tag: string,
  callback: (nodes: AstNode[], args: Record<string, unknown>) => void,
) {
  editor.serializer.addAttributeFilter('data-qnote-tag', (nodes, _name, args) =>
    callback(
      nodes.filter((node) => node.attr('data-qnote-tag') === tag),
      args,
    ),
  )
}

const blockParsers = new WeakMap<Editor, Editor['parser']>()

/**
 * The node for a block's own markup, taken as it is: the builder has escaped whatever comes from outside. Markup of
 * several elements, or of none, gives a fragment, which is written without a tag of its own.
 */
export function parseBlock(editor: Editor, html: string): AstNode {
  const settings = { validate: false, sanitize: false, forced_root_block: false } as const
  if (!blockParsers.has(editor)) blockParsers.set(editor, hugerte.html.DomParser(settings, editor.schema))
  const fragment = blockParsers.get(editor)!.parse(html)
  return fragment.firstChild && fragment.firstChild === fragment.lastChild ? fragment.firstChild.remove() : fragment
}

/** The data of a block by key: the attribute that `data-value-attr` names, else the keyed element's inner HTML. */
export function collectKeyedValues(block: AstNode, values: Partial<Record<string, string[]>> = {}) {
  for (const node of block.children()) {
    const key = node.attr('data-qnote-key')
    if (key) (values[key] ??= []).push(keyedValue(node))
    else collectKeyedValues(node, values)
  }
  return values
}

function keyedValue(node: AstNode): string {
  const attribute = node.attr('data-value-attr')
  if (attribute) return node.attr(attribute) ?? ''
  const html = serializeChildren(node)
  return html === '&nbsp;' ? '' : html
}

/** What was last written for each block of the open note, by `data-plugin-id`. */
const lastForms = new WeakMap<Editor, Map<string, AstNode[]>>()

function lastFormsOf(editor: Editor) {
  if (!lastForms.has(editor)) {
    lastForms.set(editor, new Map())
    listen(editor, 'QnoteChange', () => lastForms.get(editor)!.clear())
  }
  return lastForms.get(editor)!
}

/** A block whose conversion throws is written as it was the last time, and doesn't keep the others from being saved. */
export function serializeEachSafely(editor: Editor, nodes: AstNode[], convert: (node: AstNode) => void) {
  const forms = lastFormsOf(editor)
  for (const node of nodes) {
    const { parent, prev, next } = node
    const id = node.attr('data-copy') ? undefined : node.attr('data-plugin-id')
    try {
      convert(node)
      if (id) forms.set(id, siblingsUpTo(prev ? prev.next : parent?.firstChild, next))
    } catch (error) {
      console.error(error)
      log(editor, `[qnote-serializer error] 序列化失败 ${node.attr('data-qnote-tag')} ${serializeNode(node)} `)
      const lastForm = id && forms.get(id)
      if (lastForm && node.parent) node.replace(rawNode(lastForm.map(serializeNode).join('')))
      else node.remove()
    }
  }
}

function siblingsUpTo(first: AstNode | null | undefined, end: AstNode | null | undefined): AstNode[] {
  const siblings: AstNode[] = []
  for (let node = first; node && node !== end; node = node.next) siblings.push(node)
  return siblings
}

export function noteBlockElementNames(editor: Editor): string[] {
  return Object.keys(editor.schema.getBlockElements()).filter((name) => name.includes('qnote-'))
}

export function isNoteBlockElement(editor: Editor, node: Node | null | undefined): boolean {
  return option(editor, 'qnote_block_elements').includes(getAttr(node, 'data-qnote-tag'))
}

export function isNoteInlineElement(editor: Editor, node: Node | null | undefined): boolean {
  return option(editor, 'qnote_inline_elements').includes(getAttr(node, 'data-qnote-tag'))
}

/** On the body while a whole note is loaded. Limits hold for what is added, never for what a note already has. */
export const LOADING_CLASS = 'qnotechangging'
export const isLoadingNote = (editor: Editor) => editor.getBody().classList.contains(LOADING_CLASS)
