/** The client's lines in the page's log. Refusals and failures are always written, its steps only with `isDebug`. */
import { commonLog, messageText } from '@/base/common/log'
import { state } from './state'

const line = (items: unknown[]) => `[pulsa] ${items.map((item) => messageText('%s', [item])).join(' ')}`

export const log = {
  step: (...items: unknown[]) => void (state.debug && commonLog(line(items))),
  warn: (...items: unknown[]) => commonLog(line(items)),
  error: (...items: unknown[]) => commonLog(line(items), 'error'),
}
