/** The short way to a block's markup, and to its two rules. */
import type { AstNode, Editor } from 'hugerte'
import { addBlockSerializer, parseBlock, serializeEachSafely } from './blocks'
import { attributesHtml, descendants } from './markup'

export type Attributes = Record<string, string | number | undefined>

const VOID_ELEMENTS = ['img', 'input']

/** The markup of an element. Attribute values are escaped, and undefined ones left out; the children are markup. */
export function tag(name: string, attributes: Attributes = {}, ...children: string[]): string {
  const start = `<${name}${attributesHtml(attributes)}>`
  return VOID_ELEMENTS.includes(name) ? start : `${start}${children.join('')}</${name}>`
}

export const div = (classes: string, ...children: string[]) => tag('div', { class: classes }, ...children)

/** The style sheet shows the text, so that it is neither counted, searched nor copied. */
export const shownText = (name: string, text: string, classes = '') =>
  tag(name, { class: `${classes} showattrcontent`.trim(), 'data-qnote-content': text })

/** What the outer element of a block carries. */
export const blockAttributes = (element: string) => ({
  contenteditable: 'false',
  'data-qnote-tag': element,
  'data-delete-twice': 'true',
})

/** Every attribute of a node; one that it lacks reads as undefined. */
export const attributesOf = (node?: AstNode): Partial<Record<string, string>> => ({ ...node?.attributes?.map })

/** For a stored element: the attributes of these names, from the node's `data-` attributes of the same names. */
export const dataOf = (node: AstNode, ...names: string[]) =>
  Object.fromEntries(names.map((name) => [name, node.attr(`data-${name}`) ?? '']))

export const isStored = (resource: AstNode | undefined): resource is AstNode => resource?.attr('data-file-done') === '1'
export const isCopy = (block: AstNode) => block.attr('data-copy') === '1'

/** The node of a block that carries the data of its file. */
export const resourceOf = (block: AstNode) => descendants(block, [block]).find((node) => node.attr('data-file-uid'))

export const nodesOfClass = (root: AstNode, name: string) =>
  descendants(root).filter((node) => node.attr('class')?.split(' ').includes(name))

interface BlockRules {
  /** The block for a stored element, as markup or as a node. The empty string refuses the element. */
  parse(stored: AstNode): string | AstNode
  /** The stored element for a block. Without one, the block is left out. */
  serialize?(block: AstNode): AstNode | undefined
}

export function addBlockRules(editor: Editor, element: string, { parse, serialize }: BlockRules) {
  const replace = (node: AstNode, other?: AstNode) => void (other ? node.replace(other) : node.remove())
  editor.on('PreInit', () => {
    editor.parser.addNodeFilter(element, (nodes) => {
      for (const node of nodes) {
        const block = parse(node)
        replace(node, typeof block === 'string' ? (block ? parseBlock(editor, block) : undefined) : block)
      }
    })
    if (!serialize) return
    addBlockSerializer(editor, element, (blocks) =>
      serializeEachSafely(editor, blocks, (block) => replace(block, serialize(block))),
    )
  })
}
