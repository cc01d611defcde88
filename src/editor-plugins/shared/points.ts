/** Places between nodes or characters, as the ends of a range are. */
import type { Editor } from 'hugerte'
import { FILLER, indexOfNode, isText } from './dom'

const NO_FILLER = new RegExp(`[^${FILLER}]`)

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

/** The first selected character: a selection often begins in the element before the one that it shows. */
export function firstSelectedCharacter(range: Range): (Point & { node: Text }) | undefined {
  const { startContainer: container, startOffset, commonAncestorContainer: root } = range
  if (range.collapsed) return undefined
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  const first = isText(container) ? container : container.childNodes[startOffset]
  walker.currentNode = first ?? container
  if (!first) while (walker.lastChild());

  let text = isText(first) ? first : (walker.nextNode() as Text | null)
  for (; text; text = walker.nextNode() as Text | null) {
    const from = text === container ? startOffset : 0
    const skipped = text.data.slice(from).search(NO_FILLER)
    if (skipped < 0) continue
    const offset = from + skipped
    return range.isPointInRange(text, offset + 1) ? { node: text, offset } : undefined
  }
  return undefined
}
