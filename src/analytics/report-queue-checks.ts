/** The main window's checks of the analytics queue: it reports database failures and duplicate events. */
import { hybridBridge } from '@/base/bridge'
import { commonLog } from '@/base/common/log'
import './common/queue-bridge'
import { sendTask } from './entry-points'
import { COMMON_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from './events'

/** Handles the channel `POINT_DATABASE_ERROR`. */
export function buryPointDbErrorHandle({ errorType, errorDesc }: { errorType: number; errorDesc: unknown }) {
  commonLog(`【buryPointDbErrorHandle】类型:${errorType},异常信息:${errorDesc}`)
  sendTask({ eventId: EVENT.PC_BURY_POINT_ERROR, params: { oper_type: errorType, reason: errorDesc } })
}

/** Called once per run. */
export function totalRepeatBuryPoint() {
  hybridBridge('getRepeatReportList', undefined, (groups) => {
    commonLog(`repeate repor length:${groups.length}`)
    if (!groups.length) return commonLog('no repeate report')
    const ID_num = groups.map(({ eventID, count }) => `${eventID}_${count}`).join('&')
    commonLog(`repeate report:${ID_num}`)
    sendTask({ eventId: EVENT.PC_REPEAT_POINT, params: { ID_num } })
  })
}
