/**
 * Answers what pages ask of the program's own addresses, without any open port: the files of its pages, local files at
 * `localapp://`, and look-ups. It also lets the program's own pages read what phones and local services answer.
 */
import type { Protocol } from 'devtools-protocol'
import { readFile } from 'node:fs/promises'
import { extname, join, normalize, sep } from 'node:path'
import { COOKIE_HEADER } from '../../common/cookie-header'
import { FILE_ROUTE, isLocalAddress, readableAddress } from '../../common/local-address'
import { decode, encode } from '../../common/wire'
import { answerQuestion, type PageHandle } from '../channels'
import { reachableAddress } from '../cloud-address'
import { localFile, readRange, readToShow } from '../local-files'
import { OWN_ORIGIN } from '../windows'
import type { DevtoolsSession } from './devtools-pipe'
import { ASK_PATH } from './start-script'

type Paused = Protocol.Fetch.RequestPausedEvent
type Header = Protocol.Fetch.HeaderEntry
type Reply = (status: number, body?: Uint8Array | string, type?: string, more?: Header[]) => Promise<unknown>

const FOREIGN = 'http*'
const OWN_FILES = OWN_ORIGIN + FILE_ROUTE
const BYTES = 'application/octet-stream'

/** A local file is only ever data. As a document, script or worker it would run with the rights of our own pages. */
const DATA_REQUESTS: Protocol.Network.ResourceType[] = ['Image', 'Media', 'Font', 'XHR', 'Fetch']

/** The requests that the browser pauses for us. Scripts' requests pause twice: for the preflight, and at the response. */
const HELD: Protocol.Fetch.RequestPattern[] = [
  { urlPattern: `${OWN_ORIGIN}/*` },
  { urlPattern: 'localapp:*' },
  // A framed page of a web site whose address isn't set yet comes from the cloud stand-in.
  { urlPattern: 'https://*.example/*', resourceType: 'Document' },
  ...(['XHR', 'Fetch'] as const).flatMap((resourceType) => [
    { urlPattern: FOREIGN, resourceType },
    { urlPattern: FOREIGN, resourceType, requestStage: 'Response' as const },
  ]),
]

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.mp4': 'video/mp4',
  '.mp3': 'audio/mpeg',
  '.pdf': 'application/pdf',
  '.wasm': 'application/wasm',
}

export interface OwnPagesOptions {
  /** The built pages. */
  folder: string
  sender: PageHandle
  /** Whether the frame shows one of the program's own pages at this moment. */
  isOwnFrame(frameId: string): boolean
  /**
   * Awaited before a document is sent: a page may request it while its session is still being set up. Nothing that is
   * sent to the page later may be part of it, since the browser would answer that only once the document has arrived.
   */
  prepared: Promise<unknown>
}

export function serveOwnPages(session: DevtoolsSession, options: OwnPagesOptions): Promise<unknown> {
  const ownRedirects = new Set<string>()
  session.on('Fetch.requestPaused', (paused) => {
    answer(session, paused, options, ownRedirects)
      .catch(() => session.send('Fetch.failRequest', { requestId: paused.requestId, errorReason: 'Failed' }))
      // This fails when the page has closed meanwhile, and then nobody needs the answer.
      .catch(() => {})
  })
  return session.send('Fetch.enable', { patterns: HELD })
}

async function answer(
  session: DevtoolsSession,
  paused: Paused,
  options: OwnPagesOptions,
  /** The requests that were sent on to a local file here. */
  ownRedirects: Set<string>,
) {
  const { folder, sender, isOwnFrame, prepared } = options
  const { requestId, request } = paused
  const reply: Reply = (responseCode, body = '', type = 'text/plain', more = []) =>
    session.send('Fetch.fulfillRequest', {
      requestId,
      responseCode,
      responseHeaders: [{ name: 'content-type', value: type }, ...more],
      body: Buffer.from(body).toString('base64'),
    })

  if (request.url.startsWith('localapp:') || request.url.startsWith(OWN_FILES)) {
    // A web site may answer the request for a picture with the address of a local file.
    const isOwnAddress = !paused.redirectedRequestId || ownRedirects.delete(paused.redirectedRequestId)
    const isAllowed = isOwnAddress && isOwnFrame(paused.frameId) && DATA_REQUESTS.includes(paused.resourceType)
    if (!isAllowed) return reply(403)
    // The browser accepts parts of a file only from an HTTP address.
    if (paused.resourceType !== 'Media' || !isLocalAddress(request.url)) return answerWithLocalFile(request, reply)
    ownRedirects.add(requestId)
    return reply(307, '', 'text/plain', [{ name: 'location', value: OWN_ORIGIN + readableAddress(request.url) }])
  }
  if (request.url.startsWith(`${OWN_ORIGIN}/`)) {
    const path = decodeURIComponent(new URL(request.url).pathname)
    if (path === ASK_PATH)
      return isOwnRequest(request) ? reply(200, lookUp(sender, request.postData ?? '')) : reply(403)
    const file = normalize(join(folder, path))
    const bytes = file.startsWith(folder + sep) ? await readFile(file).catch(() => undefined) : undefined
    if (paused.resourceType === 'Document') await prepared
    return bytes ? reply(200, bytes, typeOf(file)) : reply(404, `${path} is missing`)
  }
  if (paused.resourceType === 'Document') {
    return session.send('Fetch.continueRequest', { requestId, url: reachableAddress(request.url) })
  }
  return passOn(session, paused)
}

