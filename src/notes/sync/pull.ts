/** Web build: fetches what has changed in the cloud since the last update count, chunk by chunk. */
import { uniqueByGuidWithNew } from '@/base/common/records'
import { isOthersLogin, refuseOthersLogin } from '@/state/browser-login'
import { answered, isRefusal } from '../api/client'
import { syncApi } from '../api/sync-api'
import { localData } from '../cache/local-data'
import type { Chunk, GoneRecords } from '../common/cloud-sync'
import { LIVE, NOTE_SYNC_PROTOCOL_VERSION, SyncType, type Note, type SyncedRecord } from '../common/records'
import { getPulledUpdateCount, setLastUpdateCount } from '../constants'
import { byGuid, guidsOf, without } from '../list-helpers'
import { getSingeNoteServiceWithoutMerge } from '../services/fetch-notes'
import { refreshNotesCountAndBookTree } from '../services/note-counts'
import { formatResource } from '../services/thumbnails'
import { useNoteStore } from '../store/note-store'
import { mergeAttachments, mergeVersions, replaceNote } from './merge-versions'
import { loadedListTest, refreshLocalDataToStore, touchedNotes } from './publish'

const CHUNK_REQUEST = { type: SyncType.Note, maxEntries: 200, syncProtocolVersion: NOTE_SYNC_PROTOCOL_VERSION }

/** Rejects when a chunk can't be fetched or applied; the next pull then begins with that chunk. */
export async function getLastestSyncData(): Promise<void> {
  for (let afterUsn = getPulledUpdateCount(); ;) {
    const chunk = await answered(syncApi.fetchSyncData({ ...CHUNK_REQUEST, afterUsn }))
    await refuseOthersLogin()
    await applyChunk(withoutOwnWrites(chunk))
    // A chunk without records has no number of its own.
    const reached = chunk.chunkHighUsn || chunk.updateCount
    if (reached) setLastUpdateCount(reached)
    if (reached >= chunk.updateCount || reached <= (afterUsn ?? 0)) return
    afterUsn = reached
  }
}

/** For a page that the user comes back to. The pull of all changes may take long, and is for a conflict. */
export async function updateOpenNote(): Promise<void> {
  const { guid } = useNoteStore().currentNote
  if (!guid || !localData.findNote(guid)?.updateSequenceNum) return
  const [theirs] = (await getSingeNoteServiceWithoutMerge(guid)) as [Note]
  const known = localData.findNote(guid)?.updateSequenceNum ?? Infinity
  if (theirs.deleted !== LIVE || (theirs.updateSequenceNum ?? 0) <= known || (await isOthersLogin())) return
  await mergeVersions(theirs)
  // The note comes with its live files only: one that the cloud has had before was removed elsewhere.
  const uploaded = localData.resources.filter((each) => each.noteGuid === guid && each.updateSequenceNum)
  localData.dropRecords({ resources: without(uploaded, guidsOf(theirs.resources)) })
  mergeAttachments(theirs)
  refreshLocalDataToStore()
}

/** @public */
export function deleteSyncDataToLocalData(gone?: GoneRecords) {
  if (gone) localData.dropRecords(gone)
}

/** The page's own uploads come back with the next pull. They must not undo later edits, or reload the open note. */
function withoutOwnWrites(chunk: Chunk): Chunk {
  const news = <T extends SyncedRecord>(cache: SyncedRecord[], records: T[] = []) => {
    const cached = byGuid(cache)
    return records.filter(({ guid, updateSequenceNum, updateTime }) => {
      const own = cached.get(guid)
      if (!own?.updateSequenceNum || own.updateSequenceNum !== updateSequenceNum) return true
      // A move gives a note its newest number without bringing its newest text.
      return !own.dirty && own.updateTime !== updateTime
    })
  }
  const { notes, tags, resources } = localData
  return {
    ...chunk,
    notes: news(notes, chunk.notes),
    tags: news(tags, chunk.tags),
    resources: news(resources, chunk.resources),
    remove: { ...chunk.remove, resources: news(resources, chunk.remove?.resources) },
  }
}

async function applyChunk(chunk: Chunk) {
  await formatResource(chunk.resources ?? [])
  await keepEditedNotes(chunk)
  const gone = [chunk.delete, chunk.remove].map(withoutEditedNotes)
  for (const { resources: _later, ...records } of gone) deleteSyncDataToLocalData(records)
  localData.noteBooks = uniqueByGuidWithNew([...localData.noteBooks, ...(chunk.noteBooks ?? [])])
  const belongsToList = loadedListTest()
  await Promise.all(
    touchedNotes(chunk).map(async (note) => {
      const cached = localData.findNote(note.guid)
      if (!cached) return belongsToList(note) && addNote(note)
      const isNewer = (note.updateSequenceNum ?? 0) > (cached.updateSequenceNum ?? 0)
      // An edit of the version that the cloud still has is no conflict: it stays, for the next upload.
      if (cached.dirty ? isNewer : note !== cached && isOpen(note)) await mergeVersions(note)
      else if (!cached.dirty) replaceNote({ ...note, contentLoaded: false, hdwContent: cached.hdwContent })
    }),
  )
  // What was typed before the new text was here has still been saved with all files of the old one.
  for (const { resources } of gone) deleteSyncDataToLocalData({ resources })
  mergeAttachments(chunk)
  refreshLocalDataToStore()
  refreshNotesCountAndBookTree()
}

/** The editor may hold keys that the cache doesn't have yet. */
const isOpen = ({ guid }: { guid: string }) =>
  globalThis.$editor !== undefined && useNoteStore().currentNote.guid === guid

async function withAttachments(note: Note): Promise<Note> {
  const [full] = await getSingeNoteServiceWithoutMerge(note.guid)
  return full?.guid ? full : note
}

async function addNote(note: Note) {
  const full = await withAttachments(note)
  localData.notes.push(full)
  localData.replaceTagsAndResources([full])
}

const isEdited = ({ guid }: { guid: string }) => localData.unsavedEdit(guid) !== undefined

/** A text that the cloud doesn't have yet outlives the deletion elsewhere: the next upload brings its note back. */
async function keepEditedNotes({ delete: erased, remove: binned }: Chunk) {
  const open = [...(erased?.notes ?? []), ...(binned?.notes ?? [])].find(isOpen)
  if (open) globalThis.$editor?.getContent()
  for (const { guid, updateSequenceNum } of binned?.notes?.filter(isEdited) ?? []) {
    const note = Object.assign(localData.findNote(guid)!, { updateSequenceNum })
    // It also brings back what was written elsewhere before the deletion, if the cloud still gives that out.
    await mergeVersions({ ...(await withAttachments(note)), deleted: note.deleted }).catch((error: unknown) => {
      if (!isRefusal(error)) throw error
    })
  }
  // A record without a number is uploaded as a new one.
  for (const { guid } of erased?.notes?.filter(isEdited) ?? []) localData.findNote(guid)!.updateSequenceNum = undefined
}

const withoutEditedNotes = (gone: GoneRecords = {}): GoneRecords => ({
  ...gone,
  notes: gone.notes?.filter((note) => !isEdited(note)),
})
