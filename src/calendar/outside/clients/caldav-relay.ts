/** The way to a CalDAV server. A page may not ask it directly, so the cloud's calendar service relays each request. */
import { getJsonParse } from '@/base/common/json'
import { ApiConfig } from '@/data/api-config'
import { PRINCIPAL_BODY } from '../common/caldav-bodies'
import { JSON_BODY, send, type RequestHeaders } from './http'

/** The server's reply, or its status; "0" when the relay has failed. */
export type Relayed = string | { errorCode: number | string }

const XML = 'application/xml'
const MULTISTATUS = 207

/** Rejects when the relay can't be reached. */
export async function getHttpData(url: string, method: string, body: string, header: RequestHeaders): Promise<Relayed> {
  const relay = `${ApiConfig.getInstance().currentRuntimeConfig.calendarApiUrl.replace(/\/$/, '')}/api/pc/calendar/getInfo`
  const contentType = header['Content-Type']
  const { status, text } = await send(
    relay,
    'POST',
    JSON.stringify({ url, body, method, header, contentType }),
    JSON_BODY,
  )
  if (!status) throw new Error('The CalDAV relay gives no answer')
  const { code = '0', data } = (status === 200 ? getJsonParse(text) : {}) as { code?: number; data?: unknown }
  return code === (contentType === XML ? MULTISTATUS : 200) && typeof data === 'string' ? data : { errorCode: code }
}

export const davHeaders = (authorization: string | null | undefined, depth: '0' | '1') => ({
  Depth: depth,
  Authorization: authorization ?? '',
  'Content-Type': XML,
})

/** The first request to a server, which also shows whether it takes the credentials. */
export function askPrincipal(server: string, authorization: string | null | undefined) {
  const url = server.includes('feishu') ? server : `${server}/.well-known/caldav`
  return getHttpData(url, 'PROPFIND', PRINCIPAL_BODY, davHeaders(authorization, '0'))
}
