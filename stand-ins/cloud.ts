/**
 * A stand-in for the maker's servers: each service is a file in `cloud/`. It keeps the
 * requests that it gets, and any route can be told to answer otherwise. `startCloud` is for tests; run by itself it takes
 * a fixed port, and `npm run stand-in cloud` works it.
 */
import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { PORTS } from '../src/base/common/ports.ts'
import { appPaths } from '../src/platform/main/app-paths.ts'
import { openControl, type Commands } from './control-route.ts'
import { AccountService } from './cloud/account.ts'
import { CloudDisk } from './cloud/cloud-disk.ts'
import { AlbumService } from './cloud/album.ts'
import { AnalyticsService } from './cloud/analytics.ts'
import { CaldavService } from './cloud/caldav.ts'
import { CalendarService } from './cloud/calendar.ts'
import { FeedbackService } from './cloud/feedback.ts'
import { CloudDocuments } from './cloud/documents.ts'
import { NotesService } from './cloud/notes.ts'
import { GoogleCalendar } from './cloud/google-calendar.ts'
import { GraphCalendar } from './cloud/graph-calendar.ts'
import { QrGateway, TOO_MANY_REFRESHES } from './cloud/qr-gateway.ts'
import { UpdateFeed } from './cloud/update-feed.ts'
import {
  RawAnswer,
  Refusal,
  type CloudAnswer,
  type CloudRequest,
  type CloudService,
  type Route,
} from './cloud/service.ts'
import { endWhereTaken } from './taken-port.ts'

