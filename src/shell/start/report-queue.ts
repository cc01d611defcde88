/** Takes the events out of the report queue, into which other programs of the suite write too, and has them delivered. */
import '@/base/common/service-bridge'
import { analyticsClient } from '@/analytics/client'
import { isAnalyticsOn } from '@/analytics/game-task'
import { hybridBridge } from '@/base/bridge'
import { commonLog } from '@/base/common/log'
import { useCommonStore } from '@/state/common-store'

const BATCH_LOOP_TIME = 120_000

let reportTimer: ReturnType<typeof setInterval> | undefined

/** Goes on until the queue is empty. */
export function startBatchBuriedPointReport() {
  if (!isAnalyticsOn()) return
  if (reportTimer) return commonLog('已经存在了埋点定时器 return')
  reportTimer = setInterval(reportBatch, BATCH_LOOP_TIME)
}

function reportBatch() {
  commonLog('retrigger startBatchBuriedPointReport')
  if (!useCommonStore().netStatus) return commonLog('network error report abort', 'error')
  hybridBridge('getReportList', undefined, (rows) => {
    // Without a client the events stay where they are.
    if (!rows?.length || !analyticsClient) {
      commonLog('startBatchBuriedPointReport completed')
      clearInterval(reportTimer)
      reportTimer = undefined
      return
    }
    hybridBridge('batchDeleteReportStaus', rows, () => analyticsClient?.batchReport(rows))
  })
}
