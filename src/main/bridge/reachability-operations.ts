/** Bridge methods that tell a page whether a phone can be reached, when it could not be connected. */
import { connect, isIPv4 } from 'node:net'
import '@/connection/common/main-channels'
import { ping } from '../services/server/ping'
import type { BridgeHandlers } from './dispatcher'

const PORT_LIMIT_MS = 5000

type Reached = (result: { res: 'OK' | 'FAILED' }) => void

const tell = (attempt: Promise<unknown>, reply: Reached) =>
  attempt.then(
    () => reply({ res: 'OK' }),
    () => reply({ res: 'FAILED' }),
  )

export const reachabilityOperations: BridgeHandlers<'common'> = {
  getPing(data, reply) {
    __log.info(`getPing success,${JSON.stringify(data)}`)
    return tell(isIPv4(data.ip) ? ping(data.ip) : Promise.reject(new Error('no address')), reply)
  },
  getTtelnetIpPort(data, reply) {
    __log.info(`getTtelnetIpPort success,${JSON.stringify(data)}`)
    return tell(reachPort(data), reply)
  },
}

/** Resolves when the port takes a connection, which is closed at once. */
function reachPort({ ip, port }: { ip: string; port: number }): Promise<void> {
  return new Promise((resolve, reject) => {
    if (!isIPv4(ip)) throw new Error('no address')
    const socket = connect({ host: ip, port: Number(port), timeout: PORT_LIMIT_MS })
    socket.on('connect', resolve)
    socket.on('error', reject)
    socket.on('timeout', () => reject(new Error(`no answer in ${PORT_LIMIT_MS} ms`)))
    // Whatever came first.
    for (const end of ['connect', 'timeout']) socket.on(end, () => socket.destroy())
  })
}
