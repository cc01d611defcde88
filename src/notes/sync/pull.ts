/** Web build: fetches what has changed in the cloud since the last update count, chunk by chunk. */
import { uniqueByGuidWithNew } from '@/base/common/records'
import { answered } from '../api/client'
import { noteApi } from '../api/note-api'
import { syncApi } from '../api/sync-api'
import { localData } from '../cache/local-data'
import type { Chunk, GoneRecords } from '../common/cloud-sync'
import { NOTE_SYNC_PROTOCOL_VERSION, SyncType, type Note, type SyncedRecord } from '../common/records'
import { getPulledUpdateCount, setLastUpdateCount } from '../constants'
import { noteGlobalData } from '../editor-link'
import { byGuid, uniqueByGuid } from '../list-helpers'
import { getSingeNoteServiceWithoutMerge } from '../services/fetch-notes'
import { refreshNotesCountAndBookTree } from '../services/note-counts'
import { formatResource } from '../services/thumbnails'
import { loadedListTest, refreshLocalDataToStore, touchedNotes } from './publish'

const CHUNK_REQUEST = { type: SyncType.Note, maxEntries: 200, syncProtocolVersion: NOTE_SYNC_PROTOCOL_VERSION }

/** Rejects when a chunk can't be fetched or applied; the next pull then begins with that chunk. */
export async function getLastestSyncData(): Promise<void> {
  for (let afterUsn = getPulledUpdateCount(); ;) {
    const chunk = await answered(syncApi.fetchSyncData({ ...CHUNK_REQUEST, afterUsn }))
    await applyChunk(withoutOwnWrites(chunk))
    // A chunk without records has no number of its own.
    const reached = chunk.chunkHighUsn || chunk.updateCount
    if (reached) setLastUpdateCount(reached)
    if (reached >= chunk.updateCount || reached <= (afterUsn ?? 0)) return
    afterUsn = reached
  }
}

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
  deleteSyncDataToLocalData(chunk.delete)
  deleteSyncDataToLocalData(chunk.remove)
  localData.noteBooks = uniqueByGuidWithNew([...localData.noteBooks, ...(chunk.noteBooks ?? [])])
  const belongsToList = loadedListTest()
  await Promise.all(
    touchedNotes(chunk).map((note) => {
      const cached = localData.findNote(note.guid)
      if (!cached) return belongsToList(note) && addNote(note)
      if (cached.dirty && (note.updateSequenceNum ?? 0) > (cached.updateSequenceNum ?? Infinity)) {
        return takeServerVersion(note)
      }
      // An edit of the version that the cloud still has is no conflict: it stays, for the next upload.
      if (!cached.dirty) replaceNote({ ...note, contentLoaded: false, hdwContent: cached.hdwContent })
      return mergeAttachments(note.guid, chunk)
    }),
  )
  refreshLocalDataToStore()
  refreshNotesCountAndBookTree()
}

function replaceNote(note: Note) {
  noteGlobalData.noteNeedFresh = { guid: note.guid }
  localData.notes = localData.notes.map((cached) => (cached.guid === note.guid ? note : cached))
}

function mergeAttachments(guid: string, { tags = [], resources = [] }: Chunk) {
  const own = <T extends { noteGuid: string }>(records: T[]) => records.filter(({ noteGuid }) => noteGuid === guid)
  localData.tags = uniqueByGuid([...own(tags), ...localData.tags])
  localData.resources = uniqueByGuid([...own(resources), ...localData.resources])
}

async function withAttachments(note: Note): Promise<Note> {
  const [full] = await getSingeNoteServiceWithoutMerge(note.guid)
  return full?.guid ? full : note
}

async function addNote(note: Note) {
  const full = await withAttachments(note)
  localData.notes.push(full)
  localData.replaceTagsAndResources([full])
}

/** The note was changed here and elsewhere: the cloud's version wins, and the editor loads it. */
async function takeServerVersion(note: Note) {
  const [content, full] = await Promise.all([answered(noteApi.getNote(note.guid)), withAttachments(note)])
  const text = typeof content === 'string' ? content : ''
  const loaded = { content: text, originContent: text, contentLoaded: true, needUpdate: true, dirty: 0 }
  replaceNote({ ...localData.findNote(note.guid), ...note, ...loaded })
  localData.replaceTagsAndResources([full])
}
