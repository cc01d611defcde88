/*
 * Runs SqliteDatabase against a real file in a fresh temporary folder. One object serves all
 * tests, and table t is made anew before each, so rows don't carry over, but the connection's
 * settings and other tables do. Most checks write through the object and then read t back over the
 * same connection.
 */
import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { databaseFolder, SqliteDatabase } from './sqlite-database'

vi.stubEnv('TOLVANE_DATA', mkdtempSync(join(tmpdir(), 'sqlite-')))

let database: SqliteDatabase

beforeAll(() => {
  mkdirSync(databaseFolder(), { recursive: true })
  database = new SqliteDatabase('Test.db')
})

beforeEach(async () => {
  // The UNIQUE on a provides the failing rows below, and the blank in "b c" works only while
  // column names are quoted.
  await database.exec('DROP TABLE IF EXISTS t; CREATE TABLE t (id INTEGER PRIMARY KEY, a UNIQUE, "b c")')
})

const rows = () => database.all('SELECT * FROM t')

test('rows are written, changed, found and deleted by their fields', async () => {
  expect(await database.insert('t', { id: 5, a: 1 })).toEqual({ data: [], code: 'SAVE_CODE', message: '保存成功' })
  // Without an id SQLite takes the largest one plus one, here 5 + 1 = 6.
  expect(await database.insertWithResult('t', { a: 'x' })).toBe(6)
  const updated = await database.update('t', { id: 5, a: 2, 'b c': 3 })
  expect(updated).toEqual({ data: [], code: 'UPDATE_CODE', message: '修改成功' })
  expect(await database.find('t', 5)).toEqual({ id: 5, a: 2, 'b c': 3 })
  expect(await database.find('t', 'none', 'a')).toBeUndefined()
  expect(await database.delete('t', 5)).toEqual({ data: [], code: 'DELETE_CODE', message: '删除成功' })
  expect(await rows()).toEqual([{ id: 6, a: 'x', 'b c': null }])
  // With the key alone nothing is left to assign, so SET is followed directly by WHERE, which is a
  // syntax error.
  await expect(database.update('t', { id: 6 })).rejects.toMatchObject({ code: 'SQLITE_ERROR' })
})

test("a record's field name reaches SQLite as a name only", async () => {
  await database.insert('t', { a: 1 })
  // Quoting doubles the inner quote, so the whole text is one unknown column name. Unquoted, it
  // would set a to 2 in every row.
  await expect(database.update('t', { id: 0, 'a" = 2 WHERE 1 --': 2 })).rejects.toThrow('no such column')
  expect(await rows()).toMatchObject([{ a: 1 }])
})

test('pages of many rows', async () => {
  const many = Array.from({ length: 1234 }, (_, a) => ({ a }))
  expect(await database.insertMany('t', many)).toEqual([])
  expect(await database.queryPage('t')).toHaveLength(10)
  // Pages count from 0: the offset is 12 * 100 = 1200, which leaves 34 of the 1234 rows.
  expect(await database.queryPage('t', { pageNum: 12, pageSize: 100 })).toHaveLength(34)
  expect(await database.queryPage('t', { pageNum: 2, pageSize: 3 })).toMatchObject([{ a: 6 }, { a: 7 }, { a: 8 }])
})

test('many rows are stored all or not at all', async () => {
  expect(await database.insertMany('t', [])).toEqual([])
  await expect(database.insertMany('t', [{ a: 1 }, { a: 2 }, { a: 1 }])).rejects.toMatchObject({
    code: 'SQLITE_CONSTRAINT',
  })
  expect(await rows()).toEqual([])
})

test('a failed commit is the answer, and the file is usable afterwards', async () => {
  await database.run('PRAGMA foreign_keys = ON')
  // A deferred key is checked only at the commit. The insert itself passes, so insertMany resolves
  // with the error instead of rejecting.
  await database.run('CREATE TABLE child (parent REFERENCES t (id) DEFERRABLE INITIALLY DEFERRED)')
  expect(await database.insertMany('child', [{ parent: 99 }])).toMatchObject({ code: 'SQLITE_CONSTRAINT' })
  expect(await database.insertMany('t', [{ a: 1 }])).toEqual([])
  await database.run('DROP TABLE child')
  await database.run('PRAGMA foreign_keys = OFF')
})

test('rows stored one by one survive one that fails', async () => {
  expect(await database.batchInsert('t', [{ a: 1 }, { a: 1 }, { a: 2 }])).toEqual({})
  expect(await rows()).toMatchObject([{ a: 1 }, { a: 2 }])
})

test('objects of one file share its connection', async () => {
  // A temporary table exists only for the connection that made it, so a second connection would
  // fail to find it.
  await database.run('CREATE TEMP TABLE IF NOT EXISTS only_here (a)')
  expect(await new SqliteDatabase('Test.db').all('SELECT * FROM only_here')).toEqual([])
  expect(() => new SqliteDatabase('')).toThrow('数据库不存在')
})
