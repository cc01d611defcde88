/** The tables of `AlbumSync.db`, as far as the program relies on them. */
import { join } from 'node:path'
import { DatabaseSync, type SQLInputValue } from 'node:sqlite'

/**
 * This runs at every open, so each statement must tolerate a database that is already filled. The
 * last one adds the single `AlbumConfig` row only while that table is empty, which keeps a changed
 * `cleanCycle`. The closing semicolon is needed, because COMMIT is appended straight after it.
 */
const SCHEMA = `
  CREATE TABLE IF NOT EXISTS AlbumFront (
    _id INTEGER PRIMARY KEY AUTOINCREMENT, metaId TEXT, fileName TEXT, mediaType INTEGER, mediaFormat TEXT,
    groupId TEXT DEFAULT '0', groupType INTEGER DEFAULT 0, indexInGroup INTEGER DEFAULT 0,
    clientPathMode INTEGER, clientPathAlias TEXT, clientBucketId INTEGER, folderId TEXT DEFAULT '',
    clientSource INTEGER DEFAULT 0, user_status INTEGER DEFAULT 2, status INTEGER, md5 TEXT,
    clientCreateTime INTEGER, createTime INTEGER, modifiedTime INTEGER,
    duration INTEGER, width INTEGER, height INTEGER, dimension TEXT, orientation INTEGER, totalSize INTEGER,
    version INTEGER, extAttrMap TEXT, longitude REAL, latitude REAL, geoHash TEXT, address TEXT,
    original_data TEXT, thumb_data TEXT, save_dir TEXT, original_media TEXT,
    label_type INTEGER, label_name TEXT, user_action INTEGER, user_sync INTEGER,
    extData1 TEXT, extData2 TEXT, extData3 TEXT, extData4 TEXT, extData5 TEXT
  );
  CREATE TABLE IF NOT EXISTS AlbumFolder (
    _id INTEGER PRIMARY KEY AUTOINCREMENT, folderId TEXT, folderName TEXT, clientPath TEXT, status INTEGER DEFAULT 0,
    createTime INTEGER, clientPathMode INTEGER DEFAULT 3, clientBucketId TEXT, clientBucketDisplayName TEXT,
    userStatus INTEGER DEFAULT 0
  );
  CREATE TABLE IF NOT EXISTS AlbumLocal (front_id INTEGER PRIMARY KEY, pre_download_result TEXT);
  CREATE TABLE IF NOT EXISTS AlbumConfig (cleanCycle INTEGER, extData1 TEXT);
  INSERT INTO AlbumConfig (cleanCycle) SELECT 30 WHERE NOT EXISTS (SELECT 1 FROM AlbumConfig);
`

/** Creates what is missing. The caller closes the connection. */
export function openAlbumDatabase(folder: string): DatabaseSync {
  const database = new DatabaseSync(join(folder, 'AlbumSync.db'), { timeout: 5000 })
  // IMMEDIATE takes the write lock before anything is looked at, so two programs that open the
  // file together can't both find `AlbumConfig` empty and add a row each. The later one waits up
  // to the timeout of 5 seconds.
  database.exec(`BEGIN IMMEDIATE; ${SCHEMA} COMMIT`)
  return database
}

/** Returns the new row's id. */
export function insertRow(database: DatabaseSync, table: string, row: Record<string, SQLInputValue>): number {
  // Table and column names can't be bound as parameters, so they go into the SQL as they stand;
  // only the values are bound. An array in a template joins with commas: `{ a: 1, b: 2 }` gives
  // `(a,b) VALUES (?,?)`. An empty row gives invalid SQL and throws.
  const columns = Object.keys(row)
  const statement = database.prepare(`INSERT INTO ${table} (${columns}) VALUES (${columns.map(() => '?')})`)
  // A plain number is bound as a real, which a TEXT column keeps as "5.0".
  const values = Object.values(row).map((value) => (Number.isSafeInteger(value) ? BigInt(value as number) : value))
  return Number(statement.run(...values).lastInsertRowid)
}
