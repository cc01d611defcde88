/** For tests: a fresh notes database, with the sync service's own connection to it. */
import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, vi } from 'vitest'
import { databaseFolder } from '@/data/main/sqlite-database'
import { openNotesDatabase, putRow } from '../../../../stand-ins/sync-service/note-tables'

const REFUSAL = 'disk is full'
const TABLES = ['Note', 'NoteBook', 'Tag', 'Resource', 'ToDo', 'Document', 'File']

type Row = Parameters<typeof putRow>[2]

/** Call it once, at the top of the test file. The tables are emptied before each test. */
export function testDatabase() {
  vi.stubEnv('TOLVANE_DATA', mkdtempSync(join(tmpdir(), 'notes-')))
  mkdirSync(databaseFolder(), { recursive: true })
  const file = openNotesDatabase(databaseFolder())
  beforeEach(() => file.exec(TABLES.map((table) => `DELETE FROM ${table};`).join('')))
  return {
    file,
    /** Rows are live unless they say otherwise. */
    put(table: string, ...rows: Row[]) {
      for (const row of rows) putRow(file, table, table === 'File' ? row : { deleted: 1, ...row })
    },
    row: (table: string, guid: string) => file.prepare(`SELECT * FROM ${table} WHERE guid = ?`).get(guid),
    /**
     * Makes the statement fail as a full disk would, until the returned function is called. What the program prints of
     * this failure is kept from the test's output.
     */
    refuse(statement: `${'INSERT' | 'UPDATE'} ON ${string}`, when = 'true') {
      file.exec(`CREATE TRIGGER refusal BEFORE ${statement} WHEN ${when} BEGIN SELECT RAISE(ABORT, '${REFUSAL}'); END`)
      const print = console.log
      const printing = vi.spyOn(console, 'log').mockImplementation((...values) => {
        if (!values.some((value) => value instanceof Error && value.message.includes(REFUSAL))) print(...values)
      })
      return () => {
        file.exec('DROP TRIGGER refusal')
        printing.mockRestore()
      }
    },
  }
}
