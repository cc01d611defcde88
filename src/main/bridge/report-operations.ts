/** Bridge methods for the analytics queue. Failures are reported to the main window, not to the caller. */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { BuriedPointDao } from '@/analytics/main/report-queue'
import { sendMsgToRender } from '../windows/send-to-main-page'
import type { BridgeHandlers } from '@/base/main/bridge'

enum Operation {
  INSERT = 1,
  DELETE = 2,
  QUERY = 4,
}

const queue = () => BuriedPointDao.getInstance()

async function answer<T>(name: string, errorType: Operation, work: Promise<T>, reply: (result: T) => void) {
  try {
    const result = await work
    __log.info(`[bridge]${name} success`)
    reply(result)
  } catch (errorDesc) {
    __log.error(`[bridge]${name} error: ${errorDesc}`)
    sendMsgToRender(APP_MESSAGE_ENUM.POINT_DATABASE_ERROR, { errorType, errorDesc })
  }
}

export const reportOperations: BridgeHandlers<'common'> = {
  getReportList: (_nothing, reply) => answer('getReportList', Operation.QUERY, queue().getReportList(), reply),
  batchDeleteReportStaus: (rows, reply) =>
    answer('batchDeleteReportStaus', Operation.DELETE, queue().batchDeleteReportStaus(rows), reply),
  batchInsertReportStaus: (rows, reply) =>
    answer('batchInsertReportStaus', Operation.INSERT, queue().batchInsertReportStaus(rows), reply),
  getRepeatReportList: (_nothing, reply) =>
    answer('getRepeatReportList', Operation.QUERY, queue().getRepeatReportList(), reply),
}
