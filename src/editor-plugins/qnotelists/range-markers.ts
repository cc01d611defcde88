/** Keeps the selection in place while lists are rebuilt around it. */
import type { Editor } from 'hugerte'
import { indexOfNode, isText } from '../shared/dom'
import { placeholderBreak } from './list-nodes'

type Point = [container: Node, offset: number]

export interface MarkedRange {
  start: Point
  end?: Point
}

/** A text node moves with its content and needs no marker. @public */
export function placeRangeMarkers(editor: Editor, range = editor.selection.getRng()): MarkedRange {
  function mark(container: Node, offset: number): Point {
    if (isText(container)) return [container, offset]
    const marker = editor.dom.create('span', { 'data-mce-type': 'bookmark' })
    container.insertBefore(marker, container.childNodes[offset] ?? null)
    return [marker, 0]
  }
  const { startContainer, startOffset, endContainer, endOffset, collapsed } = range
  // The end goes first: a marker at the start would shift its offset.
  const end = collapsed ? undefined : mark(endContainer, endOffset)
  return { start: mark(startContainer, startOffset), end }
}

/** @public */
export function restoreRangeMarkers(editor: Editor, { start, end }: MarkedRange): Range {
  function unmark([container, offset]: Point): Point {
    if (isText(container)) return [container, offset]
    const parent = container.parentNode!
    const index = indexOfNode(container)
    parent.removeChild(container)
    if (!parent.firstChild && editor.dom.isBlock(parent)) parent.appendChild(placeholderBreak(editor))
    return [parent, index]
  }
  if (!start[0].isConnected) return editor.selection.getRng()
  const range = editor.dom.createRng()
  range.setStart(...unmark(start))
  range.collapse(true)
  if (end?.[0].isConnected) range.setEnd(...unmark(end))
  return snapRangeToText(range)
}

export function keepingSelection(editor: Editor, change: () => void) {
  const marked = placeRangeMarkers(editor)
  change()
  editor.selection.setRng(restoreRangeMarkers(editor, marked))
}

/** The same range, with its ends moved into the text beside them where there is any. */
export function snapRangeToText(range: Range): Range {
  const snapped = range.cloneRange()
  snapped.setStart(...snapPoint(range.startContainer, range.startOffset))
  snapped.setEnd(...snapPoint(range.endContainer, range.endOffset))
  return snapped
}

function snapPoint(container: Node, offset: number): Point {
  if (isText(container)) return [container, offset]
  const [before, after] = [container.childNodes[offset - 1], container.childNodes[offset]]
  if (isText(after)) return [after, 0]
  return isText(before) ? [before, before.length] : [container, offset]
}
