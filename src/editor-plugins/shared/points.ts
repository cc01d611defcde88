/** Places between nodes or characters, as the ends of a range are. */
import type { Editor } from 'hugerte'
import { indexOfNode, isText } from './dom'

export interface Point {
  node: Node
  offset: number
}

export const before = (node: Node): Point => ({ node: node.parentNode!, offset: indexOfNode(node) })
export const after = (node: Node): Point => ({ node: node.parentNode!, offset: indexOfNode(node) + 1 })
export const endOf = (node: Node): Point => ({ node, offset: isText(node) ? node.length : node.childNodes.length })

/** Where a click at this place of the editing window would put the caret. */
export function pointAt(editor: Editor, x: number, y: number): Point | undefined {
  const range = editor.getDoc().caretRangeFromPoint(x, y)
  return range ? { node: range.startContainer, offset: range.startOffset } : undefined
}

/** Collapsed when the end doesn't lie behind the start. */
export function rangeBetween(start: Point, end: Point): Range {
  const range = start.node.ownerDocument!.createRange()
  range.setStart(start.node, start.offset)
  range.setEnd(end.node, end.offset)
  return range
}

export const isBefore = (one: Point, other: Point) => !rangeBetween(one, other).collapsed

export function selectBetween(editor: Editor, start: Point, end: Point, isForward = true) {
  editor.selection.setRng(rangeBetween(start, end), isForward)
}
