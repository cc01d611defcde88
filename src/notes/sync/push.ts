/** Web build: uploads the cache's changed notes, tags and resources in one request, and marks them clean. */
import { shallowRef } from 'vue'
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { deepCopy } from '@/base/deep-copy'
import { t } from '@/base/texts'
import { LoginExpired } from '@/data/login-expired'
import { OthersLogin, refuseOthersLogin } from '@/state/browser-login'
import { registerChanges } from '@/state/unsent-changes'
import { $message } from '@/ui-kit/feedback/message'
import { answered, isRefusal, NoAnswer } from '../api/client'
import { syncApi } from '../api/sync-api'
import { localData } from '../cache/local-data'
import { ALREADY_EXISTS, noRecords, RECORD_KINDS } from '../common/cloud-sync'
import type { ByKind, CombinedUpload, DeleteSet, Receipt, RecordKind } from '../common/cloud-sync'
import type { UploadedNote, UploadReply, UploadSet } from '../common/cloud-sync'
import { obstacleTo, refusesEdits } from '../common/obstacles'
import { BINNED, ERASED, SyncType, type Note, type SyncedRecord } from '../common/records'
import { getLastUpdateCount, setUpdateCountAfterWrite } from '../constants'
import { byGuid, guidsOf, without } from '../list-helpers'
import { isNotEmptyNote } from '../services/empty-notes'
import { useNoteStore } from '../store/note-store'
import { differs, NOTE_FIELDS, RESOURCE_FIELDS, TAG_FIELDS } from './changed-fields'
import { followTexts } from './merge-versions'
import { refreshLocalDataToStore } from './publish'
import { getLastestSyncData, updateOpenNote } from './pull'

/** An upload is refused again when the cloud has got another change since the pull. */
const MAX_TRIES = 3
const RETRY_MS = 15_000
/** What the cloud itself refuses it will mostly refuse again. */
const REFUSED_RETRY_MS = 300_000

let lastPush: Promise<void> = Promise.resolve()
/**
 * The last upload has failed. The cloud refuses a change of anything that has been changed elsewhere since it was last
 * read, and it may have stored an upload whose answer was lost. So nothing is sent again before a pull.
 */
let needsPull = false
let lastFailure: unknown

if (isWeb) {
  registerChanges({
    hasUnsent: () => Object.keys(unsentChanges().parts).length > 0 || localData.notes.some(isRefused),
    upload: doSaveAllService,
  })
  addEventListener('online', () => void pushInTurn({ isRepeated: true }))
}

/** Never rejects: what fails stays dirty, and goes again a little later, or when the network is back. */
export function doSaveAllService(): Promise<void> {
  return pushInTurn()
}

let retry: ReturnType<typeof setTimeout> | undefined

/** The last upload has failed, and what it was for still waits. */
export const isUploadLate = shallowRef(false)

/** A push waits for the one before it, which would otherwise be sent twice. */
function pushInTurn({ isRepeated = false } = {}): Promise<void> {
  return (lastPush = lastPush.then(async () => {
    clearTimeout(retry)
    isUploadLate.value = !(await push())
    if (!isUploadLate.value) return
    if (!isRepeated && !isAboutLogin(lastFailure)) $message.warning(t('home.note-not-saved'))
    retry = setTimeout(pushInTurn, isRefusal(lastFailure) ? REFUSED_RETRY_MS : RETRY_MS, { isRepeated: true })
  }))
}

/** Never rejects. An upload that is under way would come back as if somebody else had changed the note. */
export function refreshOpenNote(): Promise<void> {
  return (lastPush = lastPush.then(updateOpenNote).catch((error: unknown) => {
    commonLog(`The open note could not be brought up to date: ${errorText(error)}`, 'error')
  }))
}

/** The login has expired, or is another account's. Then the user is already being asked to sign in again. */
const isAboutLogin = (failure: unknown) =>
  failure instanceof OthersLogin || failure instanceof NoAnswer || failure instanceof LoginExpired

/** Resolves with false when something could not be uploaded. */
async function push(): Promise<boolean> {
  lastFailure = undefined
  if (!(await mayUpload())) return false
  for (let tries = 0; tries < MAX_TRIES; tries++) {
    followTexts()
    const { parts, removeNoteInUpdateGuids } = unsentChanges()
    if (!Object.keys(parts).length) {
      // Only the pull after a failed try has brought the refusal, so the user has to be told.
      const isRefusalNew = tries > 0 && localData.notes.some(isRefused)
      return !isRefusalNew
    }
    if (!needsPull && (await doSyncCombineSync({ ...uploadHead(), ...parts }, removeNoteInUpdateGuids))) return true
    if (!(await bringUpToDate())) return false
  }
  return false
}

