/**
 * Keeps typed, composed and pasted text within the note's word limit, and within the limits that single elements
 * declare with `data-qnote-wordlimit` and `data-qnote-wordlimitline`.
 */
import type { Editor, EditorEvent } from 'hugerte'
import { setCaret } from '../shared/caret'
import { closest, getAttr, isText, TITLE_BLOCK } from '../shared/dom'
import { listen, showMessage } from '../shared/events'
import { countNoteWords, limitPastedText } from '../shared/limits'
import { NOTE_OPTIONS, option } from '../shared/options'
import { linesToHtml, textToHtml } from '../shared/plain-text'
import { countWords, splitsPair, truncateWords } from '../shared/words'

declare module '../shared/events' {
  interface NoteEvents {
    QnoteInsertPureContent: { text: string }
  }
}

const LIMITED = '[data-qnote-wordlimit]:not([data-qnote-wordlimit=""])'
const LIMIT_TEXT = '已达最大字数'
/** The exact count walks the whole note, so it is only taken this near to the limit. */
const NEAR_LIMIT = 15

export default function wordcountlimit(editor: Editor) {
  function checkLimits(added: string | null) {
    const limited = closest(editor.selection.getRng().endContainer, LIMITED)
    if (limited) checkElementWordLimit(editor, limited)
    checkTotalWordLimit(editor, countWords(added))
  }

  editor.on('compositionend', (event) => {
    checkLimits((event as unknown as CompositionEvent).data)
    editor.undoManager.add()
  })
  editor.on('input', ({ data }) => {
    if (!editor.composing) checkLimits(data)
  })
  editor.on('keydown', (event) => {
    if (event.key === 'Enter') checkLineLimit(editor, event)
  })
  editor.on('paste', (event) => pasteIntoLimitedElement(editor, event))
  listen(editor, 'QnoteInsertPureContent', ({ text }) => {
    const fitting = limitPastedText(editor, text)
    if (fitting) editor.insertContent(linesToHtml(fitting), { qnoteinsert: true })
  })
}

const limitOf = (element: HTMLElement) => Number(element.dataset.qnoteWordlimit)
const limitTextOf = (element: Element) =>
  getAttr(element.closest('[data-qnote-wordlimitmsg]'), 'data-qnote-wordlimitmsg') || LIMIT_TEXT

/** Takes words off the text before the caret, and never half an emoji. */
function removeBeforeCaret(editor: Editor, words: number) {
  const { endContainer: text, endOffset: end } = editor.selection.getRng()
  if (!isText(text)) return
  let start = end
  for (let left = words; left > 0 && start > 0;) left -= countWords(text.data[--start])
  if (splitsPair(text.data, start)) start--
  text.deleteData(start, end - start)
  setCaret(editor, text, start)
}

/** A note that was over the limit when it was opened keeps its text: only what is added goes. */
function checkTotalWordLimit(editor: Editor, addedWords: number) {
  const limit = option(editor, 'qnote_word_limit_count') || NOTE_OPTIONS.qnote_word_limit_count
  const counter = editor.dom.get('word_count')
  const displayed = Number(counter?.dataset.count)
  // The displayed count lags behind while keys follow each other fast, so the text's length has a say too.
  const isFarBelow = limit - displayed > NEAR_LIMIT && editor.getBody().textContent.length <= limit
  if (isFarBelow || !addedWords) return
  const count = countNoteWords(editor)
  if (count <= limit) return
  if (counter) removeBeforeCaret(editor, Math.min(addedWords, count - limit))
  showMessage(editor, 'info', LIMIT_TEXT)
}

function checkElementWordLimit(editor: Editor, element: HTMLElement) {
  const excess = countWords(element.textContent) - limitOf(element)
  if (!(excess > 0)) return
  removeBeforeCaret(editor, excess)
  showMessage(editor, 'info', limitTextOf(element))
}

function checkLineLimit(editor: Editor, event: EditorEvent<KeyboardEvent>) {
  const element = closest(editor.selection.getNode(), '[data-qnote-wordlimitline]')
  const most = Number(element?.dataset.qnoteWordlimitline)
  if (!element || !most) return
  const lines = Math.floor(element.offsetHeight / parseInt(getComputedStyle(element).lineHeight))
  if (element.querySelectorAll('p').length < most && !(lines >= most)) return
  event.preventDefault()
  showMessage(editor, 'info', '已达最大行数')
}

function pasteIntoLimitedElement(editor: Editor, event: EditorEvent<ClipboardEvent>) {
  editor.execCommand('removePasteBin', false, undefined, { skip_focus: true })
  const element = closest(editor.selection.getNode(), LIMITED)
  const clipboard = event.clipboardData
  if (!element || !clipboard || element.closest('.tc-table__cell--selected')) return
  if (clipboard.getData('text/html').includes('data-table-copy') && element.closest('[data-qnote-tag="qnote-table"]'))
    return
  event.preventDefault()
  event.stopImmediatePropagation()

  const pasted = clipboard.getData('text/plain').trim()
  const room = limitOf(element) - countWords(element.textContent) + countWords(editor.selection.getRng().toString())
  const text = limitPastedText(editor, pasted)
  const [head, rest] = [truncateWords(text, room), truncateWords(text, room, true)]
  editor.undoManager.transact(() => {
    if (head) editor.selection.setContent(textToHtml(head))
    editor.selection.collapse()
    if (rest && element.closest(TITLE_BLOCK)) editor.execCommand('InsertTextInContent', false, textToHtml(rest))
  })
  if (countWords(pasted) >= room) showMessage(editor, 'info', limitTextOf(element))
}
