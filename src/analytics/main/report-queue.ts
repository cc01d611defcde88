/**
 * `BuriedPointDao`: the analytics events that wait for their delivery. Another program of the suite makes the table and
 * writes into it; the main window's page takes the events out, and puts back those that could not be delivered.
 */
import { commonLog } from '@/base/common/log'
import { BuriedPointDataBase } from '@/data/main/database-names'
import { SqliteDatabase, type RowValues } from '@/data/main/sqlite-database'
import type { RepeatedReport, ReportRow } from '../common/queue-bridge'
import { BATCH_SIZE } from '../common/task-constants'

const { DATA_BASE_NAME, REPORT_TABLE_NAME } = BuriedPointDataBase

/** Field names become part of the insert statement, so a request may use no others. */
const WRITTEN_COLUMNS = new Set(['eventID', 'value', 'createTime', 'pType', 'status'])

/** The other program holds the file's lock for moments only. */
const BUSY_TIMEOUT_MS = 5000

const REPEATED = `SELECT COUNT(*) AS count, eventID, createTime FROM ${REPORT_TABLE_NAME}
  GROUP BY eventID, createTime HAVING COUNT(*) > 1 ORDER BY count DESC LIMIT 10000`

export class BuriedPointDao extends SqliteDatabase {
  private static instance?: BuriedPointDao

  static getInstance(): BuriedPointDao {
    return (this.instance ??= new this(DATA_BASE_NAME))
  }

  constructor(name: string) {
    super(name)
    this.setBusyTimeout(BUSY_TIMEOUT_MS)
  }

  /** The first rows. Undefined when they can't be read, which callers treat as an empty queue. */
  async getReportList(): Promise<ReportRow[] | undefined> {
    try {
      const rows = await this.queryPage<ReportRow>(REPORT_TABLE_NAME, { pageSize: BATCH_SIZE })
      commonLog(`getReportList length:${rows.length}`)
      return rows
    } catch (error) {
      commonLog(`getReportList uncaughtException:${error}`, 'error')
      return undefined
    }
  }

  async batchDeleteReportStaus(rows: ReportRow[]): Promise<void> {
    let isInStatement = false
    try {
      const ids = rows.map(({ _id }) => _id)
      await this.transaction(async () => {
        isInStatement = true
        await this.run(`DELETE FROM ${REPORT_TABLE_NAME} WHERE _id IN (${ids.map(() => '?')})`, ids)
        isInStatement = false
      })
      commonLog(`[db]batchDeleteReportStaus:success:${rows.length}`)
    } catch (error) {
      if (isInStatement) {
        commonLog(`[db]batchDeleteReportStaus:error:${error}`)
        throw `report db delete error:${error}`
      }
      commonLog(`[db]batchDeleteReportStaus uncaughtException:${error}`, 'error')
      throw `report db delete catch error:${error}`
    }
  }

  async batchInsertReportStaus(rows: ReportRow[]): Promise<void> {
    commonLog('batchInsertReportStaus')
    try {
      const unknown = rows.flatMap(Object.keys).find((name) => !WRITTEN_COLUMNS.has(name))
      if (unknown !== undefined) throw new Error(`unknown column ${unknown}`)
      const failure = await this.insertMany(REPORT_TABLE_NAME, rows as RowValues[])
      if (failure instanceof Error) throw failure
    } catch (error) {
      commonLog(`[db]batchInsertReportStaus uncaughtException:${error}`, 'error')
      throw `report db insert catch error:${error}`
    }
  }

  async getRepeatReportList(): Promise<RepeatedReport[]> {
    commonLog('getRepeatReportList')
    try {
      const groups = await this.all<RepeatedReport>(REPEATED)
      commonLog(`getRepeatReportList: ${JSON.stringify(groups)}`)
      return groups
    } catch (error) {
      commonLog(`getRepeatReportList error: ${error}`)
      throw `report db query error:${error}`
    }
  }
}
