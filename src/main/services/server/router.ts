/** Finds the handler for each request and each new websocket of the local server. */
import type { IncomingMessage } from 'node:http'
import type { WebSocket } from 'ws'
import { ApplicationMananger } from '@/helper-programs/main/helper-hub'
import { MirroProcessManager } from '@/mirror/main/legacy-socket'
import { parseParams } from './query'
import { NOT_FOUND, RES_CODE, type Reply, type RequestRecord } from './reply'
import { asText, logRequest } from './request-log'
import { httpRequestHandlers } from './routes'

/** Device lists, which come so often that they would fill the log. */
export const FREQUENT_PATHS = new Set(['/queryAll', '/SSDPQueryAll'])

const NORMAL_CLOSE = 1000

function logArrival(type: 'http' | 'webSocket', params: RequestRecord) {
  if (FREQUENT_PATHS.has(params.pathname)) return
  logRequest(`[server-19199][router] requestType: ${type}, params: ${asText(params)}, ws: ${type === 'webSocket'}`)
}

/**
 * Always resolves with a reply, even when the handler fails. HttpServer turns the NOT_FOUND code
 * into the HTTP status 404; a FAILED reply still goes out with status 200, so callers must read
 * the code in the body.
 */
export async function routeHttp(params: RequestRecord, request: IncomingMessage): Promise<Reply | string> {
  logArrival('http', params)
  const handler = httpRequestHandlers.get(params.pathname)
  if (!handler) {
    logRequest(`[server-19199][router] ${params.pathname} err: 404 Not Found`)
    return NOT_FOUND
  }
  try {
    // Without this await a rejected promise would leave the function past the catch.
    return await handler(params, request)
  } catch (error) {
    logRequest(`[server-19199][router] http handler err: ${error}`)
    return { code: RES_CODE.FAILED, data: error }
  }
}

/**
 * Runs after the handshake is done, so a refusal can no longer be an HTTP status and takes the
 * form of a close with a reason. A malformed escape in the query makes parseParams throw, which
 * ends in the catch here.
 */
export function routeWebsocket(params: RequestRecord, connection: WebSocket) {
  logArrival('webSocket', params)
  try {
    if (params.pathname === '/') wsRootRoute(params, connection)
    else applicationManangerHandle(params, connection)
  } catch (error) {
    logRequest(`[server-19199][router] webSocket handler err: ${error}`)
    if (params.pathname !== '/') connection.close(NORMAL_CLOSE, '404 not found')
  }
}

function wsRootRoute({ queryStr }: RequestRecord, connection: WebSocket) {
  const query = parseParams(queryStr)
  logRequest(`[RequestHandlers][wsRootRoute] queryParams: ${JSON.stringify(query)}`)
  if (query.source === 'quorScreen') MirroProcessManager.getInstance().initWs(connection)
}

/** Every path but "/" is a helper program's, which registers at the hub. */
function applicationManangerHandle({ pathname, queryStr }: RequestRecord, connection: WebSocket) {
  // "/example" becomes "EXAMPLE", so the case of the path makes no difference to the hub.
  const moduleName = pathname.slice(1).toUpperCase()
  const query = parseParams(queryStr)
  logRequest(
    `[RequestHandlers][applicationManangerHandle] moduleName = ${moduleName} queryParams: ${JSON.stringify(query)}`,
  )
  // The hub gets the connection under its hashId. A missing or empty one is turned away with a
  // close.
  if (query.hashId) return ApplicationMananger.getInstance().addWs(query.hashId, connection, moduleName)
  logRequest('[applicationManangerHandle] websocket 404 not found')
  connection.close(NORMAL_CLOSE, '404 not found')
}