/** What a route can be told to answer, in place of its usual reply. */
export const cloudAnswers = {
  /** An expired login, reported in the reply's code. */
  expired: { body: { code: 401, msg: 'token expired' } },
  /** An expired login, reported by the HTTP status. */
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

/**
 * Port 0 lets the system pick a free port, so several clouds can run side by side. The promise
 * resolves once the server listens, so `url` is ready to use.
 */
export async function startCloud(port = 0): Promise<StandInCloud> {
  const cloud = new StandInCloud()
  await cloud.start(port)
  return cloud
}

/**
 * One HTTP server in front of all the services. A request is read and recorded, then gets the next
 * answer told for its path, or else what the matching service's route returns. The services keep
 * their state in memory, so it outlives `stop` and `start` on the same object.
 */
export class StandInCloud {
  port = 0
  /** Every request that came, in order. */
  readonly requests: CloudRequest[] = []
  // Each property that has routes is served.
  readonly account = new AccountService(() => this.url)
  /**
   * Takes a function and not a string, since `port` is still 0 while the fields are built and gets
   * its real value in `start`.
   */
  readonly disk = new CloudDisk(() => this.url)
  readonly album = new AlbumService(() => this.url)
  readonly analytics = new AnalyticsService()
  readonly calendar = new CalendarService()
  readonly caldav = new CaldavService()
  readonly google = new GoogleCalendar()
  readonly graph = new GraphCalendar()
  readonly feedback = new FeedbackService()
  readonly documents = new CloudDocuments()
  /**
   * Shares the instance above, so `documents` has to be declared before this field.
   */
  readonly notes = new NotesService(this.documents)
  readonly qrGateway = new QrGateway()
  readonly updates = new UpdateFeed()

  /**
   * Answers waiting for each path, first in, first out. A path whose list has run empty is served
   * as usual again.
   */
  private readonly told = new Map<string, CloudAnswer[]>()
  private server: Server | undefined

  get url(): string {
    return `http://127.0.0.1:${this.port}`
  }

  /**
   * Finds the services among the object's own properties, so a new one needs no registration. The
   * getters live on the prototype and are not visited, which keeps this one from calling itself.
   * The `?.` is for `server`, which is undefined before the first start.
   */
  get services(): CloudService[] {
    return Object.values(this).filter((value) => value?.routes)
  }

  /**
   * Without an argument a second start listens on the port of the first, so addresses handed out
   * earlier hold good again.
   */
  async start(port = this.port) {
    this.server = createServer((request, response) => void this.answer(request, response))
    this.server.listen(port, '127.0.0.1')
    await once(this.server, 'listening')
    // Read back from the server, because a requested port of 0 has by now become a real one.
    this.port = (this.server.address() as AddressInfo).port
  }

  /** The next requests of a route get these answers, one each. */
  tell(path: string, ...answers: CloudAnswer[]) {
    // Adds to what is waiting: after `tell(path, full, refused)` the first request gets `full`,
    // the second `refused`, and the third the usual reply.
    this.told.set(path, [...(this.told.get(path) ?? []), ...answers])
  }

  async stop() {
    this.server?.closeAllConnections()
    this.server?.close()
  }

  private async answer(incoming: IncomingMessage, response: ServerResponse) {
    // Set before anything can answer, so that error replies carry these headers too. Without them
    // a page could not read the reply.
    allowPage(incoming, response)
    // A preflight ends here: it is not recorded and uses up none of the told answers.
    if (incoming.method === 'OPTIONS') return response.writeHead(204).end()
    const request = await read(incoming).catch(() => undefined)
    // The caller broke off in the middle of its body.
    if (!request) return
    // Recorded before the answer is chosen, so requests met with silence or a closed connection
    // are listed as well.
    this.requests.push(request)
    const left = new AbortController()
    // Tells a route that is still waiting that its caller has gone. The event also follows a
    // finished answer, when the route has already returned.
    response.on('close', () => left.abort())
    const told = this.told.get(request.path)?.shift()
    // A told answer normally keeps the route from running, so nothing changes in the service. With
    // `isCarriedOut` the route does its work and its result is dropped, as when a reply is lost on
    // the way.
    const usual = !told || told.isCarriedOut ? await this.usual(request, left.signal) : undefined
    const answer = told ?? usual!
    // Has to come before the check for a body: `gone` has none and would otherwise be taken for
    // silence.
    if (answer.status === -1) return incoming.socket.destroy()
    // Tests for the key and not the value, since `empty` has a body of '' that must be sent.
    if (!('body' in answer)) return
    const [type, content] = encode(answer.body)
    // The answer's own headers come last, so the avatar's `image/png` replaces the
    // `application/octet-stream` that `encode` gives for bytes.
    response.writeHead(answer.status ?? 200, { 'content-type': type, ...answer.headers })
    response.end(content)
  }

  private async usual(request: CloudRequest, left: AbortSignal): Promise<CloudAnswer> {
    const [route, service] = this.route(request.path) ?? []
    if (!route) return { status: 404, body: 'Not Found' }
    // Checked before the route runs, so a request without a valid login changes nothing in the
    // service.
    if (service?.needsLogin && !this.account.admits(request)) return cloudAnswers.expired
    try {
      const data = await route(request, left)
      // Plain data is wrapped with code 0. A route that returns nothing yields
      // `{"code":0,"msg":""}`, since JSON leaves out undefined fields.
      return data instanceof RawAnswer ? data.answer : { body: { code: 0, data, msg: '' } }
    } catch (error) {
      // A refusal is an ordinary reply with HTTP status 200; the caller learns of it from the code
      // in the body.
      if (error instanceof Refusal) return { body: { code: error.code, msg: error.message } }
      console.error(`${request.path} failed:`, error)
      return cloudAnswers.broken
    }
  }

  private route(path: string): [Route, CloudService] | undefined {
    const routes = this.services.flatMap((service) =>
      Object.entries(service.routes).map(([served, route]) => ({ served, route, service })),
    )
    const exact = routes.find(({ served }) => served === path)
    const found = exact ?? routes.find(({ served }) => served.endsWith('/*') && path.startsWith(served.slice(0, -1)))
    return found && [found.route, found.service]
  }
}

function encode(body: unknown): [type: string, content: string | Uint8Array] {
  // Must come first, or bytes would be written out as JSON.
  if (body instanceof Uint8Array) return ['application/octet-stream', body]
  return typeof body === 'string' ? ['text/html; charset=utf-8', body] : ['application/json', JSON.stringify(body)]
}

/** The program's pages are served from another origin, and send their cookies along. */
function allowPage({ headers }: IncomingMessage, response: ServerResponse) {
  // Browsers reject '*' for requests with credentials, so the caller's origin is echoed. The same
  // holds for the methods and headers below, which repeat what the preflight asked for.
  response.setHeader('access-control-allow-origin', headers.origin ?? '*')
  response.setHeader('access-control-allow-credentials', 'true')
  response.setHeader('access-control-allow-methods', headers['access-control-request-method'] ?? '')
  response.setHeader('access-control-allow-headers', headers['access-control-request-headers'] ?? '')
}

async function read(request: IncomingMessage): Promise<CloudRequest> {
  // The base merely makes the relative request address parseable; its host is not used.
  const { pathname, searchParams } = new URL(request.url ?? '/', 'http://cloud')
  const bytes = Buffer.concat(await request.toArray())
  // `bytes` stays beside the decoded `body` because uploads and encrypted reports are read from
  // the raw form.
  return {
    method: request.method ?? 'GET',
    path: pathname,
    query: Object.fromEntries(searchParams),
    headers: request.headers,
    body: decode(bytes, request.headers['content-type']),
    bytes,
  }
}

function decode(bytes: Buffer, type = ''): unknown {
  if (/^(?:application\/octet-stream|image|video|audio)/.test(type)) return undefined
  const text = bytes.toString()
  try {
    // JSON that does not parse is kept as text, so an empty JSON body becomes '' and the request
    // is still recorded and answered.
    return type.includes('json') ? JSON.parse(text) : text
  } catch {
    return text
  }
}

function cloudCommands(cloud: StandInCloud): Commands {
  return {
    /** `tell /account/getUserInfo expired [lost]`: the next request gets that answer; "lost": though it is carried out. */
    tell(path = '', name = '', lost = '') {
      const answer = Object.entries(cloudAnswers).find(([known]) => known === name)?.[1]
      if (!answer) throw new Error(`Answers: ${Object.keys(cloudAnswers).join(', ')}`)
      cloud.tell(path, { ...answer, isCarriedOut: lost === 'lost' })
    },
    ...Object.assign({}, ...cloud.services.map(({ commands }) => commands)),
    stop: () => cloud.stop(),
    start: () => cloud.start(),
    // Shows the last twenty requests, with the number of bytes in place of the bytes themselves.
    state: () => ({
      requests: cloud.requests.slice(-20).map((request) => ({ ...request, bytes: request.bytes.length })),
    }),
  }
}

if (import.meta.main) {
  const cloud = await startCloud(PORTS.cloudStandIn).catch(endWhereTaken)
  // Run by itself, the cloud treats a browser without a token as signed out, so that the login can
  // be tried.
  cloud.account.presumedToken = undefined
  cloud.updates.keepOfferIn(join(appPaths.appData, 'brolane', 'stand-in-release'))
  // The control route listens one port below the cloud, so that port must be free as well.
  await openControl('127.0.0.1', PORTS.cloudStandIn - 1, cloudCommands(cloud))
  console.log(`The cloud is at ${cloud.url}`)
}
