/**
 * Whether an address of the network answers. Through the local server anyone may ask that, so questions about one
 * address share a ping, and only a few run at a time.
 */
import { pingIp } from '@/connection/main/reach'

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
