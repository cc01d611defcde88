/**
 * One SQLite file as the main process uses it: an ordered queue of jobs, where a job is a statement or a whole
 * transaction. Every statement waits its turn, so a read sees what was written before it. Another program's lock holds
 * up this file's queue and nothing else.
 */
import { AsyncLocalStorage } from 'node:async_hooks'
import { statSync } from 'node:fs'
import { putAside } from '../../base/main/damaged-file.ts'
import type { DatabaseRequest, RunResult, SqlValue } from './database-protocol.ts'
import { askDatabase } from './database-thread.ts'
import { TaskQueue } from './task-queue.ts'

type Statement = Omit<DatabaseRequest, 'file' | 'deadline' | 'inTransaction'>

interface Transaction {
  queue: TaskQueue
  isOpen: boolean
  outer?: Transaction
}

/** With these codes the file is no database, or its pages contradict each other. */
const DAMAGE = ['SQLITE_NOTADB', 'SQLITE_CORRUPT']
const BUSY_TIMEOUT_MS = 60_000
/** Rows sent to the thread in one message: serialising 10,000 at once would block the main process. */
const ROWS_AT_ONCE = 500

export class Database {
  /**
   * How long a statement waits for another program's lock before it fails. Its time in the queue counts: with a lock that
   * never ends, the last of many callers gets its answer as soon as the first.
   */
  busyTimeout = BUSY_TIMEOUT_MS
  private readonly file: string
  private readonly queue = new TaskQueue()
  private readonly currentTransaction = new AsyncLocalStorage<Transaction>()

  constructor(file: string) {
    this.file = file
  }

  open(): Promise<void> {
    return this.statement({ action: 'open' })
  }

  /** For a file that only this program fills: a damaged one is put aside, and the next statement begins a new one. */
  openOrRenew(): Promise<void> {
    const deadline = this.deadline()
    return this.queue.add(async () => {
      const damage = await this.findDamage(deadline)
      if (!damage) return
      await this.ask({ action: 'close' }, false, deadline)
      putAside(this.file, damage)
    })
  }

  private async findDamage(deadline: number): Promise<unknown> {
    const check = { action: 'all', sql: 'PRAGMA quick_check(1)' } as const
    try {
      const [found] = await this.ask<{ quick_check: string }[]>(check, false, deadline)
      return found?.quick_check === 'ok' ? undefined : found
    } catch (error) {
      const isFolder = statSync(this.file, { throwIfNoEntry: false })?.isDirectory()
      if (isFolder || DAMAGE.includes((error as { code: string }).code)) return error
      throw error
    }
  }

  all<Row>(sql: string, values: SqlValue[] = []): Promise<Row[]> {
    return this.statement({ action: 'all', sql, values })
  }

  /** The first row. */
  get<Row>(sql: string, values: SqlValue[] = []): Promise<Row | undefined> {
    return this.statement({ action: 'get', sql, values })
  }

  run(sql: string, values: SqlValue[] = []): Promise<RunResult> {
    return this.statement({ action: 'run', sql, values })
  }

  /** Runs a script of several statements, all or none. */
  exec(sql: string): Promise<void> {
    return this.transaction(() => this.statement({ action: 'exec', sql }))
  }

  /** Runs one statement for each list of values: all or none. */
  runEach(sql: string, valueLists: SqlValue[][]): Promise<void> {
    return this.transaction(async () => {
      for (let at = 0; at < valueLists.length; at += ROWS_AT_ONCE) {
        await this.statement({ action: 'runEach', sql, valueLists: valueLists.slice(at, at + ROWS_AT_ONCE) })
      }
    })
  }

  /**
   * Runs the work as one job: its statements are stored together or not at all, and no other caller's statement comes
   * between them. Inside, this object is used as always; a transaction within a transaction undoes only its own part.
   * The file is locked meanwhile, so wait for nothing but the database in there.
   */
  transaction<T>(work: () => Promise<T>): Promise<T> {
    const outer = this.openTransaction()
    const [begin, commit, rollback] = outer
      ? ['SAVEPOINT part', 'RELEASE part', 'ROLLBACK TO part']
      : ['BEGIN IMMEDIATE', 'COMMIT', 'ROLLBACK']
    const deadline = this.deadline()

    return (outer?.queue ?? this.queue).add(async () => {
      await this.ask({ action: 'run', sql: begin }, !!outer, deadline)
      const transaction: Transaction = { queue: new TaskQueue(), isOpen: true, outer }
      // Queued behind any statements that the work started without awaiting them.
      const end = (sql: string) => {
        transaction.isOpen = false
        return transaction.queue.add(() => this.ask({ action: 'run', sql }, true, this.deadline()))
      }
      try {
        const result = await this.currentTransaction.run(transaction, work)
        await end(commit)
        return result
      } catch (error) {
        // SQLite itself rolls back after some failures, such as a full disk; then there is nothing left to undo.
        await end(rollback).catch(() => {})
        throw error
      }
    })
  }

  private statement<T>(request: Statement): Promise<T> {
    const transaction = this.openTransaction()
    const deadline = this.deadline()
    return (transaction?.queue ?? this.queue).add(() => this.ask<T>(request, !!transaction, deadline))
  }

  /** The innermost transaction that the caller runs in and that hasn't ended, if any. */
  private openTransaction(): Transaction | undefined {
    let transaction = this.currentTransaction.getStore()
    while (transaction && !transaction.isOpen) transaction = transaction.outer
    return transaction
  }

  private deadline = () => Date.now() + this.busyTimeout

  private ask<T>(request: Statement, inTransaction: boolean, deadline: number): Promise<T> {
    return askDatabase({ ...request, file: this.file, deadline, inTransaction })
  }
}
