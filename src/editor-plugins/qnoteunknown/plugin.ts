/** Content from a newer version of the notes app: shown as a placeholder, and written back as it came. */
import type { AstNode, Editor } from 'hugerte'
import { ACTIVE_ELEMENTS, isActiveAttribute, removeActiveContent } from '../shared/active-content'
import { addBlockSerializer, collectKeyedValues, parseBlock, serializeEachSafely } from '../shared/blocks'
import { findAll, moveChildren } from '../shared/dom'
import { listen } from '../shared/events'
import { createNode, escapeHtml, parseInert, rawNode } from '../shared/markup'

/** The element's own HTML, encoded: the engine would take the tags out that it doesn't know. */
const SOURCE = 'data-qnote-source'
/** On a span that stands for such a tag in text that stays editable. */
const FOREIGN_TAG = 'data-qnote-foreign'
const INLINE_LOOK = { style: 'border-bottom: 3px solid rgba(224,224,224,1);', class: 'notype' }

export default function qnoteunknown(editor: Editor) {
  listen(editor, 'BeforeParseNote', ({ root }) => setAside(editor, root))
  editor.on('PreInit', () => {
    editor.parser.addNodeFilter('qnote-unknown', (nodes) => nodes.forEach((node) => buildPlaceholder(editor, node)))
    editor.parser.addNodeFilter('qnote-inline-unknown', (nodes) => nodes.forEach(markInline))
    editor.serializer.addAttributeFilter(FOREIGN_TAG, (nodes) => nodes.forEach((node) => restoreTag(editor, node)))
    addBlockSerializer(editor, 'qnote-unknown', (nodes) => serializeEachSafely(editor, nodes, restoreBlock))
    addBlockSerializer(editor, 'qnote-inline-unknown', (nodes) => serializeEachSafely(editor, nodes, unmarkInline))
  })
}

const encode = (html: string) => encodeURIComponent(html.toWellFormed())
const isForeign = (editor: Editor, name: string) => !editor.schema.isValid(name) && !ACTIVE_ELEMENTS.includes(name)

function setAside(editor: Editor, root: HTMLElement) {
  for (const element of findAll(root, 'qnote-unknown:not(qnote-unknown *)')) {
    element.setAttribute(SOURCE, encode(element.outerHTML))
    element.replaceChildren()
  }
  for (const element of findAll(root, 'qnote-inline-unknown :not(svg *)')) {
    if (!isForeign(editor, element.localName)) continue
    const span = root.ownerDocument.createElement('span')
    moveChildren(element, span)
    span.setAttribute(FOREIGN_TAG, encode(element.outerHTML))
    element.replaceWith(span)
  }
}

function buildPlaceholder(editor: Editor, node: AstNode) {
  const html =
    '<div class="plugin-qnoteunknown notype" contenteditable="false" data-delete-twice="true" ' +
    'data-qnote-tag="qnote-unknown" data-forbidden-tool="All" data-no-wordcount="true">' +
    '<div class="plugin-qnoteunknown-wrapper"><div class="text-container">' +
    `<p class="plugin-qnoteunknown-text">当前应用版本暂不支持${escapeHtml(node.attr('alt') || '该数据')}显示</p>` +
    '<p class="plugin-qnoteunknown-tips">请升级至最新版本</p></div></div>' +
    `<div class="plugin-qnoteunknown-content" data-qnote-key="content" data-value-attr="${SOURCE}" ` +
    `${SOURCE}="${escapeHtml(node.attr(SOURCE) ?? '')}"></div></div>`
  node.replace(parseBlock(editor, html))
}

function restoreBlock(block: AstNode) {
  const stored = parseInert(decodeURIComponent(collectKeyedValues(block).content![0]!))
  removeActiveContent(stored)
  block.replace(rawNode(stored.innerHTML))
}

function restoreTag(editor: Editor, span: AstNode) {
  const source = new URLSearchParams(`tag=${span.attr(FOREIGN_TAG)}`).get('tag')!
  const element = parseInert(source).firstElementChild
  if (!element || !isForeign(editor, element.localName)) return span.unwrap()
  const attributes = [...element.attributes].filter(({ name, value }) => !isActiveAttribute(name, value))
  span.replace(
    createNode(
      element.localName,
      Object.fromEntries(attributes.map(({ name, value }) => [name, value])),
      span.children(),
    ),
  )
}

function markInline(node: AstNode) {
  // An insertion may parse the paragraph around the caret again.
  if (node.attr('data-qnote-tag')) return
  for (const [name, value] of Object.entries(INLINE_LOOK)) {
    node.attr({ [`data-own-${name}`]: node.attr(name) ?? null, [name]: value })
  }
  node.attr('data-qnote-tag', 'qnote-inline-unknown')
}

function unmarkInline(node: AstNode) {
  for (const name of Object.keys(INLINE_LOOK)) {
    node.attr({ [name]: node.attr(`data-own-${name}`) ?? null, [`data-own-${name}`]: null })
  }
  node.attr({ 'data-qnote-tag': null, 'data-mce-style': null })
}
