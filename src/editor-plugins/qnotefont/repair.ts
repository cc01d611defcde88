/** Before a selection is deleted or replaced, the decorations at its ends are made to survive that. */
import type { Editor } from 'hugerte'
import { closest, FILLER, findInNote, isText, MARKER, matches, SYMBOL } from '../shared/dom'
import { listen } from '../shared/events'
import { isDeleteKey } from '../shared/keys'
import { before, endOf, rangeBetween, selectBetween, type Point } from '../shared/points'
import { holdUndoLevel } from '../shared/undo-holds'
import { BODY, caretOf, enterAtEnd, textAfter, textBefore, textsOf } from './bodies'
import { neighbour } from './caret-at-edges'
import { cutDecorations, LINE, pinSelection } from './cuts'

/** The key code of every key that an input method handles. */
const INPUT_METHOD_KEY = 229

export function repairBeforeChanges(editor: Editor) {
  listen(editor, 'QnoteContextChange', (event) => (event.prevent = repairBeforeChange(editor)))
  // Shortcuts, the host and plain text from the clipboard come this way.
  editor.on('BeforeExecCommand', ({ command }) => {
    if (/^(delete|forwarddelete|mceinsertcontent)$/i.test(command)) repairBeforeChange(editor)
    if (/^(forward)?delete$/i.test(command)) leaveDeletionToBrowser(editor)
  })

  function beforeTyping() {
    if (!touchesDecoration(editor)) return
    // The browser would join the two lines by rewriting their markup.
    const { startContainer, endContainer } = editor.selection.getRng()
    if (closest(startContainer, LINE) !== closest(endContainer, LINE)) editor.execCommand('Delete')
    else if (!mergeDecorationsAcross(editor)) repairBeforeChange(editor)
  }

  editor.on('compositionstart', beforeTyping)
  editor.on('keydown', (event) => {
    if (event.isDefaultPrevented() || event.isComposing) return
    const isTyping = (event.key?.length === 1 || event.keyCode === INPUT_METHOD_KEY) && !event.ctrlKey && !event.metaKey
    if (isTyping) return beforeTyping()
    if (!['Backspace', 'Delete', 'Enter'].includes(event.key) || !touchesDecoration(editor)) return
    if (event.key === 'Enter') editor.execCommand('Delete')
    else if (mergeDecorationsAcross(editor)) event.preventDefault()
    else repairBeforeChange(editor)
  })
  editor.on('keydown', (event) => void (isDeleteKey(event) && leaveDeletionToBrowser(editor)))
}

/**
 * The engine takes a selection within one text node for a caret. Near a marker or symbol it then deletes nothing, or
 * puts the caret beside that. It leaves alone a selection that ends in the next node.
 */
function leaveDeletionToBrowser(editor: Editor) {
  const range = editor.selection.getRng().cloneRange()
  const text = range.commonAncestorContainer
  if (range.collapsed || !isText(text) || !closest(text, LINE)?.querySelector(`${MARKER}, ${SYMBOL}`)) return
  // With the whole text gone, the caret would have no place there.
  if (range.toString() === text.data) text.appendData(FILLER)
  range.setEnd(text.splitText(range.endOffset), 0)
  editor.selection.setRng(range)
}

function selectionEnds(editor: Editor): [Point, Point] {
  const { endContainer, endOffset } = editor.selection.getRng()
  return [caretOf(editor), { node: endContainer, offset: endOffset }]
}

function selectsMarkers(editor: Editor): boolean {
  const range = editor.selection.getRng()
  return findInNote(editor, MARKER).some((marker) => range.intersectsNode(marker))
}

function touchesDecoration(editor: Editor): boolean {
  if (editor.selection.isCollapsed()) return false
  return selectionEnds(editor).some(({ node }) => closest(node, BODY)) || selectsMarkers(editor)
}

/** Returns whether a deletion must not take place: at a caret behind a marker it would take that marker. */
function repairBeforeChange(editor: Editor): boolean {
  if (editor.selection.isCollapsed()) {
    const caret = caretOf(editor)
    const body = closest(caret.node, BODY)
    return matches(neighbour(body && !textBefore(body, caret) ? before(body) : caret, false), MARKER)
  }
  if (!touchesDecoration(editor)) return false
  holdUndoLevel(editor, 'fontInsertFlag', 0)
  if (selectsMarkers(editor)) cutAtSelection(editor)
  else keepBodies(editor)
  return false
}

/** The markers in the selection go with it. Fillers keep the browser from taking those beside it too, or leaving some. */
function cutAtSelection(editor: Editor) {
  const pins = pinSelection(editor)
  cutDecorations(editor, pins)
  const [start, end] = [pins.start, pins.end].map((pin): Point => {
    const isInLine = !matches(pin.parentNode, 'body, ul, ol, dl')
    const point = before(pin)
    const fillers = editor.getDoc().createTextNode(FILLER + FILLER)
    if (isInLine) pin.replaceWith(fillers)
    else pin.remove()
    return isInLine ? { node: fillers, offset: 1 } : point
  })
  selectBetween(editor, start!, end!)
}

/** A body whose text is selected to its edge gets a filler beyond the selection, and so outlives the deletion. */
function keepBodies(editor: Editor) {
  const [start, end] = selectionEnds(editor)
  const [first, last] = [closest(start.node, BODY), closest(end.node, BODY)]
  const filler = () => editor.getDoc().createTextNode(FILLER)
  // A live range follows the insertions.
  const range = rangeBetween(start, end)
  if (last && !textAfter(last, end)) {
    const fence = filler()
    textsOf(last).at(-1)!.after(fence)
    range.setEnd(fence, 0)
  }
  if (first && !textBefore(first, start)) {
    const fence = filler()
    textsOf(first)[0]!.before(fence)
    range.setStart(fence, 1)
  }
  editor.selection.setRng(range)
}

/** Whole bodies of one decoration in one line leave one empty body. Returns whether that was the selection. */
function mergeDecorationsAcross(editor: Editor): boolean {
  const [start, end] = selectionEnds(editor)
  const [first, last] = [closest(start.node, BODY), closest(end.node, BODY)]
  if (!first || !last || first.parentNode !== last.parentNode || selectsMarkers(editor)) return false
  if (textBefore(first, start) || textAfter(last, end)) return false
  holdUndoLevel(editor, 'fontInsertFlag', 0)
  const [kept] = textsOf(first)
  const range = rangeBetween(endOf(kept!), endOf(last))
  range.setEndAfter(last)
  range.deleteContents()
  kept!.data = FILLER
  enterAtEnd(editor, first)
  return true
}
