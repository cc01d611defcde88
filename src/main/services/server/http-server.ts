/**
 * `HttpServer`: the local HTTP and websocket server, this program's door for the maker's local services, the phone and
 * the native helper programs. The main process makes it anew whenever the main window's page is mounted.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { Socket } from 'node:net'
import type { Duplex } from 'node:stream'
import { setTimeout as delay } from 'node:timers/promises'
import { WebSocketServer } from 'ws'
import { PORTS } from '@/base/common/ports'
import { commonLog } from '@/base/common/log'
import { readBody } from './body'
import { isAllowed, isFromThisComputer } from './callers'
import { NOT_FOUND, RES_CODE, type RequestRecord } from './reply'
import { logRequest } from './request-log'
import { FREQUENT_PATHS, routeHttp, routeWebsocket } from './router'

const PORT_RETRY_MS = 10_000
const STOP_MS = 500
/** Longer than any route takes, so connections still open after this are closed by force. */
const LAST_ANSWERS_MS = 40_000

/** A request must have arrived whole within this time; its headers have a shorter limit. */
const REQUEST_MS = 30_000
const HEADERS_MS = 10_000
const MAX_BODY_BYTES = 32 * 1024 * 1024
/** The routes that are open to the network take their parameters in the query. */
const MAX_NETWORK_BODY_BYTES = 64 * 1024
const MAX_NETWORK_SOCKETS = 64
const MAX_FRAME_BYTES = 64 * 1024 * 1024

const NOT_A_WEBSOCKET =
  'HTTP/1.1 500 not Web Socket Protocol\r\nUpgrade: Unkonw\r\nConnection: Upgrade\r\n\r\nnot webSocket'
const REFUSED = 'HTTP/1.1 404 Not Found\r\nConnection: close\r\n\r\n'

export class HttpServer {
  m_Server?: Server
  m_bIsDisposed = false
  /** How often a taken port is tried again, in the whole life of the program. */
  restartCount = 6

  constructor(
    private readonly port = PORTS.localServer,
    private readonly retryMs = PORT_RETRY_MS,
  ) {}

  CreateHttpServer() {
    this.m_bIsDisposed = false
    if (this.m_Server) stopListening(this.m_Server)
    const server = createServer({ requestTimeout: REQUEST_MS, headersTimeout: HEADERS_MS, requireHostHeader: false })
    server.on('request', (request, response) => void ListenToRequest(request, response))
    server.on('upgrade', ServerUpgradeHandler)
    server.on('connection', limitNetworkSockets())
    server.on('error', (error: NodeJS.ErrnoException) => {
      commonLog(`server error: ${JSON.stringify(error)}`)
      if (error.code === 'EADDRINUSE') this.tryPortAgain(server)
    })
    this.m_Server = server
    server.listen(this.port)
    commonLog('Successfully start the http server')
  }

  /** Stops listening at once, so that the next server finds the port free. Websockets that are open stay open. */
  async DestoryHttpServer(): Promise<void> {
    if (this.m_bIsDisposed || !this.m_Server) return
    this.m_bIsDisposed = true
    stopListening(this.m_Server)
    commonLog('Successfully stop the http server')
    await delay(STOP_MS)
  }

  private tryPortAgain(server: Server) {
    commonLog('port in use')
    if (this.restartCount <= 0) return
    const retry = () => {
      if (this.m_Server !== server || this.m_bIsDisposed) return
      commonLog(`server restart count: ${this.restartCount}`)
      this.restartCount--
      server.close()
      server.listen(this.port)
    }
    setTimeout(retry, this.retryMs).unref()
  }
}

/** The main process's one server. */
export const httpServer = new HttpServer()

function stopListening(server: Server) {
  server.close()
  setTimeout(() => server.closeAllConnections(), LAST_ANSWERS_MS).unref()
}

/** Limits connections from the network, so that local programs can always connect. */
function limitNetworkSockets() {
  let open = 0
  return (socket: Socket) => {
    if (isFromThisComputer({ socket } as IncomingMessage)) return
    if (open >= MAX_NETWORK_SOCKETS) return void socket.destroy()
    open++
    socket.once('close', () => open--)
  }
}

const pathOf = (url: string) => url.split('?')[0]!

function recordOf({ url = '', method = '' }: IncomingMessage, paramsStr = ''): RequestRecord {
  return { pathname: pathOf(url), method, queryStr: url, paramsStr }
}

function logRefusal({ url, headers, socket }: IncomingMessage) {
  const { host, origin } = headers
  logRequest(`[server]refused: ${JSON.stringify({ url, host, origin, peer: socket.remoteAddress })}`)
}

async function ListenToRequest(request: IncomingMessage, response: ServerResponse) {
  request.on('error', (error) => logRequest(`[ListenToRequest][req-error] error: ${error}`))
  const pathname = pathOf(request.url ?? '')
  if (!isAllowed(request, pathname)) {
    logRefusal(request)
    return answer(response, 404, JSON.stringify(NOT_FOUND), 'application/json', true)
  }
  try {
    const maxBytes = isFromThisComputer(request) ? MAX_BODY_BYTES : MAX_NETWORK_BODY_BYTES
    const result = await routeHttp(recordOf(request, await readBody(request, maxBytes)), request)
    const isText = typeof result === 'string'
    const body = isText ? result : JSON.stringify(result)
    const status = !isText && result.code === RES_CODE.NOT_FOUND ? 404 : 200
    answer(response, status, body, isText ? 'text/plain' : 'application/json')
    if (!FREQUENT_PATHS.has(pathname)) {
      logRequest(`[HttpServer][ListenToRequest][req-end](${pathname}) res content: ${body}`)
    }
  } catch (error) {
    logRequest(`[ListenToRequest][req-end] error: ${error}`)
    answer(response, 500, String(error), 'text/plain', true)
  }
}

function answer(response: ServerResponse, status: number, body: string, type: string, isLast = false) {
  if (response.headersSent || response.destroyed) return
  if (isLast) response.setHeader('Connection', 'close')
  response.statusCode = status
  response.setHeader('Content-type', type)
  response.end(body)
}

const websockets = new WebSocketServer({ noServer: true, clientTracking: false, maxPayload: MAX_FRAME_BYTES })
websockets.on('wsClientError', (_error, socket) => {
  logRequest('[server]upgrade not webSocket')
  socket.end(NOT_A_WEBSOCKET)
})

function ServerUpgradeHandler(request: IncomingMessage, socket: Duplex, head: Buffer) {
  logRequest(`[server]upgrade url: ${request.url}`)
  socket.on('error', (error) => logRequest(`[server]upgrade error: ${error}`))
  if (!isAllowed(request)) {
    logRefusal(request)
    return void socket.end(REFUSED)
  }
  websockets.handleUpgrade(request, socket, head, (connection) => {
    // Broken frames end in this event; without a listener they would end the program.
    connection.on('error', (error) => logRequest(`[server]websocket error: ${error}`))
    routeWebsocket(recordOf(request), connection)
  })
}
