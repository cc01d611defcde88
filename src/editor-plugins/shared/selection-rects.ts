/** The editor draws the selection itself, as at most three rectangles: first line, the lines between, last line. */
import type { Editor } from 'hugerte'
import { isNoteInlineElement } from './blocks'
import { closest, POPUP, TITLE_BLOCK, titleBlock } from './dom'
import { isInRightToLeftLine } from './text-direction'

/** In client coordinates of the editing document. */
export interface Rect {
  left: number
  right: number
  top: number
  bottom: number
  width: number
  height: number
}

/**
 * Width and height are left out because the edges still move at each step; they are worked out
 * once at the end.
 */
type Edges = Pick<Rect, 'left' | 'right' | 'top' | 'bottom'>
type Turn = (box: Edges) => Edges

/**
 * Copies by name because a DOMRect has its edges as getters on the prototype: spreading one gives
 * an empty object. The copies can also be written to.
 */
const edgesOf = ({ left, right, top, bottom }: Edges): Edges => ({ left, right, top, bottom })

export function selectionHighlightRects(editor: Editor): Rect[] {
  const { selection } = editor
  if (!selection.getSel()?.rangeCount || selection.isCollapsed()) return []
  const node = selection.getNode()
  // Inside a block nothing is drawn, except in inline note elements and in `dl` lists.
  const isInBlock = node.closest('[data-qnote-tag]') && !isNoteInlineElement(editor, node) && !node.closest('dl')
  if (isInBlock || node.closest(POPUP)) return []

  const range = selection.getRng()
  const column = (titleBlock(editor) ?? editor.getBody()).getBoundingClientRect()
  // Right-to-left text is measured as its mirror image, and the result is mirrored back.
  const axis = column.left + column.right
  // With a column from 100 to 500 the axis is 600, so a box from 400 to 480 becomes 120 to 200. A
  // second turn restores it, and the column is its own mirror image.
  const turn: Turn = isInRightToLeftLine(range.startContainer)
    ? (box) => ({ ...box, left: axis - box.right, right: axis - box.left })
    : (box) => box
  return joinLines(linesOf(range, column.left, turn), column)
    .map(turn)
    .map((edges) => ({
      ...edges,
      width: edges.right - edges.left,
      height: edges.bottom - edges.top,
    }))
}

/** An element and its text report the same box twice. */
function distinctBoxes(range: Range): Edges[] {
  const boxes: Edges[] = []
  for (const rect of range.getClientRects()) {
    const box = edgesOf(rect)
    // A twin has the same sides and starts no higher, such as 12 to 28 before 10 to 30. The merged
    // box goes to the end of the list, so the last box remains the one reported latest, which
    // `linesOf` fits to the end of the range.
    const twin = boxes.findIndex(({ left, right, top }) => left === box.left && right === box.right && top >= box.top)
    if (twin >= 0) box.bottom = Math.max(box.bottom, boxes.splice(twin, 1)[0]!.bottom)
    boxes.push(box)
  }
  return boxes
}

function linesOf(range: Range, columnLeft: number, turn: Turn): Edges[] {
  const [first, ...others] = distinctBoxes(range).map(turn)
  if (!first) return []
  // A single box is fitted to the start container only.
  if (others.length) others.push(adjustedFor(range.endContainer, others.pop()!))
  const lines = [adjustedFor(range.startContainer, first)]
  for (const box of others) {
    const line = lines.at(-1)!
    const above = lines.at(-2)
    // A new line starts at the column's edge, wherever its first box begins.
    if (box.top >= line.bottom) lines.push({ ...box, left: columnLeft })
    else if (!above || box.top <= above.top || box.top >= above.bottom) {
      line.left = Math.min(line.left, box.left)
      line.right = Math.max(line.right, box.right)
      line.top = Math.min(line.top, box.top)
      line.bottom = Math.max(line.bottom, box.bottom)
    }
  }
  return lines
}

/** A selection that ends in a block covers the block; one that ends in the title begins below it. */
function adjustedFor(container: Node, box: Edges): Edges {
  const block = closest(container, '[data-qnote-tag]')
  if (!block || ['qnote-todo', 'qnote-inline-unknown'].includes(block.dataset.qnoteTag!)) return box
  // For the title, the result has no width or height and lies at its bottom edge, so the next box
  // below opens a new line.
  const { left, top, bottom } = block.getBoundingClientRect()
  return block.matches(TITLE_BLOCK)
    ? { left, right: left, top: bottom, bottom }
    : { left, right: box.right, top, bottom }
}

function joinLines(lines: Edges[], column: DOMRect): Edges[] {
  if (lines.length < 2) return lines
  const first = { ...lines[0]!, left: Math.max(lines[0]!.left, column.left), right: column.right }
  const last = lines.at(-1)!
  // Pulls the last line up to close a gap: if the first ends at 20 and the last starts at 26, it
  // now starts at 20.
  if (lines.length === 2) return [first, { ...last, top: Math.min(last.top, first.bottom) }]
  // With bottoms at 20, 40, 60 and 80, the middle rectangle runs from 20 to 60 and the last begins
  // at 60, so the three neither overlap nor leave gaps.
  const bottom = Math.max(...lines.slice(1, -1).map((line) => line.bottom))
  return [first, { left: column.left, right: column.right, top: first.bottom, bottom }, { ...last, top: bottom }]
}
