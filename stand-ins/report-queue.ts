/** Plays the other program of the suite that makes `Report.db` and queues analytics events in it. */
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { PT_SINGLE } from '../src/analytics/common/service-contract.ts'

const SCHEMA = `CREATE TABLE IF NOT EXISTS OperLog (
  _id INTEGER PRIMARY KEY AUTOINCREMENT, eventID TEXT, value TEXT, createTime INTEGER, pType INTEGER,
  status INTEGER DEFAULT 0, extData1 TEXT, extData2 TEXT, extData3 TEXT, extData4 TEXT
)`

const INSERT = `INSERT INTO OperLog (eventID, value, createTime, pType, extData3, extData4)
  VALUES ('W688|10001', ?, ?, ?, '4.2.0', 'ann')`

/** Creates what is missing. The caller closes the connection. */
export function openReportDatabase(folder: string): DatabaseSync {
  const database = new DatabaseSync(join(folder, 'Report.db'), { timeout: 5000 })
  database.exec(SCHEMA)
  return database
}

/** The events are told apart by their parameter `number`, counted from 1. */
export function queueReports(folder: string, count: number) {
  const database = openReportDatabase(folder)
  const insert = database.prepare(INSERT)
  const start = Date.now() - count
  database.exec('BEGIN IMMEDIATE')
  for (let number = 1; number <= count; number++) insert.run(JSON.stringify({ number }), start + number, PT_SINGLE)
  database.exec('COMMIT')
  database.close()
}
