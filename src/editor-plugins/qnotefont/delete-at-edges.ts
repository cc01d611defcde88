/** Backspace and Delete at a caret never take one marker from its partner, nor the body from between them. */
import type { Editor } from 'hugerte'
import { setCaret, setCaretAtEnd } from '../shared/caret'
import { END_MARKER, START_MARKER } from '../shared/decoration-types'
import { closest, FILLER, lastRealChild, MARKER, matches, previousElementSibling, SYMBOL } from '../shared/dom'
import { listen } from '../shared/events'
import { isDeleteKey } from '../shared/keys'
import { after, before, endOf, rangeBetween } from '../shared/points'
import { holdUndoLevel } from '../shared/undo-holds'
import { BODY, caretOf, enterAtEnd, enterAtStart, isEmptyDecoration, textAfter, textBefore, textsOf } from './bodies'
import { neighbour, normaliseCaret, stepOver } from './caret-at-edges'
import { isWordDeletion } from './delete-words'

declare module '../shared/events' {
  interface NoteEvents {
    /** Whether a deletion at this range would meet the end marker of a decoration. */
    GetIsNeedIntoFont: { rng: Range; node: Node; isNeed?: boolean }
    DeleteIntoFont: { prev: Element | null; prevent?: boolean }
  }
}

const graphemes = new Intl.Segmenter()

export function handleDeletionAtEdges(editor: Editor) {
  listen(editor, 'GetIsNeedIntoFont', (event) => {
    const { startContainer: node, startOffset: offset, collapsed } = event.rng
    event.isNeed = collapsed && matches(neighbour({ node, offset }, false), END_MARKER)
  })
  listen(editor, 'DeleteIntoFont', (event) => {
    if (matches(event.prev, END_MARKER)) stepOver(editor, event.prev!, false)
    event.prevent = true
  })

  editor.on('keydown', (event) => {
    if (!isDeleteKey(event) || event.isDefaultPrevented() || event.isComposing || !editor.selection.isCollapsed())
      return
    normaliseCaret(editor)
    const body = closest(caretOf(editor).node, BODY)
    const forward = event.key === 'Delete'
    if (body ? deleteInBody(editor, body, forward) : deleteBesideDecoration(editor, forward)) event.preventDefault()
    else if (isWordDeletion(editor, event)) {
      // There was no word to select, so the key does what it does alone.
      event.preventDefault()
      editor.execCommand(forward ? 'ForwardDelete' : 'Delete')
    }
  })
}

/** What is changed here and what the key then deletes are one undo step. */
const beginChange = (editor: Editor) => holdUndoLevel(editor, 'fontInsertFlag', 0)

/** These answer whether the key has done its work. */
function deleteBesideDecoration(editor: Editor, forward: boolean): boolean {
  const caret = caretOf(editor)
  const bodyBefore = previousElementSibling(caret.node, BODY)
  // The engine keeps the caret in a container of its own while a format waits for text.
  const container = closest(caret.node, '[data-mce-type="format-caret"]')
  const next = neighbour(container && isEmptyDecoration(container) ? before(container) : caret, forward)
  if (bodyBefore) enterAtEnd(editor, bodyBefore)
  else if (matches(next, forward ? START_MARKER : END_MARKER)) {
    const marker = next as HTMLElement
    // A marker that has lost its text is deleted like any other element.
    if (!matches(neighbour((forward ? after : before)(marker), forward), BODY)) return false
    stepOver(editor, marker, forward)
  } else return false
  return true
}

function deleteInBody(editor: Editor, body: HTMLElement, forward: boolean): boolean {
  const caret = caretOf(editor)
  const [head, tail] = [textBefore(body, caret), textAfter(body, caret)]
  const [previous, next] = [neighbour(before(body), false), neighbour(after(body), true)]
  if (!head && !tail) return deleteEmptyBody(editor, body, forward)

  if (!(forward ? tail : head)) {
    const met = forward ? next : previous
    if (matches(met, MARKER)) stepOver(editor, met as HTMLElement, forward)
    else if (matches(met, SYMBOL)) editor.undoManager.transact(() => (met as HTMLElement).remove())
    return matches(met, `${MARKER}, ${SYMBOL}`)
  }
  if ([...graphemes.segment(forward ? tail : head)].length > 1) return false
  if (head && tail) return deleteToEdge(editor, body, forward)
  // With the last character the browser would take the body too.
  editor.undoManager.transact(() => {
    const [kept, ...others] = textsOf(body)
    for (const text of others) text.remove()
    kept!.data = FILLER
    enterAtEnd(editor, body)
  })
  return true
}

/** The engine deletes the character beside a marker only if it may show its own caret there, which we refuse. */
function deleteToEdge(editor: Editor, body: HTMLElement, forward: boolean): true {
  const caret = caretOf(editor)
  const range = forward ? rangeBetween(caret, endOf(body)) : rangeBetween({ node: body, offset: 0 }, caret)
  editor.undoManager.transact(() => {
    range.deleteContents()
    if (forward) enterAtEnd(editor, body)
    else enterAtStart(editor, body)
  })
  return true
}

/** The empty bodies beside this one, up to and with whatever ends them. */
function emptyRun(body: HTMLElement, forward: boolean): HTMLElement[] {
  const next = neighbour((forward ? after : before)(body), forward) as HTMLElement | null
  if (!next) return []
  return matches(next, BODY) && isEmptyDecoration(next) ? [next, ...emptyRun(next, forward)] : [next]
}

function deleteEmptyBody(editor: Editor, body: HTMLElement, forward: boolean): boolean {
  const [behind, ahead] = [emptyRun(body, false), emptyRun(body, true)]
  const previous = behind[0]
  if (matches(behind.at(-1), START_MARKER) && matches(ahead.at(-1), END_MARKER)) {
    editor.undoManager.transact(() => {
      const filler = editor.getDoc().createTextNode(FILLER)
      body.replaceWith(filler)
      for (const part of [...behind, ...ahead]) part.remove()
      setCaret(editor, filler, 1)
    })
  } else if (matches(previous, SYMBOL)) {
    editor.undoManager.transact(() => {
      const earlier = previousElementSibling(previous, BODY)
      previous!.remove()
      if (earlier) body.remove()
      enterAtEnd(editor, earlier ?? body)
    })
  } else if (matches(previous, BODY)) {
    beginChange(editor)
    body.remove()
    enterAtEnd(editor, previous!)
    return deleteInBody(editor, previous!, forward)
  } else if (matches(forward ? ahead[0] : previous, MARKER)) stepOver(editor, (forward ? ahead[0] : previous)!, forward)
  else return !previous && (!forward || !ahead.length) && joinLineAbove(editor, body)
  return true
}

/** An empty line of a decoration goes. What else it holds, such as the end marker, joins the line above. */
function joinLineAbove(editor: Editor, body: HTMLElement): boolean {
  const line = body.parentElement!
  const above = previousElementSibling(line, 'p:not(.hasrt)')
  if (!line.matches('p') || !above) return false
  editor.undoManager.transact(() => {
    for (const lineBreak of above.querySelectorAll(':scope > br')) lineBreak.remove()
    const last = lastRealChild(above)
    const continues = matches(last, BODY)
    if (continues) body.remove()
    above.append(...line.childNodes)
    line.remove()
    if (continues) enterAtEnd(editor, last as HTMLElement)
    else setCaretAtEnd(editor, textsOf(body)[0]!)
  })
  return true
}
