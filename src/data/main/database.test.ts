/*
 * Drives `Database` through its real worker thread against SQLite files in a fresh temporary
 * folder. A second, direct connection to the same file plays another program and holds its lock.
 * Many tests start calls without awaiting them, so the order of the calls is the order of the
 * queue, and the rows read back show what landed and in which order. `insert` and `values` use
 * whatever `database` holds when they are called, so a test that assigns another one redirects
 * both.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout as wait } from 'node:timers/promises'
import { beforeEach, expect, test } from 'vitest'
import { Database } from './database'

let folder: string
let file: string
let database: Database

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'database-'))
  file = join(folder, 'own.db')
  database = new Database(file)
  await database.run('CREATE TABLE t (a, text TEXT)')
})

const insert = (value: unknown) => database.run('INSERT INTO t (a) VALUES (?)', [value as string])
const values = async () => (await database.all<{ a: unknown }>('SELECT a FROM t')).map((row) => row.a)

/** Another program with the file open. */
const otherProgram = () => new DatabaseSync(file)

// Column `a` has no type and keeps what is bound; `text` turns numbers into text but leaves blobs
// alone. 5 is bound as an integer, hence '5' and not '5.0'. 2^62 comes back as a plain number,
// exact because it is a power of two.
test.each([
  ['5', '5', '5'],
  [5, 5, '5'],
  [1.5, 1.5, '1.5'],
  [1_700_000_000_000, 1_700_000_000_000, '1700000000000'],
  [true, 1, '1'],
  [undefined, null, null],
  [new Date(7), 7, '7'],
  [{ list: [1] }, '{"list":[1]}', '{"list":[1]}'],
  [2n ** 62n, 2 ** 62, '4611686018427387904'],
  [new Uint8Array([1, 2]), new Uint8Array([1, 2]), new Uint8Array([1, 2])],
])('%o is stored as %o, in a text column as %o', async (value, stored, text) => {
  await database.run('INSERT INTO t VALUES (?, ?)', [value, value])
  expect(await database.get('SELECT * FROM t')).toEqual({ a: stored, text })
})

test('while another program holds the lock, other files answer and the waiting writes land in order', async () => {
  const other = otherProgram()
  // Takes the write lock at once; a plain BEGIN would take none before its first write.
  other.exec('BEGIN IMMEDIATE')
  const writes = [insert(1), insert(2), database.transaction(() => insert(3)), insert(4)]
  // Queued behind the four writes, so it sees them all.
  const read = values()

  const elsewhere = new Database(join(folder, 'elsewhere.db'))
  expect(await elsewhere.get('SELECT 1 AS one')).toEqual({ one: 1 })
  await wait(50)
  other.exec("INSERT INTO t (a) VALUES ('theirs')")
  other.exec('COMMIT')
  await Promise.all(writes)
  expect(await read).toEqual(['theirs', 1, 2, 3, 4])
})

test('a lock that outlasts the time-out fails the statement, and the next one gets through', async () => {
  const other = otherProgram()
  other.exec('BEGIN IMMEDIATE')
  database.busyTimeout = 30
  await expect(insert(1)).rejects.toMatchObject({ code: 'SQLITE_BUSY' })
  // BEGIN IMMEDIATE itself fails here, so the work never runs and 2 is never queued.
  await expect(database.transaction(() => insert(2))).rejects.toMatchObject({ code: 'SQLITE_BUSY' })
  other.exec('COMMIT')
  await insert(3)
  expect(await values()).toEqual([3])
})

test('with a lock that never ends, nobody waits longer than the time-out', async () => {
  otherProgram().exec('BEGIN IMMEDIATE')
  database.busyTimeout = 500
  const began = Date.now()
  // The deadlines are set at the call, so all ten run out after about 500 ms. Counted from each
  // one's turn, they would add up to 5000 ms, above the limit below.
  const outcomes = await Promise.allSettled(Array.from({ length: 10 }, insert))
  expect(outcomes.every(({ status }) => status === 'rejected')).toBe(true)
  expect(Date.now() - began).toBeLessThan(4500)
})

test("no other caller's statement comes into a transaction, and a failure undoes all of it", async () => {
  const failing = database.transaction(async () => {
    await insert('first')
    await wait(10)
    // Joins the transaction's queue before the rollback does, so it is undone too.
    void insert('not waited for')
    throw new Error('half-way')
  })
  const beside = insert('beside')
  await expect(failing).rejects.toThrow('half-way')
  await beside
  expect(await values()).toEqual(['beside'])
})

