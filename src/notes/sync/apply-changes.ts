/** Desktop: brings cache, list, editor, reminders and thumbnails up to date with what the sync service has written. */
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { uniqueByGuidWithNew } from '@/base/common/records'
import { answered } from '../api/client'
import { noteApi } from '../api/note-api'
import { localData } from '../cache/local-data'
import { unsavedEdits } from '../cache/unsaved-edits'
import type { GoneRecords, NoteChangeSet, RecordChanges } from '../common/cloud-sync'
import { obstacleTo } from '../common/obstacles'
import { ENCRYPTED, LIVE, textOf, type Note, type Resource } from '../common/records'
import { DEFAULT_NOTE_PREFIX, ENCRYPTED_NOTES } from '../constants'
import { noteGlobalData } from '../editor-link'
import { byGuid, guidsOf } from '../list-helpers'
import { getNotesByGuidsService } from '../services/fetch-notes'
import { saveNoteTaskBeforeLeave } from '../services/leave-note'
import { refreshNotesCountAndBookTree } from '../services/note-counts'
import { formatResource, formatSingleResource } from '../services/thumbnails'
import { hidesEncryptedNotes } from '../store/note-getters'
import { useNoteStore } from '../store/note-store'
import { loadedListTest, refreshLocalDataToStore, touchedNotes } from './publish'
import { batchesOf, findAllDataFromSqlite } from './read-back'
import { calendarBatchBind, calendarBatchDelete } from './reminders'

/**
 * How long `remoteDataFresh` stays set on the editor after the open note has taken in a row.
 */
const REMOTE_FRESH_MS = 150

const isDefault = ({ guid }: { guid: string }) => guid.startsWith(DEFAULT_NOTE_PREFIX)
/** A default note that is open, or has edits waiting, stays beside the account's. */
const isReplaceable = (note: Note) =>
  isDefault(note) && note.guid !== globalThis.$editor?.qnoteGuid && !unsavedEdits.of(note.guid)
const goneNotes = (rows: RecordChanges) => [...guidsOf(rows.delete?.notes), ...guidsOf(rows.remove?.notes)]

/**
 * The rows are read once and serve both steps. The reminders are not waited for, so a slow
 * calendar doesn't hold up the list.
 */
export async function syncNoteExDataToStore(changes: NoteChangeSet) {
  const rows = await findAllDataFromSqlite(changes)
  void renewReminders(rows)
  await diffRemoteIncrementAndLocalData(rows)
}

async function renewReminders(rows: RecordChanges) {
  const { notes = [] } = rows
  // Changed notes lose their old events first and then get new ones, so a moved alarm leaves
  // nothing behind at its former time. A changed note that is no longer live only loses its event.
  await calendarBatchDelete([...goneNotes(rows), ...guidsOf(notes)])
  const live = notes.filter(({ deleted }) => deleted === LIVE)
  await calendarBatchBind(live, 'note', 'create')
}

/** @public */
export async function diffRemoteIncrementAndLocalData(rows: RecordChanges) {
  const store = useNoteStore()
  // This has to come before `takeInNotes`, which replaces the cached resources and with them the
  // old keys to compare with.
  const changedPictures = replacedPictures(await formatResource(rows.resources ?? []))
  await deleteSyncDataToLocalDataPC(rows.delete)
  await deleteSyncDataToLocalDataPC(rows.remove)
  localData.noteBooks = uniqueByGuidWithNew([...localData.noteBooks, ...(rows.noteBooks ?? [])])

  // Made once before the loop, so that the notes of every batch are judged by the same test.
  const belongsToList = loadedListTest()
  for (const guids of batchesOf(guidsOf(touchedNotes(rows)))) await takeInNotes(guids, belongsToList)
  // Rows taken in above may have turned a cached note into an encrypted one, so the filter runs
  // after the last batch and before the list is published.
  hideEncryptedNotes()

  refreshLocalDataToStore()
  if (goneNotes(rows).includes(store.activeNote.guid ?? '')) store.SET_ACTIVE_NOTE({})
  refreshNotesCountAndBookTree()
  // Nothing waits for the thumbnails, and one that fails is logged without stopping the others.
  for (const picture of changedPictures) reloadThumbnail(picture).catch((error) => commonLog(errorText(error), 'error'))
}

/**
 * The rows are read last and taken in at once. The database answers in order, so whatever the user has changed beyond
 * them is still among the unsaved edits.
 */
