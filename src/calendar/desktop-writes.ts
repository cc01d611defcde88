/** Desktop: writes to the calendar database, and names the changed `Sync` rows to the sync service. */
import { CallendarMsg } from '@/base/common/sync-messages'
import { DB_RESULT_CODE } from '@/data/common/write-result'
import { announceChange } from './calendar-store'
import type { WriteReply } from './common/database-operations'
import { timestampFormat } from './common/dates'
import type { CalendarRecord, EventRecord, OperationResult, RecordId } from './common/records'
import { callDao, tellSyncService } from './database'
import { pullDataToLocal } from './cache/reload'

type Reply = WriteReply<number | number[]> | undefined

const { ADD_CALLENDAR, SAVE_CALLENDAR, DELETE_CALLENDAR } = CallendarMsg

const outcome = (success: boolean, data: unknown = {}): OperationResult => ({ data, success, message: '' })
const isStored = (reply: Reply) => reply !== undefined && reply.code !== DB_RESULT_CODE.SQL_ERROR_CODE

/**
 * Tells the sync service of the reply's `Sync` rows, and returns them: none when nothing is to be uploaded. The cache is
 * read anew: it doesn't know a new row's id, and a reading that began before the change may have undone it there.
 */
function finish(cmd: CallendarMsg, reply: Reply): number[] {
  const data = reply?.data
  const syncIds = typeof data === 'object' && 'lastSyncId' in data ? [data.lastSyncId ?? []].flat() : []
  if (syncIds.length) tellSyncService(cmd, syncIds)
  void pullDataToLocal()
  return syncIds
}

function calendarChanged(cmd: CallendarMsg, reply: Reply): OperationResult {
  finish(cmd, reply)
  announceChange()
  return isStored(reply) ? { success: true, data: reply } : outcome(false)
}

/** In the caller's own record. */
const inWholeSeconds = (event: EventRecord) =>
  Object.assign(event, { dtStart: timestampFormat(event.dtStart), dtEnd: timestampFormat(event.dtEnd) })

export async function insertCalendars(calendar: CalendarRecord): Promise<OperationResult> {
  const reply = await callDao('insertCalendars', calendar)
  return finish(ADD_CALLENDAR, reply).length ? { success: true, data: reply } : outcome(false)
}

export async function updateCalendars(calendar: CalendarRecord) {
  return calendarChanged(SAVE_CALLENDAR, await callDao('updateCalendars', calendar))
}

export async function setCalendarVisible(calendarId: RecordId, visible: number) {
  return calendarChanged(SAVE_CALLENDAR, await callDao('setCalendarVisible', { calendarId, visible }))
}

export async function deleteCalendars(calendarId: RecordId) {
  return calendarChanged(DELETE_CALLENDAR, await callDao('deleteCalendars', calendarId))
}

export async function createEvent(event: EventRecord) {
  const [syncId] = finish(ADD_CALLENDAR, await callDao('insertEvent', inWholeSeconds(event)))
  return syncId ? outcome(true, { lastSyncIdMsg: `SyncId：${syncId}` }) : outcome(false)
}

export async function updateEvent(event: EventRecord) {
  const reply = await callDao('updateEvent', { eventItem: inWholeSeconds(event) })
  return outcome(finish(SAVE_CALLENDAR, reply).length > 0)
}

export async function updateChildEvent(event: EventRecord, originalInstanceTime: number, newEvent?: EventRecord) {
  const reply = await callDao('updateChildEvent', { eventItem: inWholeSeconds(event), originalInstanceTime, newEvent })
  return outcome(finish(ADD_CALLENDAR, reply).length > 0)
}

export async function deleteEvent(eventId: RecordId) {
  const reply = await callDao('deleteEvent', { eventId })
  finish(DELETE_CALLENDAR, reply)
  return outcome(isStored(reply))
}

/** To the sync service a cancelled occurrence is an added event. */
export async function deleteChildEvent(eventId: RecordId, originalInstanceTime: number) {
  const reply = await callDao('deleteChildEvent', { eventId, originalInstanceTime })
  return outcome(finish(ADD_CALLENDAR, reply).length > 0)
}
