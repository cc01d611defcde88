/** Remembers for each account when its daily usage report last went out. */
import { CommonDataBaseDao } from '@/data/main/common-database'
import { CalendarDataBase } from '@/data/main/database-names'
import type { Implemented, ReportingTimeRow } from '../common/database-operations'
import type { CalendarDatabase } from './calendar-database'

const TABLE = CalendarDataBase.REPORTING_TIME_NAME

export function reportingTime(db: CalendarDatabase) {
  return {
    getReportingTime: () => db.reportingTimeDbExists(),

    async queryReportingTimeByOpendId({ openId }) {
      // Read before the transaction begins, so that the transaction isn't held open while waiting
      // for it.
      const appInfo = await CommonDataBaseDao.getInstance().getAppConfig({ openId })
      // Looking up and inserting belong together: between the two, another call could add the same
      // account.
      return db.transaction(async () => {
        const row = await db.find<ReportingTimeRow>(TABLE, openId, 'openId')
        if (!row) await db.insert(TABLE, { reportTime: Date.now(), openId, reportContent: '' })
        // The first call for an account inserts its row but still answers with '', as the row was
        // looked up before. Later calls get the stored row.
        return { reportObj: row ?? '', appInfo }
      })
    },

    async updateReportingTime({ reportObj }) {
      // The '' that the query gives for a new account is refused here too.
      if (!reportObj) throw new Error('The report names no row')
      // Only the account is taken from the caller's object; the time is this computer's present
      // one.
      const updres = await db.update(TABLE, { openId: reportObj.openId, reportTime: Date.now() }, 'openId')
      return db.formatData({ updres }, 'UPDATE_CODE')
    },
  } satisfies Partial<Implemented>
}
