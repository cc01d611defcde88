/**
 * A stand-in for the maker's servers: the account gateway with its QR-code scan, and the feedback service. It keeps the
 * requests that it gets, and any route can be told to answer otherwise. `startCloud` is for tests; run by itself it takes
 * a fixed port, and `npm run stand-in cloud` works it.
 */
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import {
  createServer,
  type IncomingHttpHeaders,
  type IncomingMessage,
  type Server,
  type ServerResponse,
} from 'node:http'
import type { AddressInfo } from 'node:net'
import { openControl, type Commands } from './control-route.ts'
import { LAPSED, QrGateway, TOO_MANY_REFRESHES } from './qr-gateway.ts'

export const CLOUD_PORT = 18_080

export interface CloudRequest {
  method: string
  path: string
  query: Record<string, string>
  headers: IncomingHttpHeaders
  /** The record that came as JSON, else the text. */
  body: unknown
}

/** What a route can be told to answer, in place of its usual reply. */
export const cloudAnswers = {
  /** The login is over, said by the reply. */
  expired: { body: { code: 401, msg: 'token expired' } },
  /** The same, said by the HTTP status. */
  unauthorized: { status: 401, body: { code: 401, msg: 'token expired' } },
  full: { body: { code: 23_000, msg: 'cloud space full' } },
  refused: { body: { code: 10_001, msg: 'refused' } },
  'too-many-refreshes': { body: { code: TOO_MANY_REFRESHES, msg: 'too many refreshes' } },
  'gateway-timeout': { status: 504, body: 'Gateway Timeout' },
  broken: { status: 500, body: 'Internal Server Error' },
  html: { body: '<!doctype html><title>Sign in to the network</title>' },
  rubbish: { body: '{"code":0,"da' },
  empty: { body: '' },
  /** Takes the request and never answers. */
  silence: {},
  /** Closes the connection. */
  gone: { status: -1 },
} satisfies Record<string, CloudAnswer>

export interface CloudAnswer {
  status?: number
  body?: unknown
  headers?: Record<string, string>
}

/** The signal tells that nobody waits for the reply any more. */
type Route = (request: CloudRequest, cloud: StandInCloud, left: AbortSignal) => unknown

/** Thrown by a route that has no data to give: the reply's code. */
class Refusal extends Error {
  readonly code: number

  constructor(code: number, message: string) {
    super(message)
    this.code = code
  }
}

/** Each gives the reply's data. */
const routes: Record<string, Route> = {
  '/account/getUserInfo': (_, { user }) => user,
  '/account/getUserCookie': (_, { cookies }) => cookies,
  '/account/logout': () => undefined,
  '/account/getTokenByQuorTokenAndOpenid': () => ({ token: randomUUID() }),
  '/account/getConfig': (_, cloud) => ({ config: cloud.config }),
  '/account/saveConfig': ({ body }, cloud) => void (cloud.config = (body as { config: string }).config),
  '/account/initAppConfig': () => undefined,
  '/scan/sid': (_, { qrGateway }) => qrGateway.takeTicket(),
  async '/scan/getPhone'({ body }, { qrGateway }, left) {
    const phone = await qrGateway.waitForPhone((body as { sid: string }).sid, left)
    if (!phone) throw new Refusal(LAPSED, 'not scanned')
    return phone
  },
  '/dict/single': () => [
    { id: 1, name: 'Connection' },
    { id: 2, name: 'Screen mirroring' },
  ],
  '/feedback/upload/pic': () => ({ id: randomUUID() }),
  '/feedback/add/new': () => ({ code: randomUUID().slice(0, 6), id: randomUUID() }),
  '/feedback/upload/log': () => undefined,
  '/feedback/upload/dump': () => undefined,
}

export async function startCloud(port = 0): Promise<StandInCloud> {
  const cloud = new StandInCloud()
  await cloud.start(port)
  return cloud
}

