/** Desktop: writes an edit of a note's text without overwriting a text that the sync service has stored meanwhile. */
import { answered } from '../api/client'
import { noteApi } from '../api/note-api'
import { isSameText, textOf, type Note, type NoteText } from '../common/records'
import { vireZuzaDebouceInstance } from '../sync/change-merger'
import { mergeEdit } from '../text/merge-edit'
import { columnsOf, documentOf } from '../text/note-record'

/** A try fails only when a sync writes between its read and its write. */
const MAX_TRIES = 5

/** `base` is the text that the edit started from, `stored` the note's row as it was just read. */
export async function storeEdit(edit: Note, base: NoteText, stored: NoteText, triesLeft = MAX_TRIES): Promise<void> {
  if (!triesLeft) throw new Error('The stored text keeps changing')
  const { guid } = edit
  const xmlOf = (text: NoteText) => documentOf({ guid, ...textOf(text) })
  const isOvertaken = !isSameText(base, stored)
  const merged =
    isOvertaken && columnsOf(mergeEdit(xmlOf(base), xmlOf(edit), xmlOf(stored), globalThis.$editor?.loadedXml))
  const { isStored } = await answered(noteApi.updateNoteIfUnchanged({ ...edit, ...merged }, textOf(stored)))
  if (!isStored) return storeEdit(edit, base, await answered(noteApi.findNote(guid)), triesLeft - 1)
  // List and editor still have the edit alone.
  if (isOvertaken) vireZuzaDebouceInstance.readAgain(guid)
}
