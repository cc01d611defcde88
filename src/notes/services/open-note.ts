/** Reads a note that is opened. What the page has of it may come from an earlier opening, and be long out of date. */
import { isWeb } from '@/base/common/build'
import { localData } from '../cache/local-data'
import { unsavedEdits } from '../cache/unsaved-edits'
import type { Note } from '../common/records'
import { useNoteStore } from '../store/note-store'
import { getLastestSyncData } from '../sync/pull'
import { getSingeNoteServiceWithoutMerge } from './fetch-notes'
import { getOneNoteContentService, setCurrentNoteNeedUpdate } from './note-content'
import { changeListedNote, findNoteByGuid } from './note-list'

/** Lists the note as it is now, with its content, and resolves with it; with undefined when it is gone. */
export async function readLatestNote(guid: string): Promise<Note | undefined> {
  // A pull merges the newer version with the changes that aren't uploaded yet.
  if (isWeb && localData.findNote(guid)?.dirty) await getLastestSyncData()
  else if (!(await readRecord(guid))) return undefined
  const listed = findNoteByGuid(guid)
  if (!listed) return undefined
  const list = await getOneNoteContentService(listed)
  changeListedNote(guid, { ...list.find((note) => note.guid === guid) })
  setCurrentNoteNeedUpdate(guid)
  return findNoteByGuid(guid)
}

async function readRecord(guid: string): Promise<boolean> {
  const [found] = await getSingeNoteServiceWithoutMerge(guid)
  if (!found?.guid) return false
  const note = { ...found, ...unsavedEdits.of(guid) }
  localData.removeNoteAndTagsResources(guid)
  localData.mergeNoteListToLocalData([note])
  if (!changeListedNote(guid, note)) useNoteStore().ADD_NEW_NOTE_LIST(note)
  return true
}
