/** The calendar database as the sync service makes it: its tables, the default calendars and the notes' calendar. */
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { baseCalendars } from '../../src/calendar/common/base-calendars.ts'
import { Account } from '../../src/calendar/common/built-in-calendars.ts'
import { PALETTE } from '../../src/calendar/common/colors.ts'

const BUSY_TIMEOUT_MS = 10_000
/** Cloud ids lie beyond 2^53, as the real ones do. */
export const FIRST_GUID = 7_100_000_000_000_000_001n
const NOTES_COLOR = { color: -1137948, colorIndex: '8' }

/**
 * These statements have no IF NOT EXISTS and would throw on a database that has the tables, so
 * they run only through `create`, once per file.
 */
const SCHEMA = `
  CREATE TABLE Calendar (_id INTEGER PRIMARY KEY AUTOINCREMENT, accountName TEXT, accountType TEXT, displayName TEXT,
    ownerAccount TEXT, visible INTEGER, colorIndex TEXT, color INTEGER, isModified INTEGER, sync_events INTEGER,
    deleted TEXT, calendar_access_level INTEGER, maxReminders INTEGER, cal_sync10 TEXT);
  CREATE TABLE Events (_id INTEGER PRIMARY KEY AUTOINCREMENT, calendar_id INTEGER, title TEXT, description TEXT,
    dtStart INTEGER, dtEnd INTEGER, duration TEXT, originalDtStart INTEGER, originalDtEnd INTEGER, rule TEXT,
    allDay INTEGER, timezone TEXT, eventTimezone TEXT, hasAlarm INTEGER, reminderList TEXT, reminderAlertType INTEGER,
    location TEXT, locationDetail TEXT, lunarEvent INTEGER, isShowLunar INTEGER, birthLeapMonth INTEGER,
    birthFebAddDays INTEGER, BirthdayState INTEGER, BirthdayAlertState INTEGER, eventStatus INTEGER, originalSyncId TEXT,
    originalInstanceTime INTEGER, dirty INTEGER, isModified INTEGER, deleted INTEGER, accessLevel INTEGER,
    hasExtendedProperties INTEGER, extendedProperties TEXT, createTime TEXT, modifyTime TEXT, synced INTEGER,
    noteGuid TEXT, noteType TEXT);
  CREATE TABLE Sync (_id INTEGER PRIMARY KEY AUTOINCREMENT, tableId TEXT UNIQUE, localId TEXT, guid INTEGER,
    localVersion TEXT, cloudVersion INTEGER, contentHash TEXT, moduleData TEXT, dataClass INTEGER, tableList TEXT,
    lastUpdate INTEGER, status INTEGER, localStatus INTEGER);
  CREATE TABLE Colors (_id INTEGER PRIMARY KEY AUTOINCREMENT, account_name TEXT, color INTEGER, colorIndex INTEGER);`

/**
 * Run at every open, unlike the main schema, so a file that already has its calendars still gains
 * these tables. `accountURL` and `localId` are unique: a plain second insert of the same value
 * fails.
 */
const OUTSIDE_SCHEMA = `
  CREATE TABLE IF NOT EXISTS caldavAccount (_id INTEGER PRIMARY KEY AUTOINCREMENT, account TEXT, source TEXT,
    authorization TEXT, refresh_token TEXT, syncURL TEXT, frequency INTEGER, status INTEGER, lastSyncTime INTEGER,
    syncToken TEXT);
  CREATE TABLE IF NOT EXISTS caldavCalendar (_id INTEGER PRIMARY KEY AUTOINCREMENT, account_id INTEGER,
    accountDisplayName TEXT, accountURL TEXT UNIQUE, source TEXT, ctag TEXT, color TEXT, syncToken TEXT, canEdit INTEGER,
    visible INTEGER, synced INTEGER);
  CREATE TABLE IF NOT EXISTS caldavEvent (_id INTEGER PRIMARY KEY AUTOINCREMENT, content TEXT, accountURL TEXT,
    eventURL TEXT, etag TEXT, localId TEXT UNIQUE, synced INTEGER, active INTEGER, reminder_lastupdate INTEGER);`

export function openCalendarDatabase(folder: string): DatabaseSync {
  const db = new DatabaseSync(join(folder, 'CalendarSync.db'), { timeout: BUSY_TIMEOUT_MS })
  // The write lock is taken before the check for the tables. Otherwise two openers could both find
  // them missing, and the second would fail on creating them again.
  db.exec('BEGIN IMMEDIATE')
  // One table stands for the whole main schema, since tables and default rows are committed
  // together or not at all.
  if (!db.prepare(`SELECT 1 FROM sqlite_master WHERE name = 'Calendar'`).get()) create(db)
  db.exec(OUTSIDE_SCHEMA)
  db.exec('COMMIT')
  return db
}

/** Opens the file for one transaction. */
export function changeCalendarDatabase<T>(folder: string, work: (db: DatabaseSync) => T): T {
  // Opening commits a transaction of its own first, so newly made tables and default calendars
  // stay even when `work` throws.
  const db = openCalendarDatabase(folder)
  try {
    db.exec('BEGIN IMMEDIATE')
    // `work` has to be synchronous. If it returned a promise, the commit and the close would come
    // before whatever it does after its first await.
    const result = work(db)
    db.exec('COMMIT')
    return result
  } finally {
    // When `work` throws, COMMIT is skipped, and closing the connection rolls the open transaction
    // back. The error still reaches the caller.
    db.close()
  }
}

/**
 * Expects the caller's open transaction and a file without these tables.
 */
function create(db: DatabaseSync) {
  db.exec(SCHEMA)
  const addCalendar = db.prepare(`INSERT INTO Calendar
    (accountName, accountType, displayName, ownerAccount, color, colorIndex, visible, isModified)
    VALUES (?, 'LOCAL', ?, ?, ?, ?, 1, 0)`)
  for (const { moduleData, localId, contentHash, dataClass } of baseCalendars) {
    // `ownerAccout` is the key as it is read from the JSON. The parsed value is untyped, so
    // respelling it here alone would give undefined without a compile error.
    const { accountName, displayName, ownerAccout, color, colorIndex } = JSON.parse(moduleData)
    const id = addCalendar.run(accountName, displayName, ownerAccout, color, colorIndex).lastInsertRowid
    // Ties the cloud record to its calendar through the row id: the first calendar has id 1, so
    // its `tableId` is "1_calendar" and its guid 7100000000000000002. The sum is done in BigInt
    // because a plain number would round at this size.
    db.prepare(
      `INSERT INTO Sync (tableId, localId, guid, contentHash, moduleData, dataClass, status, localStatus)
        VALUES (?, ?, ?, ?, ?, ?, 0, 0)`,
    ).run(`${id}_calendar`, localId, FIRST_GUID + BigInt(id), contentHash, moduleData, dataClass)
  }
  // The notes' calendar comes after the base calendars and takes the next id. It gets no row in
  // `Sync`.
  addCalendar.run(Account.NOTES, 'Notes', Account.NOTES, NOTES_COLOR.color, NOTES_COLOR.colorIndex)
  for (const { color, colorIndex } of PALETTE) {
    db.prepare('INSERT INTO Colors (account_name, color, colorIndex) VALUES (?, ?, ?)').run(
      Account.LOCAL,
      color,
      colorIndex,
    )
  }
}
