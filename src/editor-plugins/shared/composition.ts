/**
 * Keeps `editor.composing` true to its name: a word is in the input method. Its end is told to the element in which it
 * began, so the engine misses it when that element has been replaced, as that of a selected block is.
 */
import type { Editor } from 'hugerte'

export function noticeMissedEnds(editor: Editor) {
  editor.on('keydown input blur', (event) => {
    if (!(event as Partial<InputEvent>).isComposing) editor.composing = false
  })
}

/** For the moment in which the note is left: an unfinished word is read as it stands. */
export function readWithUnfinishedWord(editor: Editor): string {
  editor.composing = false
  return editor.getContent()
}
