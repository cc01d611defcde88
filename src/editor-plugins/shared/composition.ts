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
