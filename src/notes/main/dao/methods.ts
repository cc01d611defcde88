/** What the files of data-access methods share: their type, common conditions, and how they fail. */
import { debuglog } from 'node:util'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import type { SqliteDatabase } from '@/data/main/sqlite-database'
import type { LocalResponse, NoteMethods } from '../../common/database-methods'
import { ENCRYPTED } from '../../common/records'

/** The methods of a table as the database object has them. */
export type Implemented<Table> = {
  [Name in keyof Table]: Table[Name] extends (...args: infer Args) => infer Result
    ? (this: SqliteDatabase, ...args: Args) => Promise<Result> | Result
    : never
}

export type Methods = Partial<Implemented<NoteMethods>>

/** Follows `IN` and takes a whole list as one bound value, so a list of any length, even none, fits one statement. */
export const LIST = '(SELECT value FROM json_each(?))'

export const IS_ENCRYPTED = `encryptType = ${ENCRYPTED}`
/** `IS NOT` also holds for an empty value, where `<>` doesn't. */
export const IS_PLAIN = `encryptType IS NOT ${ENCRYPTED}`

/** Prints statements and rows when NODE_DEBUG=notes is set. Rows hold what the user wrote: they stay out of the logs. */
export const trace = debuglog('notes')

const MESSAGES = { GET_CODE: '查询成功', SAVE_CODE: '创建成功', UPDATE_CODE: '更新成功' }

export function localResponse<T = undefined>(code: LocalResponse['code'], data?: T): LocalResponse<T> {
  return { type: 'pc-response', data: data as T, code, message: MESSAGES[code] }
}

/** For `catch`: fails with the method's own message, and keeps the database's reason in the log. */
export const failAs =
  (message: string) =>
  (cause: unknown): never => {
    commonLog(`${message}#${errorText(cause)}`)
    throw new Error(message, { cause })
  }

/** For `catch`: prints the failure and passes it on. */
export const printFailure =
  (label: string) =>
  (failure: unknown): never => {
    console.log(label, failure)
    throw failure
  }

/** The named fields, as far as the record has them. */
export function pick<T extends object, K extends keyof T>(record: T, fields: readonly K[]): Pick<T, K> {
  const picked = {} as Pick<T, K>
  for (const field of fields) if (record[field] !== undefined) picked[field] = record[field]
  return picked
}

export function omit<T extends object>(record: T, fields: readonly string[]): Partial<T> {
  return Object.fromEntries(Object.entries(record).filter(([field]) => !fields.includes(field))) as Partial<T>
}

/** Moves a row's columns that begin with the prefix into a record of their own, without the prefix. */
export function columnsWith<T>(prefix: string, row: object): T {
  const record: Record<string, unknown> = {}
  for (const column in row)
    if (column.startsWith(prefix)) record[column.slice(prefix.length)] = Reflect.get(row, column)
  return record as T
}

/** `t.guid AS t_guid, t.name AS t_name`: the other half of `columnsWith`. */
export const prefixed = (table: string, columns: readonly string[]) =>
  columns.map((column) => `${table}.${column} AS ${table}_${column}`).join(', ')
