/*
 * Runs `BuriedPointDao` against real SQLite files. Each test gets a new data folder and a database
 * whose table is made here, since the class expects to find it. The tests cover paging and
 * deleting, the counting of duplicates, and what is stored and thrown when a statement fails.
 */
import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { beforeEach, expect, test, vi } from 'vitest'
import { databaseFolder } from '@/data/main/sqlite-database'
import type { ReportRow } from '../common/queue-bridge'
import { BuriedPointDao } from './report-queue'

const COLUMNS =
  '_id INTEGER PRIMARY KEY, eventID TEXT NOT NULL, value TEXT, createTime INTEGER, pType INTEGER, status INTEGER'

let queue: BuriedPointDao
let file: string

beforeEach(() => {
  // Set before `databaseFolder()` is asked for the path, so that the file lands in the temporary
  // folder.
  vi.stubEnv('TOLVANE_DATA', mkdtempSync(join(tmpdir(), 'tolvane-test-')))
  mkdirSync(databaseFolder(), { recursive: true })
  const name = `Report-${Date.now()}-${Math.random()}.db`
  file = join(databaseFolder(), name)
  new DatabaseSync(file).exec(`CREATE TABLE OperLog (${COLUMNS})`)
  queue = new BuriedPointDao(name)
})

const report = (eventID: string, createTime: number) => ({ eventID, value: '{}', createTime, pType: 1, status: 1 })
/**
 * Creation times run from 0 to `count - 1`, so no two of these rows count as duplicates.
 */
const reports = (count: number, eventID = 'W1|1') => Array.from({ length: count }, (_, at) => report(eventID, at))

test('the queue is taken out in pages of a hundred', async () => {
  await queue.batchInsertReportStaus(reports(250))
  const sizes = []
  for (;;) {
    const page = await queue.getReportList()
    sizes.push(page!.length)
    if (!page!.length) break
    await queue.batchDeleteReportStaus(page!)
    // Deleting rows that are already gone is no error.
    await queue.batchDeleteReportStaus(page!)
  }
  // 250 rows leave as 100, 100 and 50; the empty page then ends the loop.
  expect(sizes).toEqual([100, 100, 50, 0])
})

test('events that are stored more than once, the most frequent first', async () => {
  // The two `once` rows differ in creation time and form no group. `A` at 5 adds up to three over
  // two calls, and `A` at 6 stays single.
  await queue.batchInsertReportStaus([...reports(2, 'once'), report('B', 5), report('B', 5), report('A', 5)])
  await queue.batchInsertReportStaus([report('A', 5), report('A', 5), report('A', 6)])
  await queue.batchInsertReportStaus([])
  expect(await queue.getRepeatReportList()).toEqual([
    { count: 3, eventID: 'A', createTime: 5 },
    { count: 2, eventID: 'B', createTime: 5 },
  ])
})

test('a failed write stores nothing, and says what failed', async () => {
  // The second row breaks NOT NULL, and the valid first one must not remain either.
  const rows: ReportRow[] = [report('A', 1), { ...report('A', 2), eventID: null }]
  await expect(queue.batchInsertReportStaus(rows)).rejects.toMatch(/^report db insert catch error:/)
  // `_id` is not among the columns that a request may write, so this is refused before any insert.
  await expect(queue.batchInsertReportStaus([{ _id: 7, eventID: 'A' }])).rejects.toMatch(
    /^report db insert catch error:/,
  )
  expect(await queue.getReportList()).toEqual([])
  new DatabaseSync(file).exec('DROP TABLE OperLog')
  expect(await queue.getReportList()).toBeUndefined()
  // Even an empty list runs a DELETE, which fails without the table. The message lacks the word
  // "catch" because the error arose within the statement.
  await expect(queue.batchDeleteReportStaus([])).rejects.toMatch(/^report db delete error:/)
  await expect(queue.getRepeatReportList()).rejects.toMatch(/^report db query error:/)
})
