/** Changes of the document that are no edits, such as a picture that has loaded or a player that moves on. */
import type { Editor, EditorEvent } from 'hugerte'
import { isLoadingNote } from './blocks'

export type Level = Editor['undoManager']['data'][number]

/**
 * Writes the change into the current undo level. Unlike `replaceLastUndoLevel` it may come at any moment: it keeps
 * what can be redone, and while the user's latest edit has no level yet, the change simply goes into that edit's.
 */
export function changeQuietly(editor: Editor, change: () => void) {
  if (editor.removed) return
  // The undo history starts anew after a load, and each look at it copies the whole note.
  if (isLoadingNote(editor)) return change()
  const before = peekAtLevels(editor)
  editor.undoManager.ignore(change)
  if (!before?.lastLevel || before.lastLevel.content !== before.level.content) return
  const after = peekAtLevels(editor)
  if (after) before.lastLevel.content = after.level.content
}

/** The level that would be added now, and the current one. The engine shows them only to a listener. */
export function peekAtLevels(editor: Editor) {
  let levels: { level: Level; lastLevel?: Level } | undefined
  const refuse = (event: EditorEvent<NonNullable<typeof levels>>) => {
    levels = event
    event.preventDefault()
  }
  editor.on('BeforeAddUndo', refuse)
  editor.undoManager.add()
  editor.off('BeforeAddUndo', refuse)
  return levels
}
