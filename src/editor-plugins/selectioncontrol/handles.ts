/** The two handles at a formatted or decorated range. Dragging one gives the format to more text, or takes it back. */
import type { Editor } from 'hugerte'
import { FontDecorationType } from '../shared/decoration-types'
import { BOOKMARK, closest, findAll, MARKER, matches, SYMBOL, textNodesOf } from '../shared/dom'
import { fire, later, sendTask } from '../shared/events'
import { cssLength } from '../shared/page-zoom'
import { after, before, isBefore, pointAt, rangeBetween, selectBetween, type Point } from '../shared/points'
import { bookmarkSelection, clearTemporaryMarks, STYLE_TOOLS, type HandlesRequest } from '../shared/style-tools'
import { ignoreDrawingInUndo } from '../shared/undo-holds'

type Side = 'start' | 'end'

interface Handles extends Record<Side, HTMLElement> {
  request: HandlesRequest
}

interface Drag {
  side: Side
  /** Follows the pointer in the handle's place. */
  copy: HTMLElement
  /** From the pointer to the handle's own place in the line. */
  grip: { x: number; y: number }
  /**
   * Stays unset until a move finds a permitted place, and is unset again when the pointer leaves
   * such a place; settle then puts the handle back where it was.
   */
  to?: Point
}

/** The value that text gets back when a handle moves off it. The other styles toggle, whatever the value. */
const plainValue = (cmd: string) => (cmd === 'fontsize' ? '14px' : 'gray')

/**
 * The commands, the mouse handlers and reset share these two variables. A drag exists only while
 * handles are shown, and both are dropped together.
 */
export function addHandles(editor: Editor) {
  let handles: Handles | undefined
  let drag: Drag | undefined

  function reset() {
    // Read before the handles are forgotten, because the request goes with them.
    const wasHighlight = handles?.request.type === FontDecorationType.BACKGROUND
    handles = drag = undefined
    clearTemporaryMarks(editor)
    if (wasHighlight) fire(editor, 'qnoteDrawMak')
  }

  // Also the way back after a drag: settle calls it with a fresh bookmark, so a finished drag ends
  // with new handles instead of moved ones.
  editor.addCommand('InitQnoteBookMark', (_ui, request: HandlesRequest) => {
    drag = undefined
    handles = showHandles(editor, request)
    if (!handles) reset()
  })
  editor.addCommand('ResetBookmarkSelection', reset)
  editor.on('Undo Redo QnoteChange', reset)
  editor.on('keydown', () => void (handles && reset()))
  ignoreDrawingInUndo(editor, { hint: 'data-selection-type', selector: '[data-selection-type]', essence: () => '' })

  editor.on('mousedown', (event) => {
    const side = (['start', 'end'] as const).find((each) => handles?.[each] === event.target)
    if (!handles || !side) return
    event.preventDefault()
    drag = pickUp(editor, handles, side, event)
    const { cmd = '' } = handles.request
    const tool = STYLE_TOOLS[cmd]
    sendTask(editor, 'FINGER_DRAG', { type: tool?.handleCode ?? '1', btn_name: tool ? cmd : 'InsertQnoteFont' })
  })
  editor.on('mousemove', (event) => void (handles && drag && follow(editor, handles, drag, event)))
  // The drag is cleared at once, so later moves no longer pull the handle. A release without a
  // drag takes the handles away. The identity check skips both outcomes if other handles, or none,
  // have come up in the meantime.
  editor.on('mouseup', () => {
    const [shown, ended] = [handles, drag]
    drag = undefined
    // The browser is still placing the caret for this release.
    if (shown) later(editor, 0, () => handles === shown && (ended ? settle(editor, shown, ended) : reset()))
  })
}

/**
 * Turns the bookmark pair of the request into handles, and selects what lies between them. Without
 * both bookmark elements, or without decorated text between them, it returns undefined and the
 * caller resets.
 */
function showHandles(editor: Editor, request: HandlesRequest): Handles | undefined {
  const [start, end] = ['start', 'end'].map((side) => editor.dom.get(`${request.mark.id}_${side}`))
  if (!start || !end) return undefined
  // Leftovers of an earlier pair or drag go first, the pointer's copy among them. Only the new
  // pair may remain.
  for (const old of findAll(editor.getBody(), `${BOOKMARK}, [data-mce-type="selection"], [data-mce-type="copy"]`)) {
    if (old !== start && old !== end) old.remove()
  }
  if (!STYLE_TOOLS[request.cmd ?? '']) {
    if (!moveOntoDecoration(editor, start, end, request.type)) return undefined
  } else if (matches(end.previousSibling, 'br')) end.previousSibling!.remove()

  start.dataset.selectionType = 'start'
  end.dataset.selectionType = 'end'
  editor.dom.removeClass(editor.getBody(), 'selectionActive')
  editor.dom.addClass(editor.getBody(), 'fontInitSelection')
  selectBetween(editor, after(start), before(end))
  return { start, end, request }
}

/** The handles of a decoration stand at its text, inside its markers. False when there is no such text. */
function moveOntoDecoration(editor: Editor, start: HTMLElement, end: HTMLElement, type?: string): boolean {
  const decorated = type === FontDecorationType.BACKGROUND ? 'qnote-mark:not([type="1"])' : 'qnote-underline'
  const range = rangeBetween(after(start), before(end))
  const texts = findAll(editor.getBody(), decorated)
    .flatMap(textNodesOf)
    .filter((text) => text.length && !closest(text, '[data-mce-type]') && range.intersectsNode(text))
  // Only the outermost texts count: with three decorated texts in the range, the start handle goes
  // before the first and the end handle behind the third.
  texts[0]?.before(start)
  texts.at(-1)?.after(end)
  return texts.length > 0
}

