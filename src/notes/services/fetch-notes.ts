/** Reads notes for the list, without their content, and keeps them in the cache. Publishing them is the caller's part. */
import { isWeb } from '@/base/common/build'
import { useCommonStore } from '@/state/common-store'
import { answered } from '../api/client'
import { noteApi } from '../api/note-api'
import { localData } from '../cache/local-data'
import { NOTE_SYNC_PROTOCOL_VERSION, type Note, type NoteListQuery, type NotePage } from '../common/records'
import type { NoteUserInfo } from '../common/records'
import { SKIN_TYPE } from '../editor-toolbar-config'
import { byGuid } from '../list-helpers'
import { hidesEncryptedNotes } from '../store/note-getters'
import { changeList } from './note-list'
import { formatResource } from './thumbnails'

const DEFAULT_MARGINS = JSON.stringify([16, 16, 16, 16])
const PROTOCOL = { syncProtocolVersion: NOTE_SYNC_PROTOCOL_VERSION }

/** The database reads `omitEncryptedNotes`, the cloud `encryptType`. */
const localFilter = () => ({ omitEncryptedNotes: hidesEncryptedNotes() })
const cloudFilter = () => hidesEncryptedNotes() && { encryptType: 0 }

/** A page of all notes; it is added to the cache. */
export async function fetchNoteListService(query: NoteListQuery): Promise<NotePage> {
  const request = { ...query, ...PROTOCOL, ...(!isWeb && localFilter()), ...cloudFilter() }
  const { notes = [], chunkLowTime } = await answered(noteApi.fetchNoteList(request))
  localData.mergeNoteListToLocalData(notes)
  return { notes: await formatNotesAsync(notes), chunkLowTime }
}

/** A page of one notebook, or of the encrypted folder; the first page replaces the cached notes. */
export async function fetchNoteListForNoteBookService(
  query: NoteListQuery,
  searchEncrypted = false,
): Promise<NotePage> {
  const request = { ...query, ...PROTOCOL, ...(!searchEncrypted && { ...localFilter(), ...cloudFilter() }) }
  const { notes = [], chunkLowTime } = await answered(
    isWeb && searchEncrypted
      ? noteApi.fetchWebNoteListForEncryBook(request)
      : noteApi.fetchNoteListForNoteBook(request, searchEncrypted),
  )
  // The earlier pages stay listed, and the web build can't save an edit of a note that isn't cached.
  if ((query.pageNum ?? 1) === 1) localData.clearNotesInLocalData()
  localData.mergeNoteListToLocalData(notes)
  return { notes, chunkLowTime }
}

/**
 * Copies with the defaults filled in. They share their resources with the originals, which get their thumbnails.
 * @public
 */
export async function formatNotesAsync(notes: Note[]): Promise<Note[]> {
  const copies = notes.map((note) => ({
    ...note,
    resources: note.resources ?? [],
    bgColor: note.bgColor ?? SKIN_TYPE.White,
    pageMargins: note.pageMargins ?? DEFAULT_MARGINS,
  }))
  await formatResource(copies.flatMap(({ resources }) => resources))
  return copies
}

/** A list of the one note, or an empty one. @public */
export async function getSingeNoteService(guid: string): Promise<Note[]> {
  const notes = (await getSingeNoteServiceWithoutMerge(guid)).filter((note) => note.guid)
  localData.mergeNoteListToLocalData(notes)
  return notes
}

/** Always a list of one; for an unknown id that record has no `guid`. */
export async function getSingeNoteServiceWithoutMerge(guid: string): Promise<Note[]> {
  return formatNotesAsync([(await answered(noteApi.getSingeNote(guid))) as Note])
}

export async function getNotesByGuidsService(guids: string[]): Promise<Note[]> {
  return formatNotesAsync(await answered(noteApi.getNotesByGuids(guids)))
}

/** Takes over from the database how far the sync service has got with these notes. */
export async function refreshVireZuzaStatus(guids: string[]) {
  if (!guids.length) return
  const statuses = byGuid(await localData.getVireZuzaStatus(guids))
  for (const note of localData.notes) Object.assign(note, statuses.get(note.guid))
  changeList((list) => list.map((note) => (statuses.has(note.guid) ? { ...note, ...statuses.get(note.guid) } : note)))
}

export async function getDefaultNoteUserInfo(): Promise<NoteUserInfo | undefined> {
  const reply = await noteApi.getNoteUserInfo({ openId: useCommonStore().appInfo.openId })
  if (!isWeb) return reply
  if (reply?.config === null) return { defaultVireZuzaed: 0, defaultTodoPopover: 0 }
  try {
    return JSON.parse(reply?.config ?? '')
  } catch {
    return { defaultVireZuzaed: 1, defaultTodoPopover: 2 }
  }
}
