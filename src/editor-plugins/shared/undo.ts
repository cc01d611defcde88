/** Undo levels for changes that come in several steps. */
import type { Editor } from 'hugerte'

/** Lets the change take the place of the newest undo level. */
export function replaceLastUndoLevel(editor: Editor, change: () => void) {
  try {
    editor.undoManager.data.pop()
    editor.undoManager.transact(change)
  } catch (error) {
    console.error('[Qnote undo replace error]', error)
    change()
  }
}
