/** From the cache to the screen, after a sync has changed it: which notes belong to the list, and the list itself. */
import { eventBus } from '@/base/event-bus'
import { localData } from '../cache/local-data'
import { ENCRYPTED, LIVE, type Note } from '../common/records'
import { ALL_NOTES, allNoteData, ENCRYPTED_NOTES, PSEUDO_NOTEBOOKS, spansNotebooks } from '../constants'
import { byGuid, uniqueByGuid } from '../list-helpers'
import { hidesEncryptedNotes, sortField } from '../store/note-getters'
import { useNoteStore } from '../store/note-store'
import type { RecordChanges } from '../common/cloud-sync'

/** The test for many notes at once. One that is older than all loaded notes comes with its own page later. */
export function loadedListTest(): (note: Note) => boolean {
  const open = useNoteStore().notebook.guid
  const hidesEncrypted = hidesEncryptedNotes() && open !== ENCRYPTED_NOTES
  const isEmpty = localData.notes.length === 0
  const field = sortField()
  const oldest = localData.notes.reduce((time, note) => Math.min(time, note[field] ?? Infinity), Infinity)
  return (note) => {
    if (hidesEncrypted && note.encryptType === ENCRYPTED) return false
    return isEmpty || ((spansNotebooks(open) || open === note.noteBookGuid) && (note[field] ?? 0) >= oldest)
  }
}

/** @public */
export const checkNoteIsNeedToMergeLocal = (note: Note) => loadedListTest()(note)

/** The changed notes that are live, and the cached notes of which only a resource has changed. */
export function touchedNotes({ notes = [], resources = [] }: RecordChanges): Note[] {
  const cached = byGuid(localData.notes)
  const owners = resources.flatMap(({ noteGuid }) => cached.get(noteGuid) ?? [])
  return uniqueByGuid([...notes.filter(({ deleted }) => deleted === LIVE), ...owners])
}

export function refreshLocalDataToStore() {
  const store = useNoteStore()
  const open = store.notebook.guid
  localData.notes = uniqueByGuid(localData.notes)
  const isGone = !PSEUDO_NOTEBOOKS.includes(open) && !localData.noteBooks.some(({ guid }) => guid === open)
  if (isGone) eventBus.emit('notes-dir-change', allNoteData)
  else void store.SET_NOTE_LIST(listOf(open))
  void store.SET_NOTEBOOK_LIST(localData.noteBooks)
}

function listOf(notebookGuid: string): Note[] {
  const isListed = ({ encryptType, noteBookGuid }: Note) =>
    notebookGuid === ENCRYPTED_NOTES ? encryptType === ENCRYPTED : [ALL_NOTES, noteBookGuid].includes(notebookGuid)
  const tags = liveByNote(localData.tags)
  const resources = liveByNote(localData.resources)
  return localData.notes
    .filter(isListed)
    .map((note) => ({ ...note, tags: tags.get(note.guid) ?? [], resources: resources.get(note.guid) ?? [] }))
}

function liveByNote<T extends { noteGuid: string; deleted?: number }>(records: T[]): Map<string, T[]> {
  const live = records.filter(({ deleted }) => deleted === LIVE)
  return Map.groupBy(live, ({ noteGuid }) => noteGuid)
}
