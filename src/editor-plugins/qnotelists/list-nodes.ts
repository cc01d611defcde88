/** Which lists and items the selection touches. No search leaves the table cell that it starts in. */
import type { Editor } from 'hugerte'
import { closest, findAll, LIST, matches } from '../shared/dom'

export const ITEM = 'li, dt, dd'
/** A to-do list inside an item counts as the item's content. */
export const NESTED_LIST = 'ol, ul'

export const listScopeOf = (editor: Editor, node: Node): HTMLElement => closest(node, 'td, th') ?? editor.getBody()

export function closestInScope(editor: Editor, node: Node | null | undefined, selector: string): HTMLElement | null {
  const found = closest(node, selector)
  return found && listScopeOf(editor, node!).contains(found) ? found : null
}

export function nearestListOf(editor: Editor, node: Node = editor.selection.getStart(true)) {
  return closestInScope(editor, node, LIST)
}

/** @public */
export function outermostListOf(editor: Editor, node: Node): HTMLElement | null {
  const list = nearestListOf(editor, node)
  return list && (outermostListOf(editor, list.parentNode!) ?? list)
}

export function selectedItemsOf(editor: Editor): HTMLElement[] {
  const items = editor.selection.getSelectedBlocks().map((block) => closestInScope(editor, block, ITEM))
  return [...new Set(items)].filter((item) => item !== null)
}

export function selectedRootListsOf(editor: Editor): HTMLElement[] {
  const lists = editor.selection.getSelectedBlocks().filter((block) => block.matches(LIST))
  const roots = [editor.selection.getStart(true), ...lists].map((node) => outermostListOf(editor, node))
  return [...new Set(roots)].filter((list) => list !== null)
}

export function selectedSubListsOf(editor: Editor): Element[] {
  const nearest = nearestListOf(editor)
  const blocks = editor.selection.getSelectedBlocks()
  if (nearest && blocks.length === 1 && blocks[0] === nearest) return findAll(nearest, LIST)
  return blocks.filter((block) => block.matches(LIST) && block !== nearest)
}

export const isTextBlock = (editor: Editor, node: Node | null) =>
  Boolean(node && node.nodeName in editor.schema.getTextBlockElements())

/** A list that belongs to the engine's own interface, and not to the note. */
export const isEngineList = (list: Element) => /\btox-/.test(list.className)

/** Symbols and decoration markers hold no text, and are content all the same. */
export function isEmpty(editor: Editor, element: Element): boolean {
  return editor.dom.isEmpty(element) && !element.querySelector('[data-qnote-tag]:not(dl)')
}

export const isLineBreak = (node: Node | null | undefined) => matches(node, 'br')

export const placeholderBreak = (editor: Editor) => editor.dom.create('br', { 'data-mce-bogus': '1' })
