/** The notes database as the sync service makes it. */
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { CREATE_NOTE_TABLES } from '../../src/notes/main/dao/tables.ts'

const BUSY_TIMEOUT_MS = 10_000

/** Opens the notes database in the folder, and makes the tables that are missing. */
export function openNotesDatabase(folder: string): DatabaseSync {
  const database = new DatabaseSync(join(folder, 'VireZuza.db'), { timeout: BUSY_TIMEOUT_MS })
  database.exec(`BEGIN IMMEDIATE; ${CREATE_NOTE_TABLES.join(';')}; COMMIT`)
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
