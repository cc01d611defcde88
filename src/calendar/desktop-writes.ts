/** Desktop: writes to the calendar database, and names the changed `Sync` rows to the sync service. */
import { CallendarMsg } from '@/base/common/sync-messages'
import { DB_RESULT_CODE } from '@/data/common/write-result'
import { announceChange } from './calendar-store'
import type { WriteReply } from './common/database-operations'
import { timestampFormat } from './common/dates'
import { isLocalId } from './common/ids'
import type { CalendarRecord, EventRecord, OperationResult, RecordId } from './common/records'
import { callDao, tellSyncService } from './database'
import { pullDataToLocal } from './cache/reload'

type Reply = WriteReply<number | number[]> | undefined

const { ADD_CALLENDAR, SAVE_CALLENDAR, DELETE_CALLENDAR } = CallendarMsg

const outcome = (success: boolean, data: unknown = {}): OperationResult => ({ data, success, message: '' })
const isStored = (reply: Reply) => reply !== undefined && reply.code !== DB_RESULT_CODE.SQL_ERROR_CODE

/** Tells the sync service of the reply's `Sync` rows, and returns them: none when nothing is to be uploaded. */
function upload(cmd: CallendarMsg, reply: Reply): number[] {
  const data = reply?.data
  const syncIds = typeof data === 'object' && 'lastSyncId' in data ? [data.lastSyncId ?? []].flat() : []
  if (syncIds.length) tellSyncService(cmd, syncIds)
  return syncIds
}

/** The cache learns a new row's id by reading everything again. */
function uploadNewRow(reply: Reply): number | undefined {
  const [syncId] = upload(ADD_CALLENDAR, reply)
  if (syncId) void pullDataToLocal()
  return syncId
}

/**
 * After a change of a record by the id from before it was stored: the cache may have been read anew meanwhile, without the
 * change.
 */
const showStored = (id: RecordId | undefined) => void (isLocalId(id) && pullDataToLocal())

function calendarChanged(cmd: CallendarMsg, id: RecordId | undefined, reply: Reply): OperationResult {
  upload(cmd, reply)
  showStored(id)
  announceChange()
  return isStored(reply) ? { success: true, data: reply } : outcome(false)
}

/** In the caller's own record. */
const inWholeSeconds = (event: EventRecord) =>
  Object.assign(event, { dtStart: timestampFormat(event.dtStart), dtEnd: timestampFormat(event.dtEnd) })

export async function insertCalendars(calendar: CalendarRecord): Promise<OperationResult> {
  const reply = await callDao('insertCalendars', calendar)
  return uploadNewRow(reply) ? { success: true, data: reply } : outcome(false)
}

export async function updateCalendars(calendar: CalendarRecord) {
  return calendarChanged(SAVE_CALLENDAR, calendar._id, await callDao('updateCalendars', calendar))
}

export async function setCalendarVisible(calendarId: RecordId, visible: number) {
  return calendarChanged(SAVE_CALLENDAR, calendarId, await callDao('setCalendarVisible', { calendarId, visible }))
}

export async function deleteCalendars(calendarId: RecordId) {
  return calendarChanged(DELETE_CALLENDAR, calendarId, await callDao('deleteCalendars', calendarId))
}

export async function createEvent(event: EventRecord) {
  const syncId = uploadNewRow(await callDao('insertEvent', inWholeSeconds(event)))
  return syncId ? outcome(true, { lastSyncIdMsg: `SyncId：${syncId}` }) : outcome(false)
}

export async function updateEvent(event: EventRecord) {
  const reply = await callDao('updateEvent', { eventItem: inWholeSeconds(event) })
  showStored(event.id)
  return outcome(upload(SAVE_CALLENDAR, reply).length > 0)
}

export async function updateChildEvent(event: EventRecord, originalInstanceTime: number, newEvent?: EventRecord) {
  const reply = await callDao('updateChildEvent', { eventItem: inWholeSeconds(event), originalInstanceTime, newEvent })
  return outcome(Boolean(uploadNewRow(reply)))
}

export async function deleteEvent(eventId: RecordId) {
  const reply = await callDao('deleteEvent', { eventId })
  showStored(eventId)
  upload(DELETE_CALLENDAR, reply)
  return outcome(isStored(reply))
}

/** To the sync service a cancelled occurrence is an added event. */
export async function deleteChildEvent(eventId: RecordId, originalInstanceTime: number) {
  const reply = await callDao('deleteChildEvent', { eventId, originalInstanceTime })
  showStored(eventId)
  return outcome(upload(ADD_CALLENDAR, reply).length > 0)
}
