/**
 * The base of every data-access object: one SQLite file in the folder that the program shares with the sync service.
 * All objects of a file use one connection, which stays open for the life of the process.
 */
import { join } from 'node:path'
import { commonLog } from '@/base/common/log'
import { appPaths } from '@/platform/main/app-paths'
import { DB_RESULT_MESSAGE, type DB_RESULT_CODE, type WriteResult } from '../common/write-result'
import { Database } from './database'
import type { SqlValue } from './database-protocol'

/** A row to be written: column names and values. */
export type RowValues = Record<string, SqlValue>

const connections = new Map<string, Database>()

/** Shared with the sync service. Whoever comes first makes it. */
export const databaseFolder = () => join(appPaths.sharedData, 'database')

export class SqliteDatabase {
  private readonly connection: Database

  /** `isOwn`: no other program fills the file, and it is made anew when it is damaged. */
  constructor(dbName: string, isOwn = false) {
    if (!dbName) throw new Error('数据库不存在')
    if (!connections.has(dbName)) this.connect(dbName, isOwn).catch(() => {})
    this.connection = connections.get(dbName)!
  }

  /** Statements issued before the file is open wait for it. */
  async connect(dbName: string, isOwn = false) {
    const connection = connections.get(dbName) ?? new Database(join(databaseFolder(), dbName))
    connections.set(dbName, connection)
    try {
      await (isOwn ? connection.openOrRenew() : connection.open())
    } catch (error) {
      commonLog(`数据库连接异常:${error}`, 'error')
      throw error
    }
  }

  /** How long the file's statements wait for another program's lock. */
  setBusyTimeout(ms: number) {
    this.connection.busyTimeout = ms
  }

  /**
   * Runs the work as one transaction that no other statement on this file can slip into: all of it is stored or nothing.
   * The work uses this object as always, and waits for nothing but the database.
   */
  transaction<T>(work: () => Promise<T>): Promise<T> {
    return this.connection.transaction(work)
  }

  all<Row>(sql: string): Promise<Row[]> {
    return this.connection.all(sql)
  }

  allWithParams<Row>(sql: string, params: SqlValue[]): Promise<Row[]> {
    return this.connection.all(sql, params)
  }

  get<Row>(sql: string, params: SqlValue[] = []): Promise<Row | undefined> {
    return this.connection.get(sql, params)
  }

  async run(sql: string, params: SqlValue[] = []): Promise<[]> {
    try {
      await this.connection.run(sql, params)
      return []
    } catch (error) {
      throw this.errorHandle(error)
    }
  }

  /** Runs a script of several statements, all or none. */
  exec(sql: string): Promise<void> {
    return this.connection.exec(sql)
  }

  find<Row>(table: string, value: SqlValue, column = 'id'): Promise<Row | undefined> {
    return this.get(`SELECT * FROM ${name(table)} WHERE ${name(column)} = ?`, [value])
  }

  queryPage<Row>(table: string, { pageNum = 0, pageSize = 10 } = {}): Promise<Row[]> {
    return this.allWithParams(`SELECT * FROM ${name(table)} LIMIT ?,?`, [pageNum * pageSize, pageSize])
  }

  async insert(table: string, record: RowValues): Promise<WriteResult> {
    await this.run(insertStatement(table, record), Object.values(record))
    return this.formatData([], 'SAVE_CODE')
  }

  /** Returns the new row's id. */
  async insertWithResult(table: string, record: RowValues): Promise<number> {
    const { lastInsertRowid } = await this.connection.run(insertStatement(table, record), Object.values(record))
    return lastInsertRowid
  }

  /**
   * Stores all rows or none. Every row has the first one's fields in the same order. When only the last step fails, the
   * commit, the failure is the answer; any other failure rejects.
   */
  async insertMany(table: string, rows?: RowValues[]): Promise<unknown> {
    const [first] = rows ?? []
    if (!first) return []
    let isWritten = false
    try {
      await this.transaction(async () => {
        await this.connection.runEach(insertStatement(table, first), rows!.map(Object.values))
        isWritten = true
      })
      return []
    } catch (error) {
      if (isWritten) return error
      throw error
    }
  }

  /** Inserts each row separately, and returns before that is done. A row that fails is logged. */
  async batchInsert(table: string, rows?: RowValues[]): Promise<[] | Record<string, never>> {
    const [first] = rows ?? []
    if (!first) return []
    const statement = insertStatement(table, first)
    for (const row of rows!) this.run(statement, Object.values(row)).catch(() => {})
    return {}
  }

  async update(table: string, record: RowValues, keyColumn = 'id'): Promise<WriteResult> {
    const { [keyColumn]: key, ...changes } = record
    const assignments = Object.keys(changes).map((column) => `${name(column)} = ?`)
    await this.run(`UPDATE ${name(table)} SET ${assignments.join()} WHERE ${name(keyColumn)} = ?`, [
      ...Object.values(changes),
      key,
    ])
    return this.formatData([], 'UPDATE_CODE')
  }

  async delete(table: string, value: SqlValue, keyColumn = 'id'): Promise<WriteResult> {
    await this.run(`DELETE FROM ${name(table)} WHERE ${name(keyColumn)} = ?`, [value])
    return this.formatData([], 'DELETE_CODE')
  }

  formatData<T>(data: T, code?: `${DB_RESULT_CODE}`): WriteResult<T> {
    return { data, code, message: DB_RESULT_MESSAGE[code ?? 'SUCCESS_CODE'] }
  }

  /** Gets every failure of `run` before its caller does. */
  errorHandle(failure: unknown): unknown {
    commonLog(`数据库操作:${failure}`)
    return failure
  }
}

function insertStatement(table: string, record: RowValues): string {
  const columns = Object.keys(record)
  return `INSERT INTO ${name(table)} (${columns.map(name).join()}) VALUES (${columns.map(() => '?').join()})`
}

/** Column names come from pages, so they are quoted: a name can't change the statement. */
const name = (identifier: string) => `"${identifier.replaceAll('"', '""')}"`
