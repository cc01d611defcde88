/** The log lines about single requests. Anybody in the network may send these in floods. */
import { limitedLog } from '@/base/main/limited-log'
import type { RequestRecord } from './reply'

const MAX_LOGGED_BODY = 2000

export const logRequest = limitedLog()

export function asText(params: RequestRecord): string {
  return JSON.stringify({ ...params, paramsStr: params.paramsStr.slice(0, MAX_LOGGED_BODY) })
}
