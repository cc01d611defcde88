/**
 * The thread that holds the SQLite connections: neither a long statement nor another program's lock stops the main
 * process. `database-thread.ts` starts it and sends at most one request at a time for each file.
 */
import { mkdirSync, statSync } from 'node:fs'
import { dirname } from 'node:path'
import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite'
import { setTimeout as wait } from 'node:timers/promises'
import { parentPort } from 'node:worker_threads'
import { putAside } from '../../base/main/damaged-file.ts'
import type { DatabaseReply, DatabaseRequest, RunResult, SqlValue } from './database-protocol.ts'

interface Connection {
  database: DatabaseSync
  /** Prepared statements by their SQL, the most recently used last. */
  statements: Map<string, StatementSync>
}

type Row = Record<string, unknown>

const MAX_STATEMENTS = 200
/** Pauses between the attempts on a locked file; the last one repeats. */
const BUSY_PAUSES_MS = [1, 2, 5, 10, 15, 20, 25, 25, 25, 50, 50, 100]
const BUSY = 5

const FAILURE_CODES: Record<number, string> = {
  1: 'SQLITE_ERROR',
  [BUSY]: 'SQLITE_BUSY',
  6: 'SQLITE_LOCKED',
  8: 'SQLITE_READONLY',
  10: 'SQLITE_IOERR',
  11: 'SQLITE_CORRUPT',
  13: 'SQLITE_FULL',
  14: 'SQLITE_CANTOPEN',
  19: 'SQLITE_CONSTRAINT',
  20: 'SQLITE_MISMATCH',
  25: 'SQLITE_RANGE',
  26: 'SQLITE_NOTADB',
}

const connections = new Map<string, Connection>()

parentPort!.on('message', async ({ id, ...request }: DatabaseRequest & { id: number }) => {
  let reply: DatabaseReply
  try {
    reply = { request: id, answer: await answer(request) }
  } catch (error) {
    reply = { request: id, failure: failureOf(error) }
  }
  parentPort!.postMessage(reply)
})

async function answer(request: DatabaseRequest): Promise<unknown> {
  if (request.action === 'close') return close(request.file)
  const connection = connectionTo(request.file)
  if (request.action === 'open') return undefined
  if (request.inTransaction && !connection.database.isTransaction) throw new Error('The transaction has ended')
  // A script or a list of statements can't be retried once part of it has run. Both only come within a transaction, which
  // holds the lock already.
  if (request.action === 'exec') return connection.database.exec(request.sql!)
  if (request.action === 'runEach') return runEach(connection, request)
  return whenFree(() => runOne(connection, request), request.deadline)
}

/** A file that couldn't be opened is tried again with the next request. */
function connectionTo(file: string): Connection {
  const connection = connections.get(file) ?? open(file)
  connections.set(file, connection)
  return connection
}

function open(file: string): Connection {
  const folder = dirname(file)
  // It would keep every database from being opened.
  if (statSync(folder, { throwIfNoEntry: false })?.isFile()) putAside(folder, 'it is no folder')
  mkdirSync(folder, { recursive: true })
  // The schemas belong to another program, which doesn't enforce foreign keys.
  return { database: new DatabaseSync(file, { enableForeignKeyConstraints: false }), statements: new Map() }
}

function close(file: string) {
  connections.get(file)?.database.close()
  connections.delete(file)
}

/** Tries again while another program holds the file's lock. Other files are served meanwhile. */
async function whenFree<T>(step: () => T, deadline: number): Promise<T> {
  for (let attempt = 0; ; attempt++) {
    try {
      return step()
    } catch (error) {
      if (primaryCode(error) !== BUSY || Date.now() >= deadline) throw error
    }
    await wait(BUSY_PAUSES_MS[attempt] ?? BUSY_PAUSES_MS.at(-1))
  }
}

function runOne(connection: Connection, { action, sql, values = [] }: DatabaseRequest): unknown {
  const statement = prepared(connection, sql!)
  const bound = values.map(toSql)
  if (action === 'all') return statement.all(...bound).map(fromSql)
  if (action === 'get') {
    const row = statement.get(...bound)
    return row && fromSql(row)
  }
  const { changes, lastInsertRowid } = statement.run(...bound)
  return { changes: Number(changes), lastInsertRowid: Number(lastInsertRowid) } satisfies RunResult
}

function runEach(connection: Connection, { sql, valueLists = [] }: DatabaseRequest) {
  const statement = prepared(connection, sql!)
  for (const values of valueLists) statement.run(...values.map(toSql))
}

function prepared({ database, statements }: Connection, sql: string): StatementSync {
  let statement = statements.get(sql)
  if (statement) statements.delete(sql)
  else {
    statement = database.prepare(sql)
    // As plain numbers, one integer beyond 2^53 would make the whole row unreadable.
    statement.setReadBigInts(true)
  }
  statements.set(sql, statement)
  if (statements.size > MAX_STATEMENTS) statements.delete(statements.keys().next().value!)
  return statement
}

/** A plain number is bound as a real, and a text column would then keep 5 as "5.0". */
function toSql(value: SqlValue): SQLInputValue {
  if (value === undefined || value === null) return null
  if (typeof value === 'boolean') return value ? 1n : 0n
  if (typeof value === 'number') return Number.isSafeInteger(value) ? BigInt(value) : value
  if (value instanceof Date) return BigInt(value.getTime())
  if (typeof value === 'object' && !(value instanceof Uint8Array)) return JSON.stringify(value)
  return value as SQLInputValue
}

function fromSql(row: Row): Row {
  for (const column in row) if (typeof row[column] === 'bigint') row[column] = Number(row[column])
  return row
}

/** SQLite's codes carry details in their upper bits. */
const primaryCode = (error: unknown) => ((error as { errcode?: number }).errcode ?? 0) & 0xff

function failureOf(error: unknown): DatabaseReply['failure'] {
  const { message, code } = error as Error & { code?: string }
  const name = FAILURE_CODES[primaryCode(error)]
  return name ? { message: `${name}: ${message}`, code: name } : { message, code }
}
