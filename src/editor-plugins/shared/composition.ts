/**
 * Keeps `editor.composing` correct: a word is in the input method. Its end is told to the element in which it
 * began, so the engine misses it when that element has been replaced, as that of a selected block is.
 */
import type { Editor } from 'hugerte'
import { closest } from './dom'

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

/** For the moment in which the note is left: an unfinished word is read as it stands. */
export function readWithUnfinishedWord(editor: Editor): string {
  editor.composing = false
  return editor.getContent()
}
