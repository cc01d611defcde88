/** The table `Sync`: one row for each calendar and event, from which the sync service learns what to upload. */
import { getCanlendarContentHash, getContentHash } from '../common/content-hash'
import type { WriteReply } from '../common/database-operations'
import { localIdFormat, tableIdFormat } from '../common/ids'
import { getCalendarModuleData, getModuleData, type SeriesLink } from '../common/record-text'
import { DataClass, hasCloudId, Pending } from '../common/records'
import type { CalendarRecord, EventRecord, RecordId, RecordKind } from '../common/records'
import { SYNCDBNAME, type CalendarDatabase } from './calendar-database'
import { nowAsText } from './rows'

type Operation = 'insert' | 'update'
type SyncRow = ReturnType<typeof getSyncOperItem | typeof getSyncCalendarItem>

/** An update leaves the cloud's id and version as the sync service has set them. */
function bookkeeping(operation: Operation, tableId: string) {
  const status = operation === 'insert' ? Pending.ADD : Pending.UPDATE
  const cloudFields = operation === 'insert' ? { cloudVersion: 0, guid: 0, lastUpdate: 0 } : undefined
  return { tableId, localVersion: nowAsText(), tableList: '', status, localStatus: status, ...cloudFields }
}

export function getSyncOperItem(
  calendar: CalendarRecord,
  event: EventRecord,
  operation: Operation,
  eventId: RecordId,
  link?: SeriesLink,
) {
  return {
    ...bookkeeping(operation, tableIdFormat(eventId, 'event')),
    localId: localIdFormat('pc', 'event'),
    contentHash: getContentHash(event),
    moduleData: getModuleData(event, calendar, link),
    dataClass: DataClass.EVENT,
  }
}

export function getSyncCalendarItem(calendar: CalendarRecord, operation: Operation, calendarId: RecordId) {
  return {
    ...bookkeeping(operation, tableIdFormat(calendarId, 'calendar')),
    ...(operation === 'insert' ? { localId: localIdFormat('pc', 'calendar') } : undefined),
    contentHash: getCanlendarContentHash(calendar.displayName),
    moduleData: getCalendarModuleData(calendar),
    dataClass: DataClass.CALENDAR,
  }
}

export async function insertSyncRow(db: CalendarDatabase, row: SyncRow): Promise<WriteReply> {
  return db.formatData({ lastSyncId: await db.insertWithResult(SYNCDBNAME, row) }, 'SAVE_CODE')
}

export async function updateSyncRow(db: CalendarDatabase, row: SyncRow): Promise<WriteReply> {
  await db.update(SYNCDBNAME, row, 'tableId')
  return db.formatData({ lastSyncId: await db.syncIdOf(row.tableId) }, 'UPDATE_CODE')
}

/**
 * Records that a calendar or event is deleted, and gives the `Sync` row that the service must send. The row of a record
 * that the cloud has never seen is simply removed.
 */
export async function recordDeletion(
  db: CalendarDatabase,
  kind: RecordKind,
  row: { _id: number; isModified?: number },
) {
  const tableId = tableIdFormat(row._id, kind)
  if (row.isModified !== 0 && !hasCloudId(await db.getGuidByTableId(tableId))) {
    await db.delete(SYNCDBNAME, tableId, 'tableId')
    return undefined
  }
  const mark = { tableId, status: Pending.DELETE, localStatus: Pending.DELETE, localVersion: nowAsText() }
  await db.update(SYNCDBNAME, kind === 'event' ? { ...mark, tableList: '' } : mark, 'tableId')
  return db.syncIdOf(tableId)
}