async function mayUpload(): Promise<boolean> {
  if (!Object.keys(unsentChanges().parts).length) return true
  try {
    await refuseOthersLogin()
    return true
  } catch (error) {
    commonLog(`The notes may not be uploaded: ${errorText(error)}`, 'error')
    lastFailure = error
    return false
  }
}

async function bringUpToDate(): Promise<boolean> {
  try {
    await getLastestSyncData()
    needsPull = false
  } catch (error) {
    commonLog(`The notes could not be brought up to date: ${errorText(error)}`, 'error')
    lastFailure = error
  }
  return !needsPull
}

/** The note was locked elsewhere, or got a newer format, before its edit was uploaded. */
function isRefused({ guid, inCloud }: Note): boolean {
  if (!inCloud || !localData.unsavedEdit(guid)) return false
  return refusesEdits(obstacleTo(inCloud, useNoteStore().isUnlocked(guid)))
}

function unsentChanges() {
  const { createData, updateData, delAndRemoveData, removeNoteInUpdateGuids } = getSyncUpdateDataFromLocalData()
  const parts = {
    ...(!isDataEmpty(createData) && { createSync: createData }),
    ...(!isDataEmpty(updateData) && { updateSync: updateData }),
    ...(![delAndRemoveData.delete, delAndRemoveData.remove].every(isDataEmpty) && { deleteSync: delAndRemoveData }),
  }
  return { parts, removeNoteInUpdateGuids }
}

/** @public */
export const isDataEmpty = (set: ByKind<unknown>) => RECORD_KINDS.every((kind) => !set[kind].length)

const uploadHead = () => ({ type: SyncType.Note, lastUpdateCount: getLastUpdateCount() })

/** The records are copies, so that it can be told afterwards what has changed since. */
export function getSyncUpdateDataFromLocalData() {
  const createData: UploadSet = { ...uploadHead(), ...noRecords() }
  const updateData: UploadSet = { ...uploadHead(), ...noRecords() }
  const delAndRemoveData: DeleteSet = { ...uploadHead(), delete: noRecords(), remove: noRecords() }
  const { remove } = delAndRemoveData
  const changed = <T extends SyncedRecord>(records: T[]) => deepCopy(records.filter(({ dirty }) => dirty))

  // The text that the cloud keeps may name the files that a refused edit has dropped.
  const refused = guidsOf(localData.notes.filter(isRefused))
  const waiting = guidsOf(localData.resources.filter(({ noteGuid }) => refused.includes(noteGuid)))
  const resources = changed(without(localData.resources, waiting))
  for (const note of changed(without(localData.notes, refused))) {
    // The cache keeps a note's resources apart from it; a note that holds only a picture isn't empty.
    const own = resources.filter(({ noteGuid, deleted }) => noteGuid === note.guid && deleted !== BINNED)
    if (note.updateSequenceNum) updateData.notes.push(uploadForm(note))
    else if (own.length || isNotEmptyNote(note)) createData.notes.push(uploadForm(note))
  }
  for (const tag of changed(localData.tags)) {
    if (!tag.updateSequenceNum) createData.tags.push(tag)
    else if (tag.deleted === ERASED) remove.tags.push(tag.guid)
    else updateData.tags.push(tag)
  }
  for (const resource of resources) {
    const { guid, updateSequenceNum, deleted } = resource
    if (deleted !== BINNED) (updateSequenceNum ? updateData : createData).resources.push(resource)
    else if (updateSequenceNum && !localData.deleteResourceGuids.includes(guid)) remove.resources.push(guid)
  }
  delAndRemoveData.delete.resources.push(...localData.deleteResourceGuids.filter((guid) => !waiting.includes(guid)))
  const removeNoteInUpdateGuids = guidsOf(updateData.notes.filter(({ deleted }) => deleted === BINNED))
  return { createData, updateData, delAndRemoveData, removeNoteInUpdateGuids }
}

/** The content is sent only when it has changed, and never one that wasn't loaded. */
function uploadForm({ content, originContent, inCloud: _before, unanswered: _sent, ...note }: Note): UploadedNote {
  if (content === undefined || content === originContent) return note
  return originContent && !content ? { ...note, contentKey: '0' } : { ...note, content }
}

/** The content that the cloud has once it has stored the upload. */
const uploadedContent = ({ contentKey, content }: UploadedNote, { originContent }: Note) =>
  contentKey ? '' : (content ?? originContent)

