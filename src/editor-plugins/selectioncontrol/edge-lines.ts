/**
 * A selection can't begin or end at a block: the browser drops it, or types beside the block. So the block gets an empty
 * line next to it for the time of the selection. The line joins the note only when it takes what replaces the selection.
 */
import type { Editor } from 'hugerte'
import { setCaretAfter, setCaretBefore } from '../shared/caret'
import {
  closest,
  CONFIG_BLOCK,
  FILLER,
  findAll,
  isElement,
  LIST,
  MARKER,
  matches,
  nextElementSibling,
  paragraphHasContent,
  POPUP,
  previousElementSibling,
  SYMBOL,
  TITLE_BLOCK,
} from '../shared/dom'
import { after, before, endOf, rangeBetween, selectBetween, type Point } from '../shared/points'

const MARK = 'data-selection-edge'
const EDGE_LINE = `p[${MARK}]`
const BLOCK = `[contenteditable="false"]:not(${TITLE_BLOCK}, ${CONFIG_BLOCK}, ${POPUP})`

/** Either end may stand between the blocks and lines of the note. */
export function selectContent(editor: Editor, start: Point, end: Point, isForward = true) {
  // The end first: a line that is inserted before it would shift it.
  const last = pointInLine(editor, end, false)
  selectBetween(editor, pointInLine(editor, start, true), last, isForward)
}

/** Half a block can't be edited, so a selection that ends inside one takes it whole, or not at all. */
export function selectWholeBlocks(editor: Editor) {
  const { startContainer, startOffset, endContainer, endOffset, collapsed } = editor.selection.getRng()
  const [first, last] = [startContainer, endContainer].map((node) => closest(node, `body > ${BLOCK}`))
  // A drag or a key can leave the caret in text that only shows, where whatever is entered would be lost.
  if (collapsed && first && !closest(startContainer, '*')!.isContentEditable) return setCaretAfter(editor, first)
  if (collapsed) return
  // The browser ends a selection inside a symbol that ends the line, and then types nothing.
  const [startUnit, endUnit] = [startContainer, endContainer].map((node) => closest(node, `${MARKER}, ${SYMBOL}`))
  const start = startUnit ? before(startUnit) : { node: startContainer, offset: startOffset }
  const end = endUnit ? after(endUnit) : { node: endContainer, offset: endOffset }
  if (first === last) {
    if (startUnit !== endUnit) selectBetween(editor, start, end)
    return
  }
  const holdsText = (range: Range) => Boolean(range.toString().replaceAll(FILLER, '').trim())
  selectContent(
    editor,
    first ? (holdsText(rangeBetween(start, after(first))) ? before : after)(first) : start,
    last ? (holdsText(rangeBetween(before(last), end)) ? after : before)(last) : end,
  )
}

function pointInLine(editor: Editor, point: Point, isStart: boolean): Point {
  const element = point.node.childNodes[isStart ? point.offset : point.offset - 1]
  if (point.node !== editor.getBody() || !isElement(element)) return point
  const line = element.isContentEditable ? element : addEdgeLine(editor, element, isStart)
  const item = (line.matches(LIST) && findAll(line, 'li').at(isStart ? 0 : -1)) || line
  return isStart ? { node: item, offset: 0 } : endOf(item)
}

function addEdgeLine(editor: Editor, block: HTMLElement, isStart: boolean): HTMLElement {
  const side = isStart ? 'start' : 'end'
  // A drag selects anew with each move.
  const existing = (isStart ? previousElementSibling : nextElementSibling)(block, `p[${MARK}="${side}"]`)
  if (existing) return existing
  const line = editor.dom.create('p', { [MARK]: side, 'data-mce-bogus': 'all' }, FILLER)
  if (isStart) block.before(line)
  else block.after(line)
  return line
}

export function settleEdgeLines(editor: Editor) {
  // Before the engine reads the note for an undo level.
  editor.on('input ExecCommand SelectionChange BeforeGetContent', () => settle(editor), true)
}

function settle(editor: Editor) {
  for (const line of findAll(editor.getBody(), EDGE_LINE)) {
    const { startContainer, endContainer, collapsed } = editor.selection.getRng()
    if (!collapsed && (line.contains(startContainer) || line.contains(endContainer))) continue
    const isStart = line.getAttribute(MARK) === 'start'
    const block = isStart ? line.nextElementSibling : line.previousElementSibling
    if (paragraphHasContent(line) || !matches(block, BLOCK)) {
      for (const name of [MARK, 'data-mce-bogus']) line.removeAttribute(name)
    } else {
      if (line.contains(startContainer)) (isStart ? setCaretBefore : setCaretAfter)(editor, block!)
      line.remove()
    }
  }
}
