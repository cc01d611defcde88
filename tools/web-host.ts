/** Plays the site that hosts the web build: the pages below /suite/, a front page, and the way to the cloud stand-in. */
import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { createServer, request, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { join } from 'node:path'
import { lookup } from 'mime-types'
import { SCREEN_WINDOW_PAGE } from '../stand-ins/screen-window.ts'

export const SUITE = '/suite/'

/** The prefixes that the real site forwards to its services, and `/cloud` for the servers with hosts of their own. */
const FORWARDED = /^(?:\/cloud(?=\/)|(?:\/suite)?(?=\/(?:note|album|clouddisk|calendar)-api\/))/

/** The program comes here when nobody is logged in. */
const FRONT_PAGE = `<!doctype html><meta charset="utf-8"><title>Tolvane</title><link rel="icon" href="${SUITE}logo.svg">
<body style="font: 16px system-ui; text-align: center; margin-top: 20vh">
<h1>Tolvane</h1><p><a href="/cloud/#/login">Sign in with the stand-in account</a></p>`

/** Runs before the build's own scripts. Nobody owns a host below ".example", so its requests go to the stand-in. */
const REDIRECT_PATH = '/to-stand-in.js'
const REDIRECT_SCRIPT = String.raw`{
  const local = (url) => (typeof url === 'string' ? url.replace(/^https?:\/\/[^/]+\.example(:\d+)?(?=\/)/, '/cloud') : url)
  const { fetch } = window
  const { open } = XMLHttpRequest.prototype
  window.fetch = (url, options) => fetch(local(url), options)
  const openWindow = window.open
  window.open = (url, ...rest) => openWindow(local(url), ...rest)
  XMLHttpRequest.prototype.open = function (method, url, ...rest) { open.call(this, method, local(url), ...rest) }
  const frame = Object.getOwnPropertyDescriptor(HTMLIFrameElement.prototype, 'src')
  Object.defineProperty(HTMLIFrameElement.prototype, 'src', { ...frame, set(url) { frame.set.call(this, local(url)) } })
}`

/** The screen window's messages are accepted by their origin, so the build is served with its stand-in's in place. */
const SCREEN_WINDOW_ORIGIN = /https:\/\/(\w+-)?screen\.tolvane\.example/g
const SCREEN_WINDOW_HOST = 'screen.localhost'

export async function hostWebBuild(folder: string, cloudUrl: string, port = 0): Promise<Server> {
  const server = createServer((incoming, response) => {
    const url = incoming.url ?? '/'
    const screenHost = `${SCREEN_WINDOW_HOST}:${incoming.socket.localPort}`
    if (incoming.headers.host === screenHost) return void response.end(SCREEN_WINDOW_PAGE)
    if (FORWARDED.test(url)) return forward(incoming, response, cloudUrl + url.replace(FORWARDED, ''))
    // The parser has resolved every "..", and the path isn't decoded afterwards.
    void content(folder, new URL(url, 'http://site').pathname, `http://${screenHost}`).then(
      ([type, body]) => response.writeHead(200, { 'content-type': type }).end(body),
      () => response.writeHead(404).end('Not Found'),
    )
  })
  await once(server.listen(port, '127.0.0.1'), 'listening')
  return server
}

async function content(
  folder: string,
  path: string,
  screenOrigin: string,
): Promise<[type: string, body: string | Buffer]> {
  if (path === '/') return ['text/html', FRONT_PAGE]
  if (path === REDIRECT_PATH) return ['text/javascript', REDIRECT_SCRIPT]
  if (!path.startsWith(SUITE)) throw new Error(`${path} is not served`)
  const file = join(folder, path.slice(SUITE.length), path.endsWith('/') ? 'index.html' : '')
  const type = lookup(file) || 'application/octet-stream'
  const bytes = await readFile(file)
  if (file.endsWith('.js')) return [type, String(bytes).replace(SCREEN_WINDOW_ORIGIN, screenOrigin)]
  if (type !== 'text/html') return [type, bytes]
  return [type, String(bytes).replace('<script', `<script src="${REDIRECT_PATH}"></script><script`)]
}

function forward(incoming: IncomingMessage, response: ServerResponse, url: string) {
  const outgoing = request(url, { method: incoming.method, headers: incoming.headers }, (answer) => {
    answer.on('error', () => response.destroy()).pipe(response.writeHead(answer.statusCode!, answer.headers))
  })
  outgoing.on('error', () => response.destroy())
  response.on('close', () => outgoing.destroy())
  incoming.pipe(outgoing)
}
