/**
 * The tables of the notes database. The sync service makes them; on a computer without that service the program does.
 * Each statement leaves a table that exists alone, and then needs no lock. Columns without a type keep what their writer
 * gives them.
 */

const SYNCED = `guid TEXT NOT NULL UNIQUE, createTime INTEGER, updateTime INTEGER, deleted INTEGER, dirty INTEGER,
  updateSequenceNum INTEGER, localDataStatus INTEGER`

export const CREATE_NOTE_TABLES = [
  // The content stands last: SQLite then reads the other columns without following a long row's overflow pages.
  `CREATE TABLE IF NOT EXISTS Note (${SYNCED}, noteBookGuid TEXT, title TEXT, contentDigest TEXT, thumbnail TEXT,
    attrUpdateTime INTEGER, contentUpdateTime INTEGER, encryptType INTEGER, type INTEGER, syncProtocolVersion INTEGER,
    stickTop INTEGER DEFAULT 0, stickTopTime INTEGER DEFAULT 0, alarmTime INTEGER, oldAlarmTime INTEGER,
    importantLevel, bgColor, pictureMode, paperTexture, pageMargins, extWeb, symbolCnf, ex1 TEXT, ex3,
    contentNote TEXT, originContent TEXT)`,
  `CREATE TABLE IF NOT EXISTS NoteBook (${SYNCED}, name TEXT, nameNew TEXT, parentGuid TEXT, sort REAL, iconColor TEXT,
    defaultNoteBook INTEGER)`,
  `CREATE TABLE IF NOT EXISTS Tag (${SYNCED}, noteGuid TEXT, name TEXT, bgColor TEXT, type INTEGER)`,
  `CREATE TABLE IF NOT EXISTS Resource (${SYNCED}, noteGuid TEXT, name TEXT, mime TEXT, resourceKey TEXT, domainAddr TEXT,
    resourceSize INTEGER, resType INTEGER, fileID TEXT, sort INTEGER, category INTEGER DEFAULT 0)`,
  `CREATE TABLE IF NOT EXISTS ToDo (${SYNCED}, contentToDo TEXT, type INTEGER, sort REAL, symbolInfo, bgColor,
    noticeType INTEGER, reminderTime INTEGER, ex1 TEXT)`,
  `CREATE TABLE IF NOT EXISTS Document (${SYNCED}, name TEXT, mime TEXT, documentSize INTEGER, fileID TEXT)`,
  `CREATE TABLE IF NOT EXISTS File (guid TEXT NOT NULL UNIQUE, path TEXT, status INTEGER, fileSize INTEGER, checkSum TEXT,
    checkSumVersion INTEGER, fileCreateTime INTEGER, metaType INTEGER, hasThumb INTEGER, mimeType TEXT, width, height,
    duration, rotate, source TEXT, category TEXT, relateFlag INTEGER, requestFrom TEXT, thumbPath TEXT,
    thumbCheckSum TEXT, thumbCheckSumVersion INTEGER, thumbStyle)`,
  // The notes settings are the one row of this table, which is only ever updated.
  `CREATE TABLE IF NOT EXISTS User AS
    SELECT 'visitor' AS userId, 0 AS defaultVireZuzaed, 0 AS defaultTodoPopover, 0 AS dirty`,
  'CREATE INDEX IF NOT EXISTS TagOfNote ON Tag (noteGuid)',
  'CREATE INDEX IF NOT EXISTS ResourceOfNote ON Resource (noteGuid)',
]
