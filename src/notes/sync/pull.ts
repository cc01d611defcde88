/** Web build: fetches what has changed in the cloud since the last update count, chunk by chunk. */
import { uniqueByGuidWithNew } from '@/base/common/records'
import { answered } from '../api/client'
import { noteApi } from '../api/note-api'
import { syncApi } from '../api/sync-api'
import { localData } from '../cache/local-data'
import { mergedText } from '../cache/merged-text'
import { PURE_FIELDS } from '../cache/pure-note'
import type { Chunk, GoneRecords } from '../common/cloud-sync'
import { obstacleTo, refusesEdits } from '../common/obstacles'
import { isSameText, NOTE_SYNC_PROTOCOL_VERSION, SyncType, textOf } from '../common/records'
import type { Note, SyncedRecord } from '../common/records'
import { getPulledUpdateCount, setLastUpdateCount } from '../constants'
import { noteGlobalData } from '../editor-link'
import { byGuid, uniqueByGuid } from '../list-helpers'
import { getSingeNoteServiceWithoutMerge } from '../services/fetch-notes'
import { refreshNotesCountAndBookTree } from '../services/note-counts'
import { formatResource } from '../services/thumbnails'
import { useNoteStore } from '../store/note-store'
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
  deleteSyncDataToLocalData(withoutEditedNotes(chunk.delete, true))
  deleteSyncDataToLocalData(withoutEditedNotes(chunk.remove))
  localData.noteBooks = uniqueByGuidWithNew([...localData.noteBooks, ...(chunk.noteBooks ?? [])])
  const belongsToList = loadedListTest()
  await Promise.all(
    touchedNotes(chunk).map(async (note) => {
      const cached = localData.findNote(note.guid)
      if (!cached) return belongsToList(note) && addNote(note)
      const isNewer = (note.updateSequenceNum ?? 0) > (cached.updateSequenceNum ?? Infinity)
      // An edit of the version that the cloud still has is no conflict: it stays, for the next upload.
      if (cached.dirty ? isNewer : note !== cached && isOpen(note)) await mergeVersions(note)
      else if (!cached.dirty) replaceNote({ ...note, contentLoaded: false, hdwContent: cached.hdwContent })
      mergeAttachments(note.guid, chunk)
    }),
  )
  refreshLocalDataToStore()
  refreshNotesCountAndBookTree()
}

/** The editor may hold keys that the cache doesn't have yet. */
const isOpen = ({ guid }: Note) => globalThis.$editor !== undefined && useNoteStore().currentNote.guid === guid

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

/** The note is changed or open here, and was changed elsewhere. The user's changes stay, and the text takes in both edits. */
async function mergeVersions(theirs: Note) {
  const content = await answered(noteApi.getNote(theirs.guid))
  const inCloud = { ...theirs, content: typeof content === 'string' ? content : '' }
  // As it is now, with what was typed while the content was fetched.
  const ours = localData.findNote(theirs.guid)
  if (!ours) return
  const base = { ...(ours.inCloud ?? ours), content: ours.originContent }
  const changed = PURE_FIELDS.filter((field) => ours[field] !== base[field]).map((field) => [field, ours[field]])
  const isEdited = !isSameText(base, ours)
  if (isEdited && refusesEdits(obstacleTo(theirs, useNoteStore().isUnlocked(theirs.guid)))) {
    // The edit stays here with the text that it started from, to be copied, or merged once the note takes it.
    return replaceNote({ ...ours, ...theirs, ...Object.fromEntries(changed), dirty: 1, inCloud })
  }
  const text = !isEdited
    ? { ...textOf(inCloud), contentDigest: theirs.contentDigest }
    : mergedText(ours.guid, { base, edit: ours, stored: inCloud })
  const marks = { originContent: inCloud.content, contentLoaded: true, needUpdate: !isSameText(text, ours) }
  const state = ours.dirty ? { dirty: 1, inCloud } : { dirty: 0 }
  replaceNote({ ...ours, ...theirs, ...Object.fromEntries(changed), ...text, ...marks, ...state })
}

/** A text that the cloud doesn't have yet outlives the deletion elsewhere: the next upload brings its note back. */
function withoutEditedNotes(gone: GoneRecords = {}, isForGood = false): GoneRecords {
  const { edited = [], notes = [] } = Object.groupBy(gone.notes ?? [], ({ guid }) =>
    localData.unsavedEdit(guid) ? 'edited' : 'notes',
  )
  for (const { guid, updateSequenceNum } of edited) {
    // A record without a number is uploaded as a new one.
    Object.assign(localData.findNote(guid)!, { updateSequenceNum: isForGood ? undefined : updateSequenceNum })
  }
  return { ...gone, notes }
}
