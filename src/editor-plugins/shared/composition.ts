/**
 * Typing through an input method, which composes a word before the note gets it. What engine and plug-ins do with text and
 * selection must neither lose such a word nor move it.
 */
import type { Editor } from 'hugerte'
import { setCaretBefore } from './caret'
import { closest, matches } from './dom'

/**
 * Keeps `editor.composing` correct: a word is in the input method. Its end is told to the element in which it began, so the
 * engine misses it when that element has been replaced, as that of a selected block is.
 */
export function noticeMissedEnds(editor: Editor) {
  editor.on('keydown input blur', (event) => {
    if (!(event as Partial<InputEvent>).isComposing) editor.composing = false
  })
}

const INPUT_METHOD_KEY = 229

/**
 * An input method starts anew when text or selection change between its first key and its word, and leaves the letters
 * typed so far behind. So no handler hears its keys, neither ours nor the engine's. When the word has begun, or when a
 * character comes without one, such a change does no harm, and all handlers are told of one key.
 */
export function holdKeysOfInputMethod(editor: Editor) {
  let isHeld = false

  const tellHandlers = (key: string) =>
    editor.dispatch('keydown', { key, keyCode: INPUT_METHOD_KEY } as KeyboardEvent).isDefaultPrevented()

  function onKeyDown(event: KeyboardEvent) {
    isHeld = event.keyCode === INPUT_METHOD_KEY && !event.isComposing
    if (isHeld || event.isComposing) event.stopPropagation()
  }

  function onWordStart() {
    isHeld = false
    tellHandlers('Process')
  }

  function onInput(event: InputEvent) {
    if (isHeld && event.inputType === 'insertText' && tellHandlers(event.data ?? '')) event.preventDefault()
    isHeld = false
    // Ctrl+Z within a word, which the browser has ended. It knows nothing of what made room for the word.
    if (event.inputType !== 'historyUndo') return
    event.preventDefault()
    editor.composing = false
    editor.execCommand('Undo')
  }

  editor.on('init', () => {
    const win = editor.getWin()
    win.addEventListener('keydown', onKeyDown, true)
    win.addEventListener('keyup', (event) => event.isComposing && event.stopPropagation(), true)
    win.addEventListener('compositionstart', onWordStart, true)
    win.addEventListener('beforeinput', onInput, true)
  })
}

/**
 * The engine empties the selection before it sets a new one. While a key is handled, the browser tells an input method of
 * both, and in between there is no place to write in: a word that has begun meanwhile is lost. So it is one step.
 */
export function keepPlaceForWords(editor: Editor) {
  editor.on('init', () => {
    const { prototype } = (editor.getWin() as Window & typeof globalThis).Selection
    prototype.removeAllRanges = () => undefined
    prototype.addRange = function ({ startContainer, startOffset, endContainer, endOffset }) {
      this.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset)
    }
  })
}

/**
 * A selected block takes no letters. The browser's own selection then is a copy of the block below the note, and a word
 * that replaced it would end up in the last line. So it goes into the copy, which is never saved.
 */
export function keepWordsOffSelectedBlocks(editor: Editor) {
  editor.on('compositionstart', () => {
    const selection = editor.selection.getSel()
    const copy = closest(selection?.anchorNode, '.mce-offscreen-selection')
    if (copy) selection!.collapse(copy.firstChild, 0)
  })
}

/**
 * A paste or Ctrl+End can put the caret behind the line break that holds an empty line open. The browser composes there
 * with the caret before the first letter, so the input method starts anew and leaves that letter behind.
 */
export function keepWordsBeforeLastBreak(editor: Editor) {
  editor.on('compositionstart', () => {
    const { startContainer, startOffset, collapsed } = editor.selection.getRng()
    const { lastChild, childNodes } = startContainer
    if (collapsed && matches(lastChild, 'br') && startOffset === childNodes.length) setCaretBefore(editor, lastChild!)
  })
}

/** For the moment in which the note is left: an unfinished word is read as it stands. */
export function readWithUnfinishedWord(editor: Editor): string {
  editor.composing = false
  return editor.getContent()
}
