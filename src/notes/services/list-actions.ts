/** Deletes and moves listed notes. A request that fails rejects, and leaves list and cache as they were. */
import { isWeb } from '@/base/common/build'
import { answered } from '../api/client'
import { noteApi } from '../api/note-api'
import { syncApi } from '../api/sync-api'
import { localData } from '../cache/local-data'
import { unsavedEdits } from '../cache/unsaved-edits'
import type { Receipt } from '../common/cloud-sync'
import type { Note } from '../common/records'
import { getLastUpdateCount, setUpdateCountAfterWrite, spansNotebooks } from '../constants'
import { byGuid, guidsOf, without } from '../list-helpers'
import { useNoteStore } from '../store/note-store'
import { doSaveAllService } from '../sync/push'
import { calendarBatchDelete } from '../sync/reminders'
import { afterActionOn, changeList, displayOrder } from './note-list'

/** The cloud asks to be asked again. */
const MIGRATION_BUSY = 60_002
const MIGRATION_ATTEMPTS = 4

/** Moves the notes to the recycle bin. */
export async function deleteNoteService(guids: string[]) {
  localData.nextDefaultNote = getNextDefaultNote(guids.at(-1), guids)
  // The cloud's recycle bin must get the notes as the user left them.
  if (isWeb && guids.some((guid) => localData.findNote(guid)?.dirty)) await doSaveAllService()
  const request = { lastUpdateCount: getLastUpdateCount(), delete: [], remove: guids }
  // An edit that is stored afterwards could undo the change.
  await unsavedEdits.write()
  takeReceipts(await answered(noteApi.deleteNote(request)))
  localData.removeNoteAndTagsResources(...guids)
  void calendarBatchDelete(guids)
  changeList((list) => afterActionOn(guids, without(list, guids)))
}

/**
 * The note after this one in its half of the list, else the one before, else the first; never one of `deleted`.
 * @public
 */
export function getNextDefaultNote(guid?: string, deleted: string[] = []): Note | undefined {
  const { stickyTopList, normalNoteList } = useNoteStore()
  const half = [stickyTopList, normalNoteList].find((list) => list.some((note) => note.guid === guid)) ?? []
  const at = half.findIndex((note) => note.guid === guid)
  const candidates = [...half.slice(at), ...half.slice(0, at).toReversed(), ...displayOrder()]
  return without(candidates, [guid ?? '', ...deleted])[0]
}

/** Moves the notes to another notebook. */
export async function updateNoteService(guids: string[], noteBookGuid: string) {
  const move = { noteBookGuid, attrUpdateTime: Date.now() }
  const request = { lastUpdateCount: getLastUpdateCount(), syncUp: guids.map((guid) => ({ guid, ...move })) }
  await unsavedEdits.write()
  const reply = await noteApi.updateNote(request)
  if (isWeb && !reply) throw new Error('The notes could not be moved')
  const receipts = byGuid(takeReceipts(reply))

  const staysListed = spansNotebooks(useNoteStore().notebook.guid)
  const cached = localData.notes.filter(({ guid }) => guids.includes(guid))
  for (const note of cached) Object.assign(note, { noteBookGuid }, receipts.get(note.guid))
  // A note with changes that the cloud doesn't have yet stays cached for the next upload.
  if (isWeb && !staysListed) localData.removeNoteOnly(...guidsOf(cached.filter(({ dirty }) => !dirty)))

  const moved = (note: Note) =>
    guids.includes(note.guid) ? { ...note, noteBookGuid, ...(!isWeb && { dirty: 1 }) } : note
  changeList((list) => afterActionOn(guids, staysListed ? list.map(moved) : without(list, guids)))
}

/** The cloud answers with the notes' new numbers, the greatest of which is its update count. */
function takeReceipts(reply: unknown): Receipt[] {
  const receipts = Array.isArray(reply) ? (reply as Receipt[]) : []
  if (receipts.length) setUpdateCountAfterWrite(Math.max(...receipts.map(({ updateSequenceNum }) => updateSequenceNum)))
  return receipts.map(({ guid, updateSequenceNum }) => ({ guid, updateSequenceNum }))
}

/** Asks the cloud to migrate the account's data. Ends quietly whatever comes of it. */
export async function migrateService() {
  for (let attempt = 0; attempt < MIGRATION_ATTEMPTS; attempt++) {
    const isBusy = await syncApi.migrate({}).then(
      () => false,
      (refusal?: { code?: number }) => refusal?.code === MIGRATION_BUSY,
    )
    if (!isBusy) return
  }
}
