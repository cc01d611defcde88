/** Desktop: brings cache, list, editor, reminders and thumbnails up to date with what the sync service has written. */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { uniqueByGuidWithNew } from '@/base/common/records'
import { localData } from '../cache/local-data'
import type { NoteField } from '../cache/pure-note'
import type { GoneRecords } from '../common/cloud-sync'
import { CONTENT_MISSING, ENCRYPTED, LIVE, type Note, type Resource } from '../common/records'
import { DEFAULT_NOTE_PREFIX, ENCRYPTED_NOTES } from '../constants'
import { noteGlobalData } from '../editor-link'
import { byGuid, guidsOf } from '../list-helpers'
import { getNotesByGuidsService } from '../services/fetch-notes'
import { saveNoteTaskBeforeLeave } from '../services/leave-note'
import { refreshNotesCountAndBookTree } from '../services/note-counts'
import { formatResource, formatSingleResource } from '../services/thumbnails'
import { hidesEncryptedNotes } from '../store/note-getters'
import { useNoteStore } from '../store/note-store'
import { vireZuzaDebouceInstance, type NoteChangeSet } from './change-merger'
import { loadedListTest, refreshLocalDataToStore, touchedNotes } from './publish'
import { findAllDataFromSqlite, inBatches, type ReadBack } from './read-back'
import { calendarBatchBind, calendarBatchDelete } from './reminders'

const REMOTE_FRESH_MS = 150

const isDefault = ({ guid }: { guid: string }) => guid.startsWith(DEFAULT_NOTE_PREFIX)
const goneNotes = (rows: ReadBack) => [...guidsOf(rows.delete?.notes), ...guidsOf(rows.remove?.notes)]

export async function syncNoteExDataToStore(changes: NoteChangeSet) {
  const rows = await findAllDataFromSqlite(changes)
  void renewReminders(rows)
  await diffRemoteIncrementAndLocalData(rows)
}

async function renewReminders(rows: ReadBack) {
  const { notes = [] } = rows
  await calendarBatchDelete([...goneNotes(rows), ...guidsOf(notes)])
  const live = notes.filter(({ deleted }) => deleted === LIVE)
  await calendarBatchBind(live, 'note', 'create')
}

export async function diffRemoteIncrementAndLocalData(rows: ReadBack) {
  const store = useNoteStore()
  const notes = touchedNotes(rows)
  const changedPictures = replacedPictures(await formatResource(rows.resources ?? []))
  await deleteSyncDataToLocalDataPC(rows.delete)
  await deleteSyncDataToLocalDataPC(rows.remove)
  localData.noteBooks = uniqueByGuidWithNew([...localData.noteBooks, ...(rows.noteBooks ?? [])])

  const listed = byGuid(await inBatches(guidsOf(notes), getNotesByGuidsService))
  const gone = new Set(goneNotes(rows))
  const current = notes
    .filter((note) => !gone.has(note.guid) || rows.notes?.includes(note))
    .flatMap((note) => withLaterEdits(note, rows.editedSince?.(note.guid)) ?? [])
  mergeNotes(current, listed)
  hideEncryptedNotes()

  refreshLocalDataToStore()
  if (gone.has(store.activeNote.guid ?? '')) store.SET_ACTIVE_NOTE({})
  refreshNotesCountAndBookTree()
  for (const picture of changedPictures) reloadThumbnail(picture).catch((error) => commonLog(errorText(error), 'error'))
}

/**
 * What the user has saved after the row was read is what the database ends up with. After a pin or a move the row's text
 * is still the newest, and must show; after an edit of the text the row must be read anew, after a delete it is of no use.
 */
function withLaterEdits(row: Note, edited: NoteField[] = []): Note | undefined {
  if (!edited.length) return row
  const cached = localData.findNote(row.guid)
  if (!cached) return undefined
  if (edited.includes('content')) return void vireZuzaDebouceInstance.readAgain(row.guid)
  return { ...row, ...Object.fromEntries(edited.map((field) => [field, cached[field]])) }
}

/** `listed` has the same notes without their content, but with their tags and resources. */
function mergeNotes(notes: Note[], listed: Map<string, Note>) {
  const belongsToList = loadedListTest()
  const places = new Map(localData.notes.map(({ guid }, at) => [guid, at]))
  const merged: Note[] = []
  for (const note of notes) {
    const full = listed.get(note.guid)
    // The account's default note comes back under another guid after a login.
    const place = places.get(note.guid) ?? (isDefault(note) ? localData.notes.findIndex(isDefault) : -1)
    if (place >= 0) replaceCachedNote(place, note)
    else if (full && belongsToList(note)) localData.notes.push(full)
    else continue
    if (full) merged.push(full)
  }
  localData.replaceTagsAndResources(merged)
}

function replaceCachedNote(place: number, note: Note) {
  const { guid } = note
  const contentLoaded = note.content !== undefined && note.ex1 !== CONTENT_MISSING
  localData.notes[place] = Object.assign(note, { contentLoaded, needUpdate: true })
  noteGlobalData.noteNeedFresh = { guid }
  const editor = globalThis.$editor
  if (!editor || useNoteStore().currentNote.guid !== guid) return
  editor.remoteDataFresh = true
  setTimeout(() => (editor.remoteDataFresh = false), REMOTE_FRESH_MS)
}

function hideEncryptedNotes() {
  const { notebook, decodeNotebookGuid } = useNoteStore()
  const isUnlocked = notebook.guid === ENCRYPTED_NOTES && decodeNotebookGuid === ENCRYPTED_NOTES
  if (!hidesEncryptedNotes() || isUnlocked) return
  localData.notes = localData.notes.filter(({ encryptType }) => encryptType !== ENCRYPTED)
}

export async function deleteSyncDataToLocalDataPC(gone?: GoneRecords) {
  if (!gone) return
  localData.filterNoteBooksToLocalData(guidsOf(gone.noteBooks))
  if (guidsOf(gone.notes).includes(useNoteStore().currentNote.guid ?? '')) {
    await saveNoteTaskBeforeLeave().catch((error: unknown) =>
      commonLog(`11 同步saveNoteTaskBeforeLeave error: ${JSON.stringify(errorText(error))}`, 'error'),
    )
  }
  localData.dropRecords(gone)
  if (gone.noteBooks?.some(isDefault)) localData.notes = localData.notes.filter((note) => !isDefault(note))
}

/** Pictures that were edited elsewhere: the same resource with another file. */
function replacedPictures(resources: Resource[]): Resource[] {
  const cached = byGuid(localData.resources)
  return resources.filter(({ guid, clientType, resourceKey }) => {
    const oldKey = cached.get(guid)?.resourceKey
    return clientType === 'image' && oldKey && oldKey !== resourceKey
  })
}

/** The thumbnail's address may be the same as before; only a new element makes the page load it again. */
async function reloadThumbnail(picture: Resource) {
  const old = document.querySelector(`div [data-id="r_guid_${CSS.escape(picture.guid)}"]`)
  if (!old) return
  const fresh = document.createElement('div')
  for (const { name, value } of old.attributes) fresh.setAttribute(name, value)
  fresh.setAttribute('t', String(Date.now()))
  fresh.style.backgroundImage = `url(${JSON.stringify((await formatSingleResource(picture)).url ?? '')})`
  old.replaceWith(fresh)
}