async function takeInNotes(guids: string[], belongsToList: (note: Note) => boolean) {
  const listed = byGuid(await getNotesByGuidsService(guids))
  const rows = (await answered(noteApi.findNotes(guids))).filter(({ deleted }) => deleted === LIVE)
  // From here to the end nothing is awaited, so the positions stay right: the loop replaces in
  // place or adds at the end. An `await` in between would let the list change under them.
  const places = new Map(localData.notes.map(({ guid }, at) => [guid, at]))
  const merged: Note[] = []
  for (const row of rows) {
    const full = listed.get(row.guid)
    // The account's default note comes back under another guid after a login.
    const place = places.get(row.guid) ?? (isDefault(row) ? localData.notes.findIndex(isReplaceable) : -1)
    // A cached note is replaced even when it is missing from `listed`. A new one is added only if
    // it is there and belongs to the loaded part of the list. Tags and resources are renewed only
    // for notes that were taken in.
    if (place >= 0) replaceCachedNote(place, row)
    else if (full && belongsToList(row)) localData.notes.push(full)
    else continue
    if (full) merged.push(full)
  }
  localData.replaceTagsAndResources(merged)
}

function replaceCachedNote(place: number, row: Note) {
  const { guid } = row
  const cached = localData.notes[place]!
  const unsaved = unsavedEdits.of(guid)
  const obstacle = obstacleTo(row, useNoteStore().isUnlocked(guid))
  // The text that an edit started from stays until the row takes the edit, or a merge would take old text for new.
  const keepsText = Boolean(obstacle) || unsaved?.content !== undefined
  const text = keepsText ? { ...textOf(cached), contentDigest: cached.contentDigest } : { needUpdate: true }
  const contentLoaded = !obstacle && (keepsText ? cached.contentLoaded : row.content !== undefined)
  // Later spreads win: the row, then the text that is kept, then the user's unsaved fields.
  // `contentLoaded` stands last so that neither the row nor an edit can set it.
  localData.notes[place] = { ...row, needUpdate: cached.needUpdate, ...text, ...unsaved, contentLoaded }
  if (unsaved && !obstacle) void unsavedEdits.write()
  // With the text kept there is nothing new for the editor to show.
  if (keepsText) return

  noteGlobalData.noteNeedFresh = { guid }
  const editor = globalThis.$editor
  if (!editor || useNoteStore().currentNote.guid !== guid) return
  editor.remoteDataFresh = true
  // The timer holds on to the editor that was marked, so the flag is cleared on that one even if
  // `$editor` has changed meanwhile.
  setTimeout(() => (editor.remoteDataFresh = false), REMOTE_FRESH_MS)
}

function hideEncryptedNotes() {
  const { notebook, decodeNotebookGuid } = useNoteStore()
  // Encrypted notes stay only while their notebook is both the selected one and the one that is
  // unlocked.
  const isUnlocked = notebook.guid === ENCRYPTED_NOTES && decodeNotebookGuid === ENCRYPTED_NOTES
  if (!hidesEncryptedNotes() || isUnlocked) return
  localData.notes = localData.notes.filter(({ encryptType }) => encryptType !== ENCRYPTED)
}

/** @public */
export async function deleteSyncDataToLocalDataPC(gone?: GoneRecords) {
  if (!gone) return
  localData.filterNoteBooksToLocalData(guidsOf(gone.noteBooks))
  // The open note is saved while the cache still has it, so this must come before `dropRecords`.
  // If saving fails, that is logged and the deletion goes on.
  if (guidsOf(gone.notes).includes(useNoteStore().currentNote.guid ?? '')) {
    await saveNoteTaskBeforeLeave({ isNeedGetContent: true }).catch((error: unknown) =>
      commonLog(`11 同步saveNoteTaskBeforeLeave error: ${JSON.stringify(errorText(error))}`, 'error'),
    )
  }
  localData.dropRecords(gone)
  if (gone.noteBooks?.some(isDefault)) localData.notes = localData.notes.filter((note) => !isReplaceable(note))
}

/** Pictures that were edited elsewhere: the same resource with another file. */
function replacedPictures(resources: Resource[]): Resource[] {
  const cached = byGuid(localData.resources)
  return resources.filter(({ guid, clientType, resourceKey }) => {
    // A picture that the cache doesn't know has no old key and is not counted as replaced.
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
  // The copied style is overwritten with the new address, quoted by `JSON.stringify`. The old
  // element stays on the page until the address is there.
  fresh.style.backgroundImage = `url(${JSON.stringify((await formatSingleResource(picture)).url ?? '')})`
  old.replaceWith(fresh)
}
