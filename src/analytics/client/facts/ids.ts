/** The ids of the client, its session and its events. */
import { createRandom } from '@/base/random'
import { log } from '../log'
import type { EventRequest } from '../records'
import { state } from '../state'
import { getLocalStorage, setLocalStorage } from './storage'

const UID_KEY = '@pulsa_uid'
const SID_KEY = '@pulsa_sid'

export const randomHex = (length: number) => Array.from({ length }, () => createRandom(0, 16).toString(16)).join('')

export const uuid = () => `${Date.now()}_${randomHex(20)}`

export function addEventInfo(event: EventRequest) {
  const now = Date.now()
  event.addedInfo = { to: String(now), drt: now - state.loadTime, rid: uuid() }
}

export function clientId(): string {
  const stored = getLocalStorage(UID_KEY)
  if (stored) return stored
  const id = uuid()
  setLocalStorage(UID_KEY, id)
  return id
}

/** Activity doesn't prolong a session. */
export function sessionId(): string {
  try {
    const { value, expire } = JSON.parse(getLocalStorage(SID_KEY) ?? '{}') as { value: string; expire: number }
    if (expire > Date.now()) return value
  } catch (error) {
    log.warn('获取缓存sid出错', error)
  }
  const value = uuid()
  setLocalStorage(SID_KEY, { value, expire: Date.now() + state.cfg.local.configSessionCookieTimeout * 1000 })
  return value
}
