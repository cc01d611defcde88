/** Desktop: writes an edit of a note without overwriting a text that the sync service has stored meanwhile. */
import { eventBus } from '@/base/event-bus'
import { answered } from '../api/client'
import { noteApi } from '../api/note-api'
import { NoteObstacle } from '../common/obstacles'
import type { Note, NoteText } from '../common/records'
import { useNoteStore } from '../store/note-store'
import { mergedText } from './merged-text'

/** A try fails only when a sync writes between two of them. */
const MAX_TRIES = 5

/**
 * `base` is the text that an edit of the text started from, unless that wasn't loaded. Rejects with a `NoteObstacle` when
 * the row doesn't take the edit, however often it is tried, until a sync changes that row.
 */
export async function storeEdit(edit: Note, base: NoteText = {}) {
  const { guid } = edit
  const isUnlocked = useNoteStore().isUnlocked(guid)
  let note = edit
  let expected = base.content === undefined ? undefined : base
  for (let tries = 0; tries < MAX_TRIES; tries++) {
    const { isStored, obstacle, stored } = await answered(noteApi.storeEdit({ note, expected, isUnlocked }))
    // List and editor don't know of the row's change yet.
    if (obstacle || note !== edit) eventBus.emit('notes:row-differs', guid)
    if (isStored) return
    if (obstacle) throw new NoteObstacle(obstacle)
    note = { ...edit, ...mergedText(guid, { base, edit, stored: stored! }) }
    expected = stored
  }
  throw new Error('The stored text keeps changing')
}

declare module '@/base/event-bus' {
  interface BusEvents {
    /** A save has found the note's row changed, which the page doesn't know of yet. */
    'notes:row-differs': (guid: string) => void
  }
}
