/**
 * Whether an address of the network answers. Through the local server anyone may ask that, so questions about one
 * address share a ping, and only a few run at a time.
 */
import { connect } from 'node:net'
import { ConnectionConstants } from '@/connection/common/ports-and-versions'
import { runCommand } from '@/platform/main/commands'
import { facts, isRealSystem } from '@/platform/main/facts'

const MAX_PINGS = 8
const KNOCK_MS = 1500
const running = new Map<string, Promise<unknown>>()

export function ping(address: string): Promise<unknown> {
  const current = running.get(address)
  if (current) return current
  if (running.size >= MAX_PINGS) return Promise.reject(new Error('too many pings at once'))
  const answer = pingIp(address).finally(() => running.delete(address))
  running.set(address, answer)
  return answer
}

/** Three echo requests, each with half a second for its reply. */
function pingIp(address: string): Promise<unknown> {
  if (!isRealSystem()) return runCommand('ping', ['-c', '3', '-W', '0.5', address]).catch(knockWithoutPing(address))
  return runCommand(
    'ping',
    facts.platform === 'darwin' ? ['-c', '3', '-W', '500', address] : ['-n', '3', '-w', '500', address],
  )
}

/** Small Linux systems have no ping. There a port tells as much, open or closed: something answers. */
const knockWithoutPing = (address: string) => (error: NodeJS.ErrnoException) => {
  if (error.code !== 'ENOENT') throw error
  return new Promise<void>((resolve, reject) => {
    const socket = connect({ host: address, port: ConnectionConstants.connectionServerPort, timeout: KNOCK_MS })
    socket.on('connect', resolve)
    socket.on('error', (failure: NodeJS.ErrnoException) =>
      failure.code === 'ECONNREFUSED' ? resolve() : reject(failure),
    )
    socket.on('timeout', () => reject(new Error('no answer')))
    for (const end of ['connect', 'timeout']) socket.on(end, () => socket.destroy())
  })
}
