/** Desktop: sends the calendar's usage report once a day for each account, also across restarts. */
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { useCommonStore } from '@/state/common-store'
import { cachedLists } from '../cache/cached-lists'
import { getMonthEventsByTimeRange } from '../cache/queries'
import { DAY_MS, getNow } from '../common/dates'
import { callDao } from '../database'
import { reportTask, type UsageReport } from './report-task'

const LAST_SECOND_OF_DAY_MS = DAY_MS - 1000

/** Makes sure of the table that remembers the last reports. */
export async function getReportingTime() {
  return isWeb ? undefined : { success: true, data: await callDao('getReportingTime') }
}

/** Reports now when the last report is more than a day old, and from then on daily. Rejects without a database. */
export async function queryReportingTime() {
  if (isWeb) return undefined
  const stored = await callDao('queryReportingTimeByOpendId', { openId: useCommonStore().userInfo.openId || 'visitor' })
  if (!stored) throw new Error('The time of the last usage report is unknown')
  const lastTime = stored.reportObj ? stored.reportObj.reportTime : undefined
  const eventList = getMonthEventsByTimeRange(lastTime ?? getNow(), getNow() + LAST_SECOND_OF_DAY_MS).data
  const report: UsageReport = { ...stored, calendars: cachedLists.calendars, eventList }

  const send = () => {
    reportTask(report)
    if (report.reportObj) upDateReportingTime(report).catch((error) => commonLog(`[calendar] ${error}`, 'error'))
  }
  const sendDaily = () => {
    send()
    setInterval(send, DAY_MS)
  }
  const age = lastTime === undefined ? Infinity : Math.abs(Date.now() - lastTime)
  if (age > DAY_MS) sendDaily()
  else setTimeout(sendDaily, DAY_MS - age)
  return { success: true, data: report }
}

/** @public */
export async function upDateReportingTime({ reportObj }: Pick<UsageReport, 'reportObj'>) {
  const reply = await callDao('updateReportingTime', { reportObj })
  if (!reply) throw new Error('The time of the usage report was not stored')
  return { success: true, data: reply }
}
