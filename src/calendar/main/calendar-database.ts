/**
 * The calendar's SQLite file and the look-ups that its operations share. The sync service owns the file and the tables
 * `Calendar`, `Events`, `Sync` and `Colors`; the program only adds tables of its own.
 */
import { access } from 'node:fs/promises'
import { join } from 'node:path'
import { CALENDAR_DB } from '@/data/main/database-names'
import { databaseFolder, SqliteDatabase } from '@/data/main/sqlite-database'
import type { EventRow, WriteReply } from '../common/database-operations'
import { isLocalId, tableIdTransfer } from '../common/ids'
import type { CalendarRecord, RecordId } from '../common/records'
import { prepareSeriesLinks } from './series-links'

export const CALENDARDBNAME = 'Calendar'
export const EVENTSDBNAME = 'Events'
export const SYNCDBNAME = 'Sync'

export const LOG_TAG = '[Calendar][calendarDao]'

export type CalendarRow = CalendarRecord & { _id: number; isModified: number }

let opening: Promise<CalendarDatabase> | undefined

/** Rejects while the sync service hasn't made the file, and looks again with the next call. */
export function openCalendarDatabase(): Promise<CalendarDatabase> {
  opening ??= open().catch((error) => {
    opening = undefined
    throw error
  })
  return opening
}

async function open(): Promise<CalendarDatabase> {
  await access(join(databaseFolder(), CALENDAR_DB)).catch((cause) => {
    throw new Error(`The sync service hasn't created ${CALENDAR_DB} yet`, { cause })
  })
  const db = new CalendarDatabase(CALENDAR_DB)
  await prepareSeriesLinks(db)
  return db
}

export class CalendarDatabase extends SqliteDatabase {
  /** Of the records that pages have added, by the ids that the pages have made up for them. */
  readonly rowIds = new Map<unknown, number>()

  noteRowId(madeUpId: RecordId | undefined, rowId: number) {
    if (isLocalId(madeUpId)) this.rowIds.set(madeUpId, rowId)
  }

  calendarById(id: RecordId | undefined): Promise<CalendarRow | undefined> {
    return this.find(CALENDARDBNAME, id, '_id')
  }

  eventById(id: RecordId | undefined): Promise<EventRow | undefined> {
    return this.find(EVENTSDBNAME, id, '_id')
  }

  eventsOfCalendar(calendarId: RecordId | undefined): Promise<EventRow[]> {
    return this.allWithParams('SELECT * FROM Events WHERE calendar_id = ?', [calendarId])
  }

  /** With its reminders parsed; rejects when they are no JSON. */
  async getEventsById(id: RecordId): Promise<EventRow | undefined> {
    const row = await this.eventById(id)
    return row && { ...row, reminderList: JSON.parse(String(row.reminderList)) }
  }

  /** The cloud id: "0" until it is assigned, empty without a `Sync` row. It has 64 bits, too many for a number. */
  async getGuidByTableId(tableId: string): Promise<string> {
    const sql = 'SELECT CAST(guid AS TEXT) AS guid FROM Sync WHERE tableId = ?'
    return (await this.get<{ guid: string | null }>(sql, [tableId]))?.guid ?? ''
  }

  async getEventIdByGuid(guid: RecordId): Promise<number | undefined> {
    const sql = 'SELECT tableId FROM Sync WHERE CAST(guid AS TEXT) = ?'
    return tableIdTransfer((await this.get<{ tableId: string }>(sql, [String(guid)]))?.tableId)
  }

  getSyncFields(): Promise<{ guid: string; tableId: string }[]> {
    return this.all('SELECT CAST(guid AS TEXT) AS guid, tableId FROM Sync')
  }

  async syncIdOf(tableId: string): Promise<number | undefined> {
    return (await this.get<{ _id: number }>('SELECT _id FROM Sync WHERE tableId = ?', [tableId]))?._id
  }

  /** Creates the table of occurrences if it is missing. */
  async isInstancesDbExists() {
    await this.run(`CREATE TABLE IF NOT EXISTS Instances (
      _id INTEGER PRIMARY KEY AUTOINCREMENT, event_id INTEGER, "begin" INTEGER, "end" INTEGER,
      startDay INTEGER, endDay INTEGER, startMinute INTEGER, endMinute INTEGER)`)
  }

  async reportingTimeDbExists() {
    await this.run(`CREATE TABLE IF NOT EXISTS ReportingTime (
      id INTEGER PRIMARY KEY AUTOINCREMENT, reportTime INTEGER, openId TEXT, reportContent TEXT)`)
  }

  refuse(reason: string): WriteReply<never> {
    return this.formatData(reason, 'SQL_ERROR_CODE')
  }
}
