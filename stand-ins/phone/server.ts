/** One of the phone's servers: HTTP routes and websockets, over the network or over a cable's stream. */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { createServer as createPort, type AddressInfo, type Server as Port } from 'node:net'
import type { Duplex } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { WebSocketServer, type WebSocket } from 'ws'
import type { PhoneRequest, Reply } from './routes.ts'
import type { PhoneBehaviour } from './state.ts'

/** A page is of another origin: its browser asks first, and hides an answer that lacks these. */
const OPEN_TO_PAGES = { 'access-control-allow-origin': '*', 'access-control-allow-headers': 'content-type' }

export interface ServerWork {
  behaviour: PhoneBehaviour
  isOpenToPages: boolean
  answer(request: PhoneRequest): Reply
  accept(socket: WebSocket, path: string): void
}

export class PhoneServer {
  private http = createServer((request, response) => void this.reply(request, response))
  private websockets = new WebSocketServer({ noServer: true, maxPayload: 64 * 1024 * 1024 })
  private streams = new Set<Duplex>()
  private ports: Port[] = []
  private work: ServerWork

  constructor(work: ServerWork) {
    this.work = work
    this.http.on('upgrade', (request: IncomingMessage, stream: Duplex, head: Buffer) => {
      const { pathname } = new URL(request.url!, 'http://phone')
      // A websocket is refused with its route's status; the status 0 leaves it waiting.
      const refusal = this.work.behaviour.status[pathname]
      if (this.work.behaviour.silent || refusal === 0) return
      if (refusal) return void stream.end(`HTTP/1.1 ${refusal} Refused\r\n\r\n`)
      this.websockets.handleUpgrade(request, stream, head, (socket) => {
        socket.on('error', () => {})
        this.work.accept(socket, pathname)
      })
    })
  }

  /** Takes a connection from wherever it comes. */
  take(stream: Duplex) {
    this.streams.add(stream)
    stream.on('close', () => this.streams.delete(stream))
    stream.on('error', () => {})
    this.http.emit('connection', stream)
  }

  /** Opens a network port and gives its number. */
  async listen(host: string, port: number): Promise<number> {
    const opened = createPort((socket) => this.take(socket))
    await new Promise<void>((resolve, reject) => {
      opened.once('error', reject)
      opened.listen(port, host, resolve)
    })
    this.ports.push(opened)
    return (opened.address() as AddressInfo).port
  }

  /** Takes no more connections from the network; those that are there go on. */
  stopListening() {
    for (const port of this.ports.splice(0)) port.close()
  }

  /** Breaks every connection without a word. */
  drop() {
    for (const stream of this.streams) stream.destroy()
  }

  private async reply(incoming: IncomingMessage, response: ServerResponse) {
    // A sender that gives up in the middle of its body gets no answer.
    const request = await read(incoming).catch(() => undefined)
    if (!request) return
    const { behaviour, isOpenToPages } = this.work
    if (behaviour.delay) await wait(behaviour.delay)
    const { status = 200, headers, body } = this.work.answer(request)
    if (behaviour.silent) return
    response.writeHead((request.method !== 'OPTIONS' && behaviour.status[request.path]) || status, {
      'content-type': Buffer.isBuffer(body) ? 'application/octet-stream' : 'application/json',
      ...(isOpenToPages && OPEN_TO_PAGES),
      ...headers,
    })
    response.end(Buffer.isBuffer(body) ? body : JSON.stringify(body))
  }
}

async function read(incoming: IncomingMessage): Promise<PhoneRequest> {
  const url = new URL(incoming.url!, 'http://phone')
  const isText = /json|text/.test(incoming.headers['content-type'] ?? '')
  const text: Buffer[] = []
  let size = 0
  for await (const chunk of incoming as AsyncIterable<Buffer>) {
    size += chunk.length
    if (isText) text.push(chunk)
  }
  return {
    method: incoming.method!,
    path: url.pathname,
    query: Object.fromEntries(url.searchParams),
    token: incoming.headers.token as string | undefined,
    body: isText ? parse(Buffer.concat(text).toString()) : { size },
  }
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
