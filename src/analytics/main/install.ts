/** Joins the report queue to the main process. A failure is told to the main window, and the caller gets no reply. */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { addBridges } from '@/base/main/bridge'
import { sendMsgToRender } from '@/base/main/main-window'
import type { ReportRow } from '../common/queue-bridge'
import type { BuriedPointDao } from './report-queue'

/**
 * The number travels to the main window as `errorType`, where `buryPointDbErrorHandle` copies it
 * into the event's `oper_type`.
 */
enum Operation {
  INSERT = 1,
  DELETE = 2,
  QUERY = 4,
}

export default function install() {
  // Wraps one queue method as a bridge method, so that loading, running, logging and failing are
  // handled alike for each.
  function handler<Data, Result>(
    name: string,
    errorType: Operation,
    work: (queue: BuriedPointDao, data: Data) => Promise<Result>,
  ) {
    return async (data: Data, reply: (result: Result) => void) => {
      try {
        // Loaded inside the `try`, so a queue that can't be loaded or opened is told to the main
        // window like a failed statement.
        const queue = (await import('./report-queue')).BuriedPointDao.getInstance()
        const result = await work(queue, data)
        __log.info(`[bridge]${name} success${name === 'getRepeatReportList' ? JSON.stringify(result) : ''}`)
        reply(result)
      } catch (errorDesc) {
        __log.error(`[bridge]${name} error: ${errorDesc}`)
        // The queue's methods throw plain strings, while other failures may be Error objects;
        // `String` makes text of both. A failed read in `getReportList` doesn't get here, because
        // that method resolves with undefined.
        sendMsgToRender(APP_MESSAGE_ENUM.POINT_DATABASE_ERROR, { errorType, errorDesc: String(errorDesc) })
      }
    }
  }

  addBridges('common', {
    getReportList: handler('getReportList', Operation.QUERY, (queue) => queue.getReportList()),
    getRepeatReportList: handler('getRepeatReportList', Operation.QUERY, (queue) => queue.getRepeatReportList()),
    batchDeleteReportStaus: handler('batchDeleteReportStaus', Operation.DELETE, (queue, rows: ReportRow[]) =>
      queue.batchDeleteReportStaus(rows),
    ),
    batchInsertReportStaus: handler('batchInsertReportStaus', Operation.INSERT, (queue, rows: ReportRow[]) =>
      queue.batchInsertReportStaus(rows),
    ),
  })
}
