/** Takes the events out of the report queue, into which other programs of the suite write too, and has them delivered. */
import './common/queue-bridge'
import { hybridBridge } from '@/base/bridge'
import { commonLog } from '@/base/common/log'
import { BATCH_LOOP_TIME } from './common/task-constants'
import { isAnalyticsOn, withTasks } from './game-task'

let reportTimer: ReturnType<typeof setInterval> | undefined

/** Once started, it goes on until the queue is empty, whatever the switch does meanwhile. */
export function startBatchBuriedPointReport(isOnline: () => boolean) {
  if (!isAnalyticsOn()) return
  if (reportTimer) return commonLog('已经存在了埋点定时器 return')
  reportTimer = setInterval(() => {
    commonLog('retrigger startBatchBuriedPointReport')
    if (isOnline()) reportPage()
    else commonLog('network error report abort', 'error')
  }, BATCH_LOOP_TIME)
}

function reportPage() {
  withTasks(({ canTakeBatch, batchReport }) => {
    hybridBridge('getReportList', undefined, (rows) => {
      if (!rows?.length) return stop()
      if (!canTakeBatch()) return commonLog('The report queue waits for the analytics configuration')
      hybridBridge('batchDeleteReportStaus', rows, () => batchReport(rows))
    })
  })
}

function stop() {
  commonLog('startBatchBuriedPointReport completed')
  clearInterval(reportTimer)
  reportTimer = undefined
}