/** Resolves with false when it is unknown, too, what has become of the upload. @public */
export async function doSyncCombineSync(upload: CombinedUpload, dropGuids: string[] = []): Promise<boolean> {
  try {
    const reply = await answered(syncApi.combineSync(upload))
    // If another account signed in just before the upload, this one's cloud still lacks the changes.
    await refuseOthersLogin()
    setUpdateCountAfterWrite(reply.updateCount)
    saveCombineDataToLocalData(upload, reply, dropGuids)
    refreshLocalDataToStore()
    return true
  } catch (error) {
    commonLog(`The notes could not be uploaded: ${errorText(error)}`, 'error')
    needsPull = true
    lastFailure = error
    if (!isRefusal(error)) rememberUnanswered(upload)
    const { code, data } = (error ?? {}) as { code?: unknown; data?: { uniqueKey?: string } }
    if (code === ALREADY_EXISTS) {
      // With any number at all, the next push sends the record as an update.
      const attachments: SyncedRecord[] = [...localData.tags, ...localData.resources]
      const known = attachments.find(({ guid }) => guid === data?.uniqueKey)
      if (known) known.updateSequenceNum = 1
    }
    return false
  }
}

/** By this the next pull recognises what the cloud has stored of the upload. */
function rememberUnanswered({ createSync, updateSync }: CombinedUpload) {
  for (const form of [...(createSync?.notes ?? []), ...(updateSync?.notes ?? [])]) {
    const note = localData.findNote(form.guid)
    if (!note) continue
    const sent = { ...form, content: uploadedContent(form, note) }
    // The same text may go up again and again.
    const others = note.unanswered?.filter((earlier) => differs(earlier, sent, NOTE_FIELDS)) ?? []
    note.unanswered = [...others, sent]
  }
}

/** A record that was changed again while the request was under way takes its new number, but stays dirty. @public */
export function saveCombineDataToLocalData(upload: CombinedUpload, reply: UploadReply, dropGuids: string[] = []) {
  const { createSync, updateSync, deleteSync } = upload
  const sent = <K extends RecordKind>(kind: K) =>
    byGuid<UploadSet[K][number]>([...(createSync?.[kind] ?? []), ...(updateSync?.[kind] ?? [])])
  const deleted = (kind: RecordKind) => [...(deleteSync?.delete[kind] ?? []), ...(deleteSync?.remove[kind] ?? [])]
  const gone = (kind: RecordKind, guids = deleted(kind)) => reply[kind]?.filter(({ guid }) => guids.includes(guid))

  const [notes, tags, resources] = [sent('notes'), sent('tags'), sent('resources')]
  acknowledge(localData.noteBooks, reply.noteBooks)
  acknowledge(localData.tags, reply.tags, (tag) => differs(tag, tags.get(tag.guid) ?? tag, TAG_FIELDS))
  // One whose removal was sent can have been put back meanwhile.
  acknowledge(localData.resources, reply.resources, (each) =>
    differs(each, resources.get(each.guid) ?? { ...each, deleted: BINNED }, RESOURCE_FIELDS),
  )
  acknowledge(localData.notes, reply.notes, (note) => {
    const form = notes.get(note.guid)
    const isChanged = form !== undefined && differs(uploadForm(note), form, NOTE_FIELDS)
    // From now on the content is compared with what the cloud has.
    if (form) note.originContent = uploadedContent(form, note)
    note.unanswered = undefined
    note.inCloud = isChanged ? { ...note, ...form, content: note.originContent } : undefined
    return isChanged
  })

  const goneNotes = gone('notes', [...deleted('notes'), ...dropGuids])
  localData.dropRecords({ noteBooks: gone('noteBooks'), notes: goneNotes, tags: gone('tags') })
  const reported = deleteSync?.delete.resources ?? []
  localData.deleteResourceGuids = localData.deleteResourceGuids.filter((guid) => !reported.includes(guid))
}

/** For an upload whose records can't have changed meanwhile. */
export function saveSyncUpdateDataToLocalData(reply: UploadReply) {
  setUpdateCountAfterWrite(reply.updateCount)
  for (const note of acknowledge(localData.notes, reply.notes)) {
    Object.assign(note, { originContent: note.content, inCloud: undefined, unanswered: undefined })
  }
  acknowledge(localData.tags, reply.tags)
  acknowledge(localData.resources, reply.resources)
}

/** Returns the cached records that the receipts name. */
function acknowledge<T extends SyncedRecord>(cached: T[], receipts?: Receipt[], staysDirty?: (record: T) => boolean) {
  const numbers = byGuid(receipts)
  const records = cached.filter(({ guid }) => numbers.has(guid))
  for (const record of records) {
    record.dirty = staysDirty?.(record) ? 1 : 0
    record.updateSequenceNum = numbers.get(record.guid)!.updateSequenceNum
  }
  return records
}
