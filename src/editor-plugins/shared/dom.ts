/**
 * Finding one's way in the editing document. It lies in a frame, so `instanceof` fails for its nodes: use `isElement`
 * and `isText`.
 */
import type { Editor } from 'hugerte'

type MaybeNode = Node | null | undefined

/** Holds the caret where there is no text. */
export const FILLER = '\uFEFF'
/** What the engine drops with all its content when it saves: pop-ups, caret containers, copies of selected blocks. */
export const TRANSIENT = '[data-mce-bogus="all"]'
export const BOOKMARK = '[data-mce-type="bookmark"]'
export const TITLE_BLOCK = '.plugin-title'
export const CONFIG_BLOCK = '.plugin-qnoteconfig'
/** The start or end marker of a font decoration. */
export const MARKER = '.plugin-qnotefont'
export const SYMBOL = '.plugin-symbol'
export const POPUP = '.plugin-popover, .plugin-bubble'
export const LIST = 'ul, ol, dl'

export const isElement = (node: MaybeNode): node is HTMLElement => node?.nodeType === Node.ELEMENT_NODE
export const isText = (node: MaybeNode): node is Text => node?.nodeType === Node.TEXT_NODE

export const matches = (node: MaybeNode, selector: string): boolean => isElement(node) && node.matches(selector)

/** The node itself or its nearest ancestor that matches; text nodes are welcome. */
export function closest(node: MaybeNode, selector: string): HTMLElement | null {
  return (isElement(node) ? node : node?.parentElement)?.closest<HTMLElement>(selector) ?? null
}

export function findAll<T extends Element = HTMLElement>(root: ParentNode, selector: string): T[] {
  return [...root.querySelectorAll<T>(selector)]
}

/** The matching elements that belong to the note, which those in transient elements don't. */
export function findInNote(editor: Editor, selector: string): HTMLElement[] {
  return findAll(editor.getBody(), selector).filter((element) => !element.closest(TRANSIENT))
}

export const titleBlock = (editor: Editor) => editor.getBody().querySelector<HTMLElement>(TITLE_BLOCK)
export const titleHeading = (editor: Editor) => titleBlock(editor)?.querySelector('h1') ?? null
export const configBlock = (editor: Editor) => editor.getBody().querySelector<HTMLElement>(CONFIG_BLOCK)

/** The last of the blocks that stand before the note's content. */
export const headEnd = (editor: Editor) => configBlock(editor) ?? titleBlock(editor)

const contentSelector = (editor: Editor) => `${configBlock(editor) ? CONFIG_BLOCK : TITLE_BLOCK} ~ :not(${TRANSIENT})`

export const firstContentElement = (editor: Editor) =>
  editor.getBody().querySelector<HTMLElement>(contentSelector(editor))
export const contentElements = (editor: Editor) => findAll(editor.getBody(), contentSelector(editor))

/** The node alone when it matches, else its matching ancestors, nearest first. */
export function parentsOrSelf(editor: Editor, node: MaybeNode, selector: string): HTMLElement[] {
  return matches(node, selector) ? [node as HTMLElement] : parentsUnlessSelf(editor, node, selector)
}

/** @public */
export function parentsUnlessSelf(editor: Editor, node: MaybeNode, selector: string): HTMLElement[] {
  return !node || matches(node, selector) ? [] : editor.dom.getParents<HTMLElement>(node, selector)
}

export function previousElementSibling(node: MaybeNode, selector = '*'): HTMLElement | null {
  const sibling = (node as Element | Text | null | undefined)?.previousElementSibling
  return matches(sibling, selector) ? (sibling as HTMLElement) : null
}

export function nextElementSibling(node: MaybeNode, selector = '*'): HTMLElement | null {
  const sibling = (node as Element | Text | null | undefined)?.nextElementSibling
  return matches(sibling, selector) ? (sibling as HTMLElement) : null
}

export function getAttr(node: MaybeNode, name: string): string {
  return (isElement(node) && node.getAttribute(name)) || ''
}

export function setAttr(node: MaybeNode, name: string, value: string) {
  if (isElement(node) && name) node.setAttribute(name, value)
}

export function unwrap(element: Element) {
  const children = element.ownerDocument.createDocumentFragment()
  moveChildren(element, children)
  element.replaceWith(children)
}

export function moveChildren(from: Node, to: Node) {
  while (from.firstChild) to.appendChild(from.firstChild)
}

/** Puts an element of another name, with the same attributes and children, in the element's place. */
export function rename(element: Element, name: string): HTMLElement {
  const renamed = element.ownerDocument.createElement(name)
  for (const attribute of element.attributes) renamed.setAttributeNode(attribute.cloneNode() as Attr)
  moveChildren(element, renamed)
  element.replaceWith(renamed)
  return renamed
}

export const indexOfNode = (node: Node) => Array.prototype.indexOf.call(node.parentNode?.childNodes ?? [], node)

/** The last child that the engine didn't put there for its own purposes. */
export function lastRealChild(element: Element): ChildNode | undefined {
  return [...element.childNodes].findLast((child) => !matches(child, '[data-mce-bogus]'))
}

export function paragraphHasContent(element: Element): boolean {
  return Boolean(element.textContent.trim() || element.querySelector(`${SYMBOL}, ${MARKER}`))
}

/** The element after or before the node's paragraph or list item; at the edge of a list, the one beside the list. */
export function adjacentBlockElement(node: Node, forward: boolean): HTMLElement | null {
  const beside = forward ? nextElementSibling : previousElementSibling
  const block = closest(node.parentNode, 'p') ?? closest(node.parentNode, 'li')
  return beside(block) ?? beside(closest(block, LIST))
}

/** Takes away the engine's floating toolbar. */
export function removeContextToolbar() {
  document.querySelector('.tox-pop')?.remove()
}

export function textNodesOf(root: Node): Text[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  return texts
}
