/** Moves a caret that lands on the edge of a decoration into its text, and lets the arrow keys leave it again. */
import type { Editor } from 'hugerte'
import { setCaret, setCaretAfter, setCaretBefore } from '../shared/caret'
import { END_MARKER, START_MARKER } from '../shared/decoration-types'
import {
  closest,
  FILLER,
  isText,
  MARKER,
  matches,
  nextElementSibling,
  previousElementSibling,
  SYMBOL,
} from '../shared/dom'
import { later, listen } from '../shared/events'
import { after, before, type Point } from '../shared/points'
import { isInRightToLeftLine } from '../shared/text-direction'
import {
  BODY,
  caretOf,
  enterAtEnd,
  enterAtStart,
  isEmptyDecoration,
  textAfter,
  textBefore,
  textsOf,
  withoutFillers,
} from './bodies'

declare module '../shared/events' {
  interface NoteEvents {
    resetRngIntoUnderline: { node: HTMLElement; rng: Range; toEnd?: boolean }
  }
}

const UNIT = `${MARKER}, ${SYMBOL}`

export function keepCaretInText(editor: Editor) {
  editor.on('NodeChange', () => void (editor.composing || normaliseCaret(editor)))
  let isUpOrDown = false
  editor.on('keydown', ({ key }) => {
    isUpOrDown = key === 'ArrowUp' || key === 'ArrowDown'
    if (isUpOrDown) later(editor, 0, () => (isUpOrDown = false))
  })
  // At the edge of a body the engine would take the caret out of it, and put its own beside the marker. With Up and Down
  // it would jump from the middle of a line to the next marker or symbol, where the browser finds the nearest letter.
  editor.on('ShowCaret', (event) => {
    const unit = event.target as Node
    const beside = matches(unit, UNIT) ? neighbour((event.before ? before : after)(unit), !event.before) : null
    if (matches(beside, BODY) || (beside && isUpOrDown)) event.preventDefault()
  })
  editor.on('keydown', (event) => {
    const isPlain = !(event.shiftKey || event.ctrlKey || event.metaKey || event.altKey || event.isComposing)
    if (!isPlain || event.isDefaultPrevented() || !['ArrowLeft', 'ArrowRight'].includes(event.key)) return
    if (!editor.selection.isCollapsed()) return
    const isRtl = isInRightToLeftLine(editor.selection.getNode())
    if (crossEdge(editor, (event.key === 'ArrowRight') !== isRtl)) event.preventDefault()
  })
  listen(editor, 'resetRngIntoUnderline', ({ node, rng, toEnd }) => {
    rng.selectNodeContents(textsOf(node).at(toEnd ? -1 : 0)!)
    rng.collapse(!toEnd)
  })
}

/** What stands right before or behind a place, fillers aside: an element, some text, or at the line's edge nothing. */
export function neighbour({ node, offset }: Point, forward: boolean): Node | null {
  const sibling = forward ? 'nextSibling' : 'previousSibling'
  if (isText(node) && withoutFillers(forward ? node.data.slice(offset) : node.data.slice(0, offset))) return node
  let next = isText(node) ? node[sibling] : (node.childNodes[forward ? offset : offset - 1] ?? null)
  while (next && (isText(next) || matches(next, '[data-mce-type]')) && isEmptyDecoration(next)) next = next[sibling]
  return next
}

export function normaliseCaret(editor: Editor) {
  let [previous, next]: (Node | null)[] = []
  if (editor.selection.isCollapsed()) {
    const caret = caretOf(editor)
    const body = closest(caret.node, BODY)
    // Undo takes the filler out of an empty body.
    if (body && !body.textContent) enterAtEnd(editor, body)
    ;[previous, next] = [neighbour(caret, false), neighbour(caret, true)]
  } else {
    const marker = editor.selection.getNode()
    if (marker.matches(START_MARKER)) [previous, next] = [marker, nextElementSibling(marker)]
    else if (marker.matches(END_MARKER)) [previous, next] = [previousElementSibling(marker), marker]
  }
  if (matches(previous, UNIT) && matches(next, BODY)) enterAtStart(editor, next as HTMLElement)
  else if (matches(previous, BODY) && matches(next, UNIT)) enterAtEnd(editor, previous as HTMLElement)
}

/** Beside a non-editable element the caret only shows in a text. */
export function stepOver(editor: Editor, unit: Element, forward: boolean) {
  const beyond = forward ? unit.nextSibling : unit.previousSibling
  if (matches(beyond, BODY)) return (forward ? enterAtStart : enterAtEnd)(editor, beyond as HTMLElement)
  if (isText(beyond) && beyond.length)
    return setCaret(editor, beyond, forward ? Number(beyond.data === FILLER) : beyond.length)
  ;(forward ? setCaretAfter : setCaretBefore)(editor, unit)
}

/** One press takes the caret over a marker, or a symbol between bodies, in either direction. */
function crossEdge(editor: Editor, forward: boolean): boolean {
  const caret = caretOf(editor)
  const body = closest(caret.node, BODY)
  if (body && (forward ? textAfter : textBefore)(body, caret)) return false
  const next = body ? neighbour((forward ? after : before)(body), forward) : neighbour(caret, forward)
  if (matches(next, body ? UNIT : MARKER)) stepOver(editor, next as HTMLElement, forward)
  else if (body && matches(next, BODY)) (forward ? enterAtStart : enterAtEnd)(editor, next as HTMLElement)
  else return false
  return true
}
