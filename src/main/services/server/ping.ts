/**
 * Pings on behalf of the local server. Anyone in the network may ask for one, so questions about one address share a
 * ping, and only a few run at a time.
 */
import { runCommand } from '@/platform/main/commands'
import { facts, isRealSystem } from '@/platform/main/facts'

const MAX_PINGS = 8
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
function pingIp(address: string): Promise<string> {
  if (!isRealSystem()) return runCommand('ping', ['-c', '3', '-W', '0.5', address])
  return runCommand(
    'ping',
    facts.platform === 'darwin' ? ['-c', '3', '-W', '500', address] : ['-n', '3', '-w', '500', address],
  )
}
