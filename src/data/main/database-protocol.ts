/** What goes between the main process and the thread that holds the SQLite connections. */

export type SqlValue = string | number | bigint | boolean | null | undefined | Uint8Array | Date | object

export interface DatabaseRequest {
  /** Full path of the database file; the connection is opened with its first request. */
  file: string
  /**
   * `open` only opens the file; `close` closes it until the next request; `all` and `get` read rows; `run` runs one
   * statement; `runEach` runs one statement for each list of values; `exec` runs a text of several statements.
   */
  action: 'open' | 'close' | 'all' | 'get' | 'run' | 'runEach' | 'exec'
  sql?: string
  values?: SqlValue[]
  valueLists?: SqlValue[][]
  /** Until when to wait for another program's lock; one attempt is made in any case. */
  deadline: number
  /** The statement belongs to an open transaction, and fails when SQLite has ended that. */
  inTransaction: boolean
}

export interface DatabaseReply {
  request: number
  answer?: unknown
  failure?: { message: string; code?: string }
}

export interface RunResult {
  changes: number
  lastInsertRowid: number
}
