/** The notes database as the sync service makes it. Columns without a type keep what their writer gives them. */
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'

const BUSY_TIMEOUT_MS = 10_000

const SYNCED = `guid TEXT NOT NULL UNIQUE, createTime INTEGER, updateTime INTEGER, deleted INTEGER, dirty INTEGER,
  updateSequenceNum INTEGER, localDataStatus INTEGER`

// The content stands last: SQLite then reads the other columns without following a long row's overflow pages.
const SCHEMA = `
  CREATE TABLE IF NOT EXISTS Note (${SYNCED}, noteBookGuid TEXT, title TEXT, contentDigest TEXT, thumbnail TEXT,
    attrUpdateTime INTEGER, contentUpdateTime INTEGER, encryptType INTEGER, type INTEGER, syncProtocolVersion INTEGER,
    stickTop INTEGER DEFAULT 0, stickTopTime INTEGER DEFAULT 0, alarmTime INTEGER, oldAlarmTime INTEGER,
    importantLevel, bgColor, pictureMode, paperTexture, pageMargins, extWeb, symbolCnf, ex1 TEXT, ex3,
    contentNote TEXT, originContent TEXT);
  CREATE TABLE IF NOT EXISTS NoteBook (${SYNCED}, name TEXT, nameNew TEXT, parentGuid TEXT, sort REAL, iconColor TEXT,
    defaultNoteBook INTEGER);
  CREATE TABLE IF NOT EXISTS Tag (${SYNCED}, noteGuid TEXT, name TEXT, bgColor TEXT, type INTEGER);
  CREATE TABLE IF NOT EXISTS Resource (${SYNCED}, noteGuid TEXT, name TEXT, mime TEXT, resourceKey TEXT, domainAddr TEXT,
    resourceSize INTEGER, resType INTEGER, fileID TEXT, sort INTEGER, category INTEGER DEFAULT 0);
  CREATE TABLE IF NOT EXISTS ToDo (${SYNCED}, contentToDo TEXT, type INTEGER, sort REAL, symbolInfo, bgColor,
    noticeType INTEGER, reminderTime INTEGER, ex1 TEXT);
  CREATE TABLE IF NOT EXISTS Document (${SYNCED}, name TEXT, mime TEXT, documentSize INTEGER, fileID TEXT);
  CREATE TABLE IF NOT EXISTS File (guid TEXT NOT NULL UNIQUE, path TEXT, status INTEGER, fileSize INTEGER, checkSum TEXT,
    checkSumVersion INTEGER, fileCreateTime INTEGER, metaType INTEGER, hasThumb INTEGER, mimeType TEXT, width, height,
    duration, rotate, source TEXT, category TEXT, relateFlag INTEGER, requestFrom TEXT, thumbPath TEXT,
    thumbCheckSum TEXT, thumbCheckSumVersion INTEGER, thumbStyle);
  CREATE TABLE IF NOT EXISTS User (userId TEXT UNIQUE, defaultVireZuzaed INTEGER, defaultTodoPopover INTEGER,
    dirty INTEGER);
  CREATE INDEX IF NOT EXISTS TagOfNote ON Tag (noteGuid);
  CREATE INDEX IF NOT EXISTS ResourceOfNote ON Resource (noteGuid);
  INSERT OR IGNORE INTO User VALUES ('visitor', 0, 0, 0);`

/** Opens the notes database in the folder, and makes the tables that are missing. */
export function openNotesDatabase(folder: string): DatabaseSync {
  const database = new DatabaseSync(join(folder, 'VireZuza.db'), { timeout: BUSY_TIMEOUT_MS })
  database.exec(`BEGIN IMMEDIATE; ${SCHEMA} COMMIT`)
  return database
}

/** Writes a row, or the given columns of the row with its `guid`. */
export function putRow(database: DatabaseSync, table: string, row: { guid: string; [column: string]: unknown }) {
  const columns = Object.keys(row).map((column) => `"${column}"`)
  const values = Object.values(row).map((value) => (Number.isSafeInteger(value) ? BigInt(value as number) : value))
  database
    .prepare(
      `INSERT INTO ${table} (${columns}) VALUES (${columns.map(() => '?')})
       ON CONFLICT (guid) DO UPDATE SET ${columns.map((column) => `${column} = excluded.${column}`)}`,
    )
    .run(...(values as (string | number | bigint | null)[]))
}
