/**
 * How fast the local databases are, and whether the main process goes on meanwhile. The files lie in the system's
 * temporary folder; `npm run bench` shows the rows.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { DatabaseSync } from 'node:sqlite'
import { keepCollectionsShort } from '../../src/base/main/garbage-collection.ts'
import { Database } from '../../src/data/main/database.ts'
import { inTurns, medianOf, timed } from '../bench-rounds.ts'

export interface BenchRow {
  name: string
  /** In milliseconds, as the target is. */
  value: number
  target: number
}

const STORED_ROWS = 100_000
const PAGE_ROWS = 100
const INSERTED_ROWS = 10_000
const REPEATS = 50

const INSERT = 'INSERT INTO Note (guid, title, content, createTime, deleted) VALUES (?, ?, ?, ?, ?)'
const PAGE = 'SELECT * FROM Note LIMIT ?, ?'

const notes = (count: number) =>
  Array.from({ length: count }, (_, at) => [`guid-${at}`, `Note ${at}`, 'Some words of a note. '.repeat(10), at, 1])

export async function benchDatabase(): Promise<BenchRow[]> {
  // This process plays the main process.
  keepCollectionsShort()
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const file = join(folder, 'bench.db')
  const database = new Database(file)
  await database.run('CREATE TABLE Note (id INTEGER PRIMARY KEY, guid, title, content, createTime, deleted)')
  const [note = []] = notes(1)
  const many = notes(INSERTED_ROWS)
  // In batches: collecting one array of all rows takes 30 ms, which would be measured as a standstill.
  for (let stored = 0; stored < STORED_ROWS; stored += many.length) await database.runEach(INSERT, many)

  const page = [STORED_ROWS / 2, PAGE_ROWS]
  const bare = new DatabaseSync(file)
  const [insertion, selection] = [bare.prepare(INSERT), bare.prepare(PAGE)]
  const write = await beside(
    () => database.run(INSERT, note),
    () => insertion.run(...note),
  )
  const read = await beside(
    () => database.all(PAGE, page),
    () => selection.all(...page),
  )
  bare.close()

  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  const insert = await median(() => database.runEach(INSERT, many), 5)
  delay.disable()
  rmSync(folder, { recursive: true, force: true })

  return [
    { name: 'Database: one write', value: write.ours, target: write.bare * 2 },
    { name: `Database: a page of ${PAGE_ROWS} rows out of ${STORED_ROWS}`, value: read.ours, target: read.bare * 1.5 },
    { name: `Database: ${INSERTED_ROWS} rows inserted at once`, value: insert, target: 200 },
    { name: 'Database: longest standstill of the main process meanwhile', value: delay.max / 1e6, target: 10 },
  ]
}

/** The same work through the database thread and as the bare statement, in turns. */
async function beside(ours: () => Promise<unknown>, bare: () => unknown) {
  const times = await inTurns(REPEATS, { ours: () => timed(ours), bare: () => timed(async () => bare()) })
  return { ours: medianOf(times.ours), bare: medianOf(times.bare) }
}

export async function median(work: () => Promise<unknown>, repeats = REPEATS): Promise<number> {
  const { times } = await inTurns(repeats, { times: () => timed(work) })
  return medianOf(times)
}
