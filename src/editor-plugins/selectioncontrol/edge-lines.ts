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
  isText,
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
const UNIT = `${MARKER}, ${SYMBOL}`
const BLOCK = `[contenteditable="false"]:not(${TITLE_BLOCK}, ${CONFIG_BLOCK}, ${POPUP})`

/** Either end may stand between the blocks and lines of the note. */
export function selectContent(editor: Editor, start: Point, end: Point, isForward = true) {
  // The end first: a line that is inserted before it would shift it.
  const last = pointInLine(editor, end, false)
  selectBetween(editor, pointInLine(editor, start, true), last, isForward)
  // The end of a line and the end of its text are one place on the screen. With both selected, a key deletes a letter.
  const { selection } = editor
  const isEmpty = !selection.getSel()!.toString() && !selection.getRng().cloneContents().querySelector(`br, ${UNIT}`)
  if (isEmpty) selection.collapse(isForward)
}

/** Half a block can't be edited, so a selection that ends inside one takes it whole, or not at all. */
export function selectWholeBlocks(editor: Editor) {
  const range = editor.selection.getRng().cloneRange()
  const { startContainer, startOffset, endContainer, collapsed } = range
  const isForward = editor.selection.isForward()
  const [first, last] = [startContainer, endContainer].map((node) => closest(node, `body > ${BLOCK}`))
  // A drag or a key can leave the caret in text that only shows, where whatever is entered would be lost. And so does a
  // click beside a symbol in Firefox.
  if (collapsed && first && !closest(startContainer, '*')!.isContentEditable)
    return setCaretAfter(editor, closest(startContainer, UNIT) ?? first)
  if (collapsed) return
  if (closest(editor.selection.getNode(), UNIT)) return
  // The browser ends a selection inside a symbol that ends the line, and then types nothing.
  const [startUnit, endUnit] = [startContainer, endContainer].map((node) => closest(node, UNIT))
  const start = inText(startUnit ? before(startUnit) : { node: startContainer, offset: startOffset }, true)
  // The range's end has moved on when a filler came before it.
  const end = inText(endUnit ? after(endUnit) : { node: endContainer, offset: range.endOffset }, false)
  if (first === last) {
    if (start.node !== startContainer || end.node !== endContainer) selectBetween(editor, start, end, isForward)
    return
  }
  const holdsText = (range: Range) => Boolean(range.toString().replaceAll(FILLER, '').trim())
  selectContent(
    editor,
    first ? (holdsText(rangeBetween(start, after(first))) ? before : after)(first) : start,
    last ? (holdsText(rangeBetween(before(last), end)) ? after : before)(last) : end,
    isForward,
  )
}

/** An end right at a symbol moves into a filler there: the browser would delete the list item too, or compose no word. */
function inText(point: Point, isStart: boolean): Point {
  const { node, offset } = point
  if (isText(node) && offset !== (isStart ? node.length : 0)) return point
  const beside = isText(node) ? (isStart ? after : before)(node) : point
  const unit = beside.node.childNodes[isStart ? beside.offset : beside.offset - 1]
  if (!matches(unit, UNIT)) return point
  const filler = new Text(FILLER)
  ;(unit as Element)[isStart ? 'before' : 'after'](filler)
  return isStart ? { node: filler, offset: 0 } : endOf(filler)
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