function pickUp(editor: Editor, handles: Handles, side: Side, event: MouseEvent): Drag {
  const handle = handles[side]
  const { left, top, height } = handle.getBoundingClientRect()
  const copy = editor.dom.create('div', {
    'data-mce-type': 'copy',
    'data-mce-bogus': 'all',
    'data-selection-type': side,
  })
  // Measured to the handle's left edge and vertical middle. A handle at left 100, top 40, height
  // 20, gripped at (103, 45), gives x = -3 and y = 5, so the copy starts at (100, 50) and keeps
  // that distance to the pointer.
  const drag = { side, copy, grip: { x: left - event.clientX, y: top + height / 2 - event.clientY } }
  placeCopy(editor, drag, event)
  // The other handle outlives the commands, which remove all bookmarks.
  handles[side === 'start' ? 'end' : 'start'].dataset.mceType = 'selection'
  // Hidden but left in the line, since its position is still the old boundary that settle compares
  // with.
  handle.style.opacity = '0'
  editor.getBody().append(copy)
  editor.getBody().classList.add('selectionActive')
  return drag
}

function placeCopy(editor: Editor, { copy, grip }: Drag, { clientX, clientY }: MouseEvent) {
  copy.style.left = cssLength(editor, clientX + grip.x)
  copy.style.top = cssLength(editor, clientY + grip.y)
}

function follow(editor: Editor, handles: Handles, drag: Drag, event: MouseEvent) {
  placeCopy(editor, drag, event)
  // Looks up the text at the copy's position, not at the pointer's, so the result fits what the
  // user sees.
  drag.to = placeForHandle(pointAt(editor, event.clientX + drag.grip.x, event.clientY + drag.grip.y), drag.side)
  if (drag.to && drag.side === 'end') selectBetween(editor, after(handles.start), drag.to)
  else if (drag.to) selectBetween(editor, drag.to, before(handles.end))
}

/** A handle stands in the running text, and in no other handle. */
function placeForHandle(point: Point | undefined, side: Side): Point | undefined {
  // A point inside a marker, symbol or other handle moves to that element's outer edge: behind it
  // for the end handle, before it for the start handle.
  const unit = closest(point?.node, `${MARKER}, ${SYMBOL}, [data-mce-type]`)
  const place = unit ? (side === 'end' ? after : before)(unit) : point
  return closest(place?.node, 'p, li') && !closest(place?.node, '[contenteditable="false"]') ? place : undefined
}

function settle(editor: Editor, { start, end, request }: Handles, { side, to }: Drag) {
  const isEnd = side === 'end'
  const [fixed, dragged] = isEnd ? [start, end] : [end, start]
  /** From the first point to the second as seen from the fixed handle; collapsed when that is the wrong way. */
  const outwards = (inner: Point, outer: Point) => (isEnd ? rangeBetween(inner, outer) : rangeBetween(outer, inner))
  // A zero-width filler alone doesn't count as text, so no command runs for it.
  const holdsText = (range: Range) => /[^\uFEFF]/.test(range.toString())
  const selectFromFixed = (point: Point) => editor.selection.setRng(outwards((isEnd ? after : before)(fixed), point))
  if (!fixed.isConnected || !dragged.isConnected) return void editor.execCommand('ResetBookmarkSelection')

  const old = before(dragged)
  // No valid place, or one that leaves no text between the handles, as when the end is dragged
  // past the start: the old range is selected again and no format changes.
  if (!to || !holdsText(outwards(before(fixed), to))) selectFromFixed(old)
  else if (isBefore(old, to) === isEnd) {
    // Outwards: the whole new range is selected, and the format is applied to it if text was
    // gained.
    selectFromFixed(to)
    if (holdsText(outwards(old, to))) extend(editor, request)
  } else {
    const cut = editor.dom.create('span', { 'data-mce-type': 'selection', 'data-selection-type': side }, '\uFEFF')
    rangeBetween(to, to).insertNode(cut)
    // Inwards: with "abcdef" between the handles and the end dropped behind "d", this range holds
    // "ef". Only that loses the format, and "abcd" is selected afterwards.
    const givenUp = outwards((isEnd ? after : before)(cut), before(dragged))
    editor.selection.setRng(givenUp)
    if (holdsText(givenUp)) takeBack(editor, request)
    // The command may have rebuilt the line, so the marker and the fixed handle must both still be
    // in the document.
    if (cut.isConnected && fixed.isConnected) selectFromFixed(before(cut))
  }
  editor.execCommand('InitQnoteBookMark', false, { ...request, mark: bookmarkSelection(editor) })
}

/**
 * Works on the current selection, which settle has to set first; the same goes for takeBack.
 */
function extend(editor: Editor, { cmd = '', value, type }: HandlesRequest) {
  const tool = STYLE_TOOLS[cmd]
  if (tool) editor.execCommand(tool.apply, false, value)
  else editor.execCommand('InsertQnoteFontCollection', false, { value: type, needSelection: true })
}

function takeBack(editor: Editor, { cmd = '' }: HandlesRequest) {
  if (STYLE_TOOLS[cmd]) editor.execCommand(cmd, false, plainValue(cmd))
  else editor.execCommand('InsertQnoteFontCollection', false, { value: FontDecorationType.CLEAR, needSelection: false })
}
