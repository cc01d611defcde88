/** The bridge methods by which pages reach the report queue. */

/** A row of `OperLog`. Another program writes most of them, so a column may hold anything. */
export interface ReportRow {
  _id?: number
  [column: string]: unknown
}

/** Events that are stored more than once. */
export interface RepeatedReport {
  count: number
  eventID: string
  createTime: number
}

declare module '@/base/common/bridge' {
  interface BridgeMethods {
    'common/getReportList': () => ReportRow[] | undefined
    'common/batchDeleteReportStaus': (rows: ReportRow[]) => void
    'common/batchInsertReportStaus': (rows: ReportRow[]) => void
    'common/getRepeatReportList': () => RepeatedReport[]
  }
}