export class StandInCloud {
  port = 0
  /** Every request that came, in order. */
  readonly requests: CloudRequest[] = []
  user = { nickName: 'Ann', smallAvatar: '', userId: '1001', phone: '', email: 'a**n@mail.example', name: 'ann' }
  cookies = { quor_account_cookie_pexo_openid: 'ann', quor_account_cookie_pexo_quortoken: 'stand-in-token' }
  /** The account's settings in the web build: a JSON text. */
  config = ''
  readonly qrGateway = new QrGateway()
  readonly #told = new Map<string, CloudAnswer[]>()
  #server: Server | undefined

  get url(): string {
    return `http://127.0.0.1:${this.port}`
  }

  async start(port = this.port) {
    this.#server = createServer((request, response) => void this.#answer(request, response))
    this.#server.listen(port, '127.0.0.1')
    await once(this.#server, 'listening')
    this.port = (this.#server.address() as AddressInfo).port
  }

  /** The next requests of a route get these answers, one each. */
  tell(path: string, ...answers: CloudAnswer[]) {
    this.#told.set(path, [...(this.#told.get(path) ?? []), ...answers])
  }

  async stop() {
    this.#server?.closeAllConnections()
    this.#server?.close()
  }

  async #answer(incoming: IncomingMessage, response: ServerResponse) {
    allowPage(incoming, response)
    if (incoming.method === 'OPTIONS') return response.writeHead(204).end()
    const request = await read(incoming)
    this.requests.push(request)
    const left = new AbortController()
    response.on('close', () => left.abort())
    const answer = this.#told.get(request.path)?.shift() ?? (await this.#usual(request, left.signal))
    if (answer.status === -1) return incoming.socket.destroy()
    if (!('body' in answer)) return
    const isText = typeof answer.body === 'string'
    const type = isText ? 'text/html' : 'application/json'
    response.writeHead(answer.status ?? 200, { 'content-type': type, ...answer.headers })
    response.end(isText ? answer.body : JSON.stringify(answer.body))
  }

  async #usual(request: CloudRequest, left: AbortSignal): Promise<CloudAnswer> {
    const route = Object.hasOwn(routes, request.path) ? routes[request.path] : undefined
    if (!route) return { status: 404, body: 'Not Found' }
    try {
      return { body: { code: 0, data: await route(request, this, left), msg: '' } }
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      return { body: { code: error.code, msg: error.message } }
    }
  }
}

/** The program's pages are served from another origin, and send their cookies along. */
function allowPage({ headers }: IncomingMessage, response: ServerResponse) {
  response.setHeader('access-control-allow-origin', headers.origin ?? '*')
  response.setHeader('access-control-allow-credentials', 'true')
  response.setHeader('access-control-allow-methods', 'GET, POST, PUT, DELETE')
  response.setHeader('access-control-allow-headers', headers['access-control-request-headers'] ?? '')
}

async function read(request: IncomingMessage): Promise<CloudRequest> {
  const { pathname, searchParams } = new URL(request.url ?? '/', 'http://cloud')
  const text = Buffer.concat(await request.toArray()).toString()
  const isJson = request.headers['content-type']?.includes('json') && text
  return {
    method: request.method ?? 'GET',
    path: pathname,
    query: Object.fromEntries(searchParams),
    headers: request.headers,
    body: isJson ? JSON.parse(text) : text,
  }
}

function cloudCommands(cloud: StandInCloud): Commands {
  return {
    /** `tell /account/getUserInfo expired`: the next request of the route gets that answer. */
    tell(path = '', name = '') {
      const answer = Object.entries(cloudAnswers).find(([known]) => known === name)?.[1]
      if (!answer) throw new Error(`Answers: ${Object.keys(cloudAnswers).join(', ')}`)
      cloud.tell(path, answer)
    },
    /** A phone scans the QR code that is shown; by its name or address when there are several. */
    scan: (phone) => cloud.qrGateway.scanWith(phone),
    stop: () => cloud.stop(),
    start: () => cloud.start(),
    state: () => ({ requests: cloud.requests.slice(-20) }),
  }
}

if (import.meta.main) {
  const cloud = await startCloud(CLOUD_PORT)
  await openControl('127.0.0.1', CLOUD_PORT - 1, cloudCommands(cloud))
  console.log(`The cloud is at ${cloud.url}`)
}
