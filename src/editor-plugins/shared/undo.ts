/** Undo levels for changes that come in several steps. */
import type { Editor } from 'hugerte'
import { isDeleteKey } from './keys'
import { closeUndoStep } from './undo-holds'

/**
 * Undo puts the caret where the undone change began. The engine also remembers that place when Ctrl is pressed in the midst
 * of typing, and doesn't when typing goes on after a step was added.
 */
export function keepPlaceOfTyping(editor: Editor) {
  const { undoManager } = editor
  const saveCaretPlace = undoManager.beforeChange
  undoManager.beforeChange = () => {
    if (!undoManager.typing) saveCaretPlace()
  }
  editor.on('AddUndo', saveCaretPlace)
  // The engine's redo would put the undone text in the place of what was typed since.
  editor.on('BeforeExecCommand', ({ command }) => {
    if (undoManager.typing && /^redo$/i.test(command)) closeUndoStep(editor)
  })
  // Otherwise a word that is typed and deleted leaves no step.
  editor.on('keydown', (event) => {
    if (undoManager.typing && isDeleteKey(event) && (event.ctrlKey || event.metaKey)) closeUndoStep(editor)
  })
}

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
