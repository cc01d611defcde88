/** Before a selection is deleted or replaced, the decorations at its ends are made to survive that. */
import type { Editor } from 'hugerte'
import { closest, FILLER, findInNote, isText, MARKER, matches, SYMBOL } from '../shared/dom'
import { listen } from '../shared/events'
import { isDeleteKey } from '../shared/keys'
import { after, before, endOf, firstSelectedCharacter, rangeBetween, selectBetween, type Point } from '../shared/points'
import { holdUndoLevel, makeRoomForTyping } from '../shared/undo-holds'
import { BODY, caretOf, enterAtEnd, isEmptyDecoration, textAfter, textBefore, textsOf, withoutFillers } from './bodies'
import { neighbour, normaliseCaret } from './caret-at-edges'
import { cutDecorations, LINE, pinSelection } from './cuts'

export function repairBeforeChanges(editor: Editor) {
  listen(editor, 'QnoteContextChange', (event) => (event.prevent = repairBeforeChange(editor)))
  // Shortcuts, the host and plain text from the clipboard come this way.
  editor.on('BeforeExecCommand', ({ command }) => {
    if (/^mceinsertcontent$/i.test(command) && selectsLineEnd(editor))
      editor.undoManager.ignore(() => deleteKeepingLook(editor))
    if (/^(delete|forwarddelete|mceinsertcontent)$/i.test(command)) repairBeforeChange(editor)
    if (/^(forward)?delete$/i.test(command)) leaveDeletionToBrowser(editor)
  })

  editor.on('ExecCommand', ({ command }) => void (/^(forward)?delete$/i.test(command) && dropEmptiedBody(editor)), true)

  function beforeTyping() {
    leaveBlankBehindWord(editor)
    if (selectsLineEnd(editor)) makeRoomForTyping(editor, () => deleteKeepingLook(editor))
    else if (touchesDecoration(editor))
      makeRoomForTyping(editor, () => mergeDecorationsAcross(editor) || repairBeforeChange(editor))
  }

  editor.on('compositionstart', beforeTyping)
  editor.on('keydown', (event) => {
    if (event.isDefaultPrevented() || event.isComposing) return
    if (event.key?.length === 1 && !event.ctrlKey && !event.metaKey) return beforeTyping()
    if (!['Backspace', 'Delete', 'Enter'].includes(event.key) || !touchesDecoration(editor)) return
    if (event.key === 'Enter') return void editor.execCommand('Delete')
    const isDone = selectsLineEnd(editor) ? editor.execCommand('Delete') : mergeDecorationsAcross(editor)
    if (isDone) event.preventDefault()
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
  // With the whole text gone, the caret would have no place there, and the browser would add a line break.
  if (range.toString() === text.data) {
    text.data = FILLER + text.data + FILLER
    range.setStart(text, 1)
    range.setEnd(text, text.length - 1)
  }
  range.setEnd(text.splitText(range.endOffset), 0)
  editor.selection.setRng(range)
}

/** On Windows a double click selects it too. The word that is typed then would lose its highlight or decoration. */
function leaveBlankBehindWord(editor: Editor) {
  const range = editor.selection.getRng().cloneRange()
  const look = closest(range.startContainer, `${BODY}, qnote-mark`)
  if (!look || look.contains(range.endContainer) || selectsLineEnd(editor)) return
  const behind = rangeBetween(after(look), { node: range.endContainer, offset: range.endOffset })
  if (!/^\s+$/.test(withoutFillers(behind.toString()))) return
  selectBetween(editor, caretOf(editor), endOf(textsOf(look).at(-1)!))
}

/** An end between a marker and a body counts as inside the body. */
function selectionEnds(editor: Editor): [Point, Point] {
  const { endContainer, endOffset } = editor.selection.getRng()
  const [start, end] = [caretOf(editor), { node: endContainer, offset: endOffset }]
  const [first, last] = [
    closest(start.node, BODY) ?? neighbour(start, true),
    closest(end.node, BODY) ?? neighbour(end, false),
  ]
  return [
    matches(first, BODY) && !first!.contains(start.node) ? { node: textsOf(first as Element)[0]!, offset: 0 } : start,
    matches(last, BODY) && !last!.contains(end.node) ? endOf(textsOf(last as Element).at(-1)!) : end,
  ]
}

/**
 * The engine deletes such a selection before anything replaces it. The browser would join the two lines by rewriting their
 * markup, and fix the colours that their text shows in.
 */
function selectsLineEnd(editor: Editor): boolean {
  const { startContainer, endContainer } = editor.selection.getRng()
  return closest(startContainer, LINE) !== closest(endContainer, LINE)
}

/** All but the first character, which is then replaced: so the new text looks as that did, and stays in its list. */
function deleteKeepingLook(editor: Editor) {
  const range = editor.selection.getRng().cloneRange()
  const first = firstSelectedCharacter(range)
  const isInFirstLine = first && closest(first.node, LINE) === closest(range.startContainer, LINE)
  const keepsLook = isInFirstLine && first.node.parentElement!.isContentEditable && !touchesDecoration(editor)
  if (keepsLook) {
    range.setStart(first.node, first.offset + 1)
    editor.selection.setRng(range)
  }
  editor.execCommand('Delete')
  if (keepsLook && first.node.isConnected) selectBetween(editor, first, caretOf(editor))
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
  const keepsFirst = first && !textBefore(first, start)
  if (last && !textAfter(last, end) && (!keepsFirst || first === last)) {
    const fence = filler()
    textsOf(last).at(-1)!.after(fence)
    range.setEnd(fence, 0)
  }
  if (keepsFirst) {
    const fence = filler()
    textsOf(first)[0]!.before(fence)
    range.setStart(fence, 1)
  }
  editor.selection.setRng(range)
}

/** A deletion across lines leaves a body of the first line, and one of the last. */
function dropEmptiedBody(editor: Editor) {
  normaliseCaret(editor)
  const body = closest(caretOf(editor).node, BODY)
  const next = body && neighbour(after(body), true)
  if (matches(next, BODY) && isEmptyDecoration(next!)) (next as HTMLElement).remove()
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