async function answerWithLocalFile(request: Protocol.Network.Request, reply: Reply) {
  const file = localFile(request.url.replace(OWN_FILES, 'localapp://'))
  const type = TYPES[extname(file).toLowerCase()] ?? ((await import('mime-types')).lookup(file) || BYTES)
  const range = header(request, 'range')
  if (!range) {
    const bytes = await readToShow(file)
    return bytes ? reply(200, bytes, type, allowed(OWN_ORIGIN)) : reply(404, 'not Found')
  }
  const part = await readRange(file, range).catch(() => undefined)
  if (!part) return reply(404, 'not Found')
  return reply(part.bytes.length ? 206 : 416, part.bytes, type, [
    { name: 'content-range', value: part.contentRange },
    { name: 'content-length', value: String(part.bytes.length) },
    { name: 'accept-ranges', value: 'bytes' },
  ])
}

/** A request to another server. Only the program's own pages get CORS headers added to its response. */
function passOn(session: DevtoolsSession, { requestId, request, responseStatusCode, responseHeaders }: Paused) {
  const isAnswer = responseStatusCode !== undefined
  if (!isOwnRequest(request)) {
    return isAnswer
      ? session.send('Fetch.continueResponse', { requestId })
      : session.send('Fetch.continueRequest', { requestId })
  }
  if (request.method === 'OPTIONS') {
    return session.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: 204,
      responseHeaders: [
        ...allowed(OWN_ORIGIN),
        { name: 'access-control-allow-methods', value: header(request, 'access-control-request-method') ?? '*' },
        { name: 'access-control-allow-headers', value: header(request, 'access-control-request-headers') ?? '*' },
      ],
    })
  }
  if (!isAnswer) {
    const changes = { url: reachableAddress(request.url), headers: withCookies(request) }
    return session.send('Fetch.continueRequest', { requestId, ...changes })
  }
  const others = (responseHeaders ?? []).filter(({ name }) => !/^access-control-(allow|expose)/i.test(name))
  return session.send('Fetch.continueResponse', {
    requestId,
    responseCode: responseStatusCode,
    responseHeaders: [...others, ...allowed(OWN_ORIGIN), { name: 'access-control-expose-headers', value: '*' }],
  })
}

/** Undefined when the page has sent no cookies of its own, which leaves the headers as they are. */
function withCookies(request: Protocol.Network.Request): Header[] | undefined {
  const cookies = header(request, COOKIE_HEADER)
  if (!cookies) return undefined
  const others = Object.entries(request.headers).filter(
    ([name]) => !['cookie', COOKIE_HEADER].includes(name.toLowerCase()),
  )
  return [...others.map(([name, value]) => ({ name, value: String(value) })), { name: 'Cookie', value: cookies }]
}

const allowed = (origin: string): Header[] => [
  { name: 'access-control-allow-origin', value: origin },
  { name: 'access-control-allow-credentials', value: 'true' },
]

const isOwnRequest = (request: Protocol.Network.Request) => header(request, 'origin') === OWN_ORIGIN

function header({ headers }: Protocol.Network.Request, name: string): string | undefined {
  const key = Object.keys(headers).find((key) => key.toLowerCase() === name)
  return key === undefined ? undefined : String(headers[key])
}

function lookUp(sender: PageHandle, text: string): string {
  try {
    const { question, args } = decode(text) as { question: string; args: unknown[] }
    return encode({ answer: answerQuestion(sender, question, args) })
  } catch (error) {
    return encode({ error: error instanceof Error ? error : new Error(String(error)) })
  }
}

const typeOf = (file: string) => TYPES[extname(file).toLowerCase()] ?? BYTES
