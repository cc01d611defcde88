/** Finds the handler for each request and each new websocket of the local server. */
import type { IncomingMessage } from 'node:http'
import type { WebSocket } from 'ws'
import { commonLog } from '@/base/common/log'
import { ApplicationMananger } from '../helper-hub'
import { parseParams } from './query'
import { NOT_FOUND, RES_CODE, type Reply, type RequestRecord } from './reply'
import { httpRequestHandlers } from './routes'

/** Device lists, which come so often that they would fill the log. */
export const FREQUENT_PATHS = new Set(['/queryAll', '/SSDPQueryAll'])

const NORMAL_CLOSE = 1000
const MAX_LOGGED_BODY = 2000

function logRequest(type: 'http' | 'webSocket', params: RequestRecord) {
  if (FREQUENT_PATHS.has(params.pathname)) return
  const shown = JSON.stringify({ ...params, paramsStr: params.paramsStr.slice(0, MAX_LOGGED_BODY) })
  commonLog(`[server-19199][router] requestType: ${type}, params: ${shown}, ws: ${type === 'webSocket'}`)
}

export async function routeHttp(params: RequestRecord, request: IncomingMessage): Promise<Reply | string> {
  logRequest('http', params)
  const handler = httpRequestHandlers.get(params.pathname)
  if (!handler) {
    commonLog(`[server-19199][router] ${params.pathname} err: 404 Not Found`)
    return NOT_FOUND
  }
  try {
    return await handler(params, request)
  } catch (error) {
    commonLog(`[server-19199][router] http handler err: ${error}`)
    return { code: RES_CODE.FAILED, data: error }
  }
}

export function routeWebsocket(params: RequestRecord, connection: WebSocket) {
  logRequest('webSocket', params)
  try {
    if (params.pathname === '/') wsRootRoute(params, connection)
    else applicationManangerHandle(params, connection)
  } catch (error) {
    commonLog(`[server-19199][router] webSocket handler err: ${error}`)
    if (params.pathname !== '/') connection.close(NORMAL_CLOSE, '404 not found')
  }
}

/** Takes the mirroring program's own channel; the mirroring feature sets it. */
let takeMirrorChannel: ((connection: WebSocket) => void) | undefined

export function onMirrorChannel(take: (connection: WebSocket) => void) {
  takeMirrorChannel = take
}

function wsRootRoute({ queryStr }: RequestRecord, connection: WebSocket) {
  const query = parseParams(queryStr)
  commonLog(`[RequestHandlers][wsRootRoute] queryParams: ${JSON.stringify(query)}`)
  if (query.source === 'quorScreen') takeMirrorChannel?.(connection)
}

/** Every path but "/" is a helper program's, which registers at the hub. */
function applicationManangerHandle({ pathname, queryStr }: RequestRecord, connection: WebSocket) {
  const moduleName = pathname.slice(1).toUpperCase()
  const query = parseParams(queryStr)
  commonLog(
    `[RequestHandlers][applicationManangerHandle] moduleName = ${moduleName} queryParams: ${JSON.stringify(query)}`,
  )
  if (query.hashId) return ApplicationMananger.getInstance().addWs(query.hashId, connection, moduleName)
  commonLog('[applicationManangerHandle] websocket 404 not found')
  connection.close(NORMAL_CLOSE, '404 not found')
}
