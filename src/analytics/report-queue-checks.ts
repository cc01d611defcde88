/** What the main window does about its queue of analytics events: it notes failures, and events that stand there twice. */
import { hybridBridge } from '@/base/bridge'
import { commonLog } from '@/base/common/log'
import '@/base/common/service-bridge'
import { sendTask } from './entry-points'
import { COMMON_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from './events'

/** For the channel `POINT_DATABASE_ERROR`. */
export function buryPointDbErrorHandle({ errorType, errorDesc }: { errorType: number; errorDesc: unknown }) {
  commonLog(`【buryPointDbErrorHandle】类型:${errorType},异常信息:${errorDesc}`)
  sendTask({ eventId: EVENT.PC_BURY_POINT_ERROR, params: { oper_type: errorType, reason: errorDesc } })
}

/** Once in a run. */
export function totalRepeatBuryPoint() {
  hybridBridge('getRepeatReportList', undefined, (groups) => {
    commonLog(`repeate repor length:${groups.length}`)
    if (!groups.length) return commonLog('no repeate report')
    const ID_num = groups.map(({ eventID, count }) => `${eventID}_${count}`).join('&')
    commonLog(`repeate report:${ID_num}`)
    sendTask({ eventId: EVENT.PC_REPEAT_POINT, params: { ID_num } })
  })
}
