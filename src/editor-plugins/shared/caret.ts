/** Placing the caret, and asking where it is. */
import type { Editor } from 'hugerte'
import { BOOKMARK, closest, findAll, firstContentElement, indexOfNode, isText, TITLE_BLOCK, unwrap } from './dom'
import type { CaretPosition } from './events'

export function setCaret(editor: Editor, container: Node, offset = 0) {
  const range = editor.dom.createRng()
  range.setStart(container, offset)
  range.collapse(true)
  editor.selection.setRng(range)
}

export const setCaretBefore = (editor: Editor, node: Node) => setCaret(editor, node.parentNode!, indexOfNode(node))
export const setCaretAfter = (editor: Editor, node: Node) => setCaret(editor, node.parentNode!, indexOfNode(node) + 1)
export const setCaretAtEnd = (editor: Editor, node: Node) => setCaret(editor, node, lengthOf(node))

const lengthOf = (node: Node) => (isText(node) ? node.length : node.childNodes.length)

/** Selects from before the first node to after the last. */
export function selectNodes(editor: Editor, first: Node, last = first) {
  const range = editor.dom.createRng()
  range.setStartBefore(first)
  range.setEndAfter(last)
  editor.selection.setRng(range)
}

export function rangeOverContents(editor: Editor, node: Node): Range {
  const range = editor.dom.createRng()
  range.selectNodeContents(node)
  return range
}

/** Collapses the selection to its end and puts a bookmark marker there. */
export function placeCaretMarker(editor: Editor): HTMLElement {
  const marker = editor.dom.create('span', { 'data-mce-type': 'bookmark', id: editor.dom.uniqueId() }, '\uFEFF')
  const range = editor.selection.getRng().cloneRange()
  range.collapse(false)
  range.insertNode(marker)
  // Inserting at the edge of a text leaves an empty one, which would count as the marker's neighbour.
  for (const side of [marker.previousSibling, marker.nextSibling]) if (isText(side) && !side.length) side.remove()
  setCaretBefore(editor, marker)
  return marker
}

/** Text that has found its way into a marker stays. */
export function removeBookmarks(editor: Editor) {
  for (const marker of findAll(editor.getBody(), BOOKMARK)) {
    if (marker.textContent.replaceAll('\uFEFF', '')) unwrap(marker)
    else marker.remove()
  }
}

/** The text of a list item doesn't count, although a to-do list carries a note tag. A block in the item does. */
export function isCaretInNoteBlock(editor: Editor, excludeTitle = false): boolean {
  const { startContainer } = editor.selection.getRng()
  const item = closest(startContainer, 'li')
  const isItemText = item && !item.contains(closest(startContainer, 'div[data-qnote-tag]'))
  if (isItemText || !closest(startContainer, '[data-qnote-tag]')) return false
  return !(excludeTitle && closest(startContainer.parentNode, '[data-qnote-tag]')?.matches(TITLE_BLOCK))
}

export function caretPosition(editor: Editor): CaretPosition {
  const range = editor.selection.getRng().cloneRange()
  range.collapse(true)
  const { startContainer: container, startOffset: offset } = range
  return {
    getNode: () => (isText(container) ? container : (container.childNodes[offset] ?? container.lastChild)),
    getClientRects: () => [...range.getClientRects()],
    isAtEnd: () => offset >= lengthOf(container),
  }
}

/** Puts the caret at the start of the note's content, behind title and configuration. */
export function setCaretAtContentStart(editor: Editor) {
  const first = firstContentElement(editor)
  if (first?.isContentEditable) editor.selection.setCursorLocation(first.querySelector('li') ?? first, 0)
  else if (first) setCaretBefore(editor, first)
}

export function focusContent(editor: Editor) {
  editor.focus()
  setCaretAtContentStart(editor)
}