test('a transaction within another undoes its own part only', async () => {
  const isOver = Promise.withResolvers<void>()
  await database.transaction(async () => {
    await insert('outer')
    let late: Promise<unknown> | undefined
    const inner = database.transaction(async () => {
      await insert('inner')
      // The callback keeps the async context of the inner transaction. As that is closed by then,
      // the insert goes to the outer one and is committed with it.
      late = isOver.promise.then(() => insert('begun within, done after'))
      throw new Error('inner')
    })
    // Uncaught, the failure would undo the outer transaction as well.
    await inner.catch(() => {})
    await insert('after')
    isOver.resolve()
    await late
  })
  expect(await values()).toEqual(['outer', 'after', 'begun within, done after'])
})

test('after SQLite itself has ended a transaction, its later statements are refused', async () => {
  await database.run('CREATE TABLE unique_values (a UNIQUE ON CONFLICT ROLLBACK)')
  const work = database.transaction(async () => {
    await insert('lost')
    // The second 1 breaks the constraint, and SQLite rolls back everything, 'lost' included.
    // Without the refusal, 'alone' would then be stored by itself.
    await database.run('INSERT INTO unique_values VALUES (1), (1)').catch(() => {})
    await insert('alone')
  })
  await expect(work).rejects.toThrow('The transaction has ended')
  expect(await values()).toEqual([])
})

test.each([
  ['a damaged file', 'SQLITE_NOTADB', () => writeFileSync(join(folder, 'damaged.db'), 'x'.repeat(5000)), 'damaged.db'],
  ['a folder in place of the file', 'SQLITE_CANTOPEN', () => mkdirSync(join(folder, 'x.db')), 'x.db'],
])('%s rejects with %s', async (_, code, prepare, name) => {
  prepare()
  const broken = new Database(join(folder, name))
  await expect(broken.all('SELECT * FROM t')).rejects.toMatchObject({ code })
  // The transaction fails at its BEGIN, with the same code as the plain read.
  await expect(broken.transaction(() => broken.all('SELECT 1'))).rejects.toMatchObject({ code })
})

test.each([
  ['nothing wrong', 1, () => {}],
  ['rubbish', 0, (own: string) => writeFileSync(own, 'x'.repeat(5000))],
  ['one overwritten page', 0, (own: string) => writeFileSync(own, readFileSync(own).fill(7, 4096))],
  ['a folder', 0, (own: string) => [rmSync(own), mkdirSync(join(own, 'inner'), { recursive: true })]],
])('a file of our own with %s keeps %i rows, and can be written', async (kind, kept, damage) => {
  const own = join(folder, `${kind}.db`)
  const earlier = new DatabaseSync(own)
  earlier.exec('CREATE TABLE t (a); INSERT INTO t VALUES (1)')
  earlier.close()
  damage(own)
  database = new Database(own)
  // Not awaited: the statements below queue behind the check and meet the renewed file.
  void database.openOrRenew()
  await database.run('CREATE TABLE IF NOT EXISTS t (a)')
  expect(await values()).toHaveLength(kept)
  expect(readdirSync(folder).filter((name) => name.startsWith(`${kind}.db.damaged`))).toHaveLength(1 - kept)
})

test('a file that could not be opened is tried again, and its folder takes the place of a file', async () => {
  writeFileSync(join(folder, 'later'), 'in the way')
  const late = new Database(join(folder, 'later', 'inner', 'x.db'))
  // Only the direct parent, `later/inner`, is checked for being a file, so the one higher up makes
  // creating the folder fail.
  await expect(late.open()).rejects.toThrow('ENOTDIR')
  rmSync(join(folder, 'later'))
  writeFileSync(join(folder, 'later'), 'in the way')
  const soon = new Database(join(folder, 'later', 'x.db'))
  expect(await soon.all('SELECT 1 AS one')).toEqual([{ one: 1 }])
  expect(readdirSync(folder)).toContainEqual(expect.stringMatching(/^later\.damaged-/))
  // The same object works now, since a failed opening leaves no connection behind.
  expect(await late.all('SELECT 1 AS one')).toEqual([{ one: 1 }])
})
