/**
 * A drag that starts where there is no text. The browser's own selection would stop at the first symbol, marker or
 * block, or end inside one.
 */
import type { Editor } from 'hugerte'
import { isNoteBlockElement } from '../shared/blocks'
import { END_MARKER } from '../shared/decoration-types'
import {
  BOOKMARK,
  closest,
  CONFIG_BLOCK,
  FILLER,
  firstContentElement,
  isElement,
  isText,
  lastRealChild,
  LIST,
  MARKER,
  matches,
  nextElementSibling,
  POPUP,
  previousElementSibling,
  SYMBOL,
  textNodesOf,
  TITLE_BLOCK,
  TRANSIENT,
} from '../shared/dom'
import { listen } from '../shared/events'
import { after, before, endOf, isBefore, pointAt, type Point } from '../shared/points'
import { selectContent } from './edge-lines'

const OWN_SELECTION = `.plugin-table, .plugin-audio, .plugin-shorthand, .plugin-layout, ${POPUP}`
const REAL_PARAGRAPH = `p:not(${TRANSIENT}, .hasrt)`
const RIGHT_BUTTON = 2
/** How far inside the window a pointer counts that has left it. */
const INSET = 10

export function addDragSelection(editor: Editor) {
  let anchor: Point | undefined
  /** The engine's caret comes and goes beside a last block, so the place behind it has no fixed offset. */
  let isFromNoteEnd = false
  let isFromText = false
  let focus: Point | undefined
  let press = { x: 0, y: 0 }
  let pointer = press

  editor.on('mousedown', (event) => {
    if (event.button === RIGHT_BUTTON) return
    anchor = anchorFor(editor, event)
    isFromNoteEnd = Boolean(anchor) && matches(event.target as Node, 'html, body') && isBelowLastBlock(editor, event)
    isFromText = !anchor && !closest(event.target as Node, `[contenteditable="false"], ${BOOKMARK}`)
    press = { x: event.clientX, y: event.clientY }
  })
  editor.on('mouseup', (event) => {
    if (isFromText && !editor.selection.isCollapsed() && isBelowLastBlock(editor, event)) selectToNoteEnd(editor)
  })
  editor.on('mouseup keydown qnoteMouseUp init QnoteChange', () => {
    anchor = focus = undefined
    isFromText = false
  })

  function extend() {
    if (editor.QnoteIsDragging) anchor = undefined
    // The press itself takes away the engine's own caret, and with it what stood under the pointer.
    if (anchor && isFromNoteEnd) anchor = after(lastRealChild(editor.getBody())!)
    else if (anchor && isGone(anchor)) anchor = pointAt(editor, press.x, press.y)
    if (!anchor) return
    const { innerWidth, innerHeight } = editor.getWin()
    const x = pointer.x > innerWidth ? innerWidth - INSET : Math.max(pointer.x, 0)
    const y = pointer.y > innerHeight ? innerHeight - INSET : pointer.y < 0 ? INSET : pointer.y
    focus = pointAt(editor, x, y) ?? (x > 0 ? undefined : focus)
    if (focus) select(editor, outsideHead(editor, anchor), outsideHead(editor, focus))
  }

  editor.on('mousemove', (event) => {
    if (!anchor || !event.buttons) return
    pointer = { x: event.clientX || pointer.x, y: event.clientY || pointer.y }
    event.preventDefault()
    extend()
  })
  listen(editor, 'qnotePageScroll', extend)
}

const isGone = ({ node, offset }: Point) => !node.isConnected || offset > endOf(node).offset

function anchorFor(editor: Editor, { clientX, clientY, target, shiftKey }: MouseEvent): Point | undefined {
  const point = pointAt(editor, clientX, clientY)
  if (!point) return undefined
  const { node } = point
  const isOwn = Boolean(closest(node, OWN_SELECTION) ?? (isText(node) && closest(node, TITLE_BLOCK)))
  editor.getBody().classList.toggle('originselection', isOwn)
  // A press on a handle, a symbol or a block drags that.
  const isOnDraggable = closest(target as Node, `${BOOKMARK}, ${SYMBOL}, div[data-qnote-tag]`)
  return isOwn || isOnDraggable || shiftKey || (isText(node) && node.data !== FILLER) ? undefined : point
}

function isBelowLastBlock(editor: Editor, { clientY }: MouseEvent): boolean {
  const last = lastRealChild(editor.getBody())
  return isElement(last) && !last.isContentEditable && clientY > last.getBoundingClientRect().bottom
}

/** A drag that starts in a text is left to the browser, which leaves out a block at the end of the note. */
function selectToNoteEnd(editor: Editor) {
  const { startContainer, startOffset } = editor.selection.getRng()
  selectContent(editor, { node: startContainer, offset: startOffset }, after(lastRealChild(editor.getBody())!))
}

function outsideHead(editor: Editor, point: Point): Point {
  const first = closest(point.node, `${TITLE_BLOCK}, ${CONFIG_BLOCK}`) && firstContentElement(editor)
  return first ? { node: first, offset: 0 } : point
}

function select(editor: Editor, anchor: Point, focus: Point) {
  if (anchor.node === focus.node && anchor.offset === focus.offset) return
  const isForward = isBefore(anchor, focus)
  const start = isForward ? anchorEdge(anchor, true) : backwardEdge(editor, focus)
  const end = isForward ? forwardEdge(editor, focus) : anchorEdge(anchor, false)
  if (!isBefore(start, end)) return
  selectContent(editor, start, end, isForward)
}

/** An anchor on a marker stands in the text that the drag goes into. */
function anchorEdge(anchor: Point, isForward: boolean): Point {
  const unit = closest(anchor.node, `${MARKER}, ${SYMBOL}`)
  if (!unit) return anchor
  const body = (isForward ? nextElementSibling : previousElementSibling)(unit, `qnote-underline`)
  const texts = body && unit.matches(MARKER) ? textNodesOf(body) : []
  if (!texts.length) return isForward ? before(unit) : after(unit)
  return isForward ? { node: texts[0]!, offset: 0 } : endOf(texts.at(-1)!)
}

/** A symbol or a block is selected whole or not at all. */
function unitAround(editor: Editor, node: Node): HTMLElement | null {
  const block = closest(node, 'div[data-qnote-tag]')
  return isNoteBlockElement(editor, block) ? block : closest(node, `${SYMBOL}, p.hasrt`)
}

function forwardEdge(editor: Editor, focus: Point): Point {
  const marker = closest(focus.node, MARKER)
  if (marker) return marker.matches(END_MARKER) ? after(marker) : before(marker)
  const unit = unitAround(editor, focus.node)
  if (!unit) return focus
  const paragraph = nextElementSibling(unit, REAL_PARAGRAPH)
  return paragraph ? { node: paragraph, offset: 0 } : after(unit)
}

function backwardEdge(editor: Editor, focus: Point): Point {
  const unit = closest(focus.node, MARKER) ?? unitAround(editor, focus.node)
  if (unit) {
    const paragraph = previousElementSibling(unit, REAL_PARAGRAPH)
    return paragraph ? endOf(paragraph) : before(unit)
  }
  const item = matches(focus.node, LIST) && (focus.node as Element).querySelector('li')
  return item ? { node: item, offset: 0 } : focus
}
