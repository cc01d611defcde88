/** Bridge methods that tell a page whether a phone can be reached, when it could not be connected. */
import '@/protocol/common/main-channels'
import { ConnectionMainUtil } from '@/connection/main/connection-main-util'
import type { BridgeHandlers } from '@/base/main/bridge'

type Reached = (result: { res: 'OK' | 'FAILED' }) => void

const tell = (attempt: Promise<unknown>, reply: Reached) =>
  attempt.then(
    () => reply({ res: 'OK' }),
    () => reply({ res: 'FAILED' }),
  )

export const reachabilityOperations: BridgeHandlers<'common'> = {
  getPing(data, reply) {
    __log.info(`getPing success,${JSON.stringify(data)}`)
    return tell(ConnectionMainUtil.getInstance().pingIp(data.ip), reply)
  },
  getTtelnetIpPort(data, reply) {
    __log.info(`getTtelnetIpPort success,${JSON.stringify(data)}`)
    return tell(ConnectionMainUtil.getInstance().telnetIpPort(data.ip, data.port), reply)
  },
}
