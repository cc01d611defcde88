/**
 * Who may use the local server. It listens on all interfaces, since a phone calls it after scanning the QR code; all
 * else is for programs of this computer. Any web page in the user's browser calls from this computer too, so browsers
 * may only ask whether the server runs, which is all that the program's own pages need. `Sec-Fetch-Site` gives a
 * browser away, even where it sends no `Origin`: for a picture, a link or a prefetch. A websocket has the `Origin` alone.
 * Browsers send `Sec-Fetch-Site` only to the loopback names, so from this computer no other name is served.
 */
import type { IncomingMessage } from 'node:http'
import { isIP } from 'node:net'
import { hostname } from 'node:os'
import { OWN_ORIGIN } from '@/platform/main/windows'

const STATUS_ROUTE = '/checkServerStatus'
const OPEN_TO_NETWORK = new Set(['/notifyConnection', STATUS_ROUTE])
const LOOPBACK_NAME = /^(localhost|127(\.\d{1,3}){3}|\[::1\])(:\d*)?$/i

export function isFromThisComputer({ socket }: IncomingMessage): boolean {
  // The address is undefined when the caller has already disconnected.
  const peer = socket.remoteAddress
  if (!peer) return false
  // A program that calls this computer by its network address calls from that address too.
  return peer === '::1' || /^(::ffff:)?127\./.test(peer) || peer === socket.localAddress
}

/** Websockets pass no `pathname`: none of them is open to the network. */
export function isAllowed(request: IncomingMessage, pathname = ''): boolean {
  const { host, origin, 'sec-fetch-site': site } = request.headers
  if (!isLocalName(host)) return false
  if (origin !== undefined && origin !== OWN_ORIGIN && origin !== `http://${host}`) return false
  // Our own origin proves nothing: some browsers ask the network's DNS for its name, and show what is served there.
  if (site !== undefined || origin === OWN_ORIGIN) return pathname === STATUS_ROUTE
  if (!isFromThisComputer(request)) return OPEN_TO_NETWORK.has(pathname)
  return !host || LOOPBACK_NAME.test(host) || pathname === STATUS_ROUTE
}

function isLocalName(host: string | undefined): boolean {
  // Browsers always send it, plain programs may not.
  if (!host) return true
  const name = host
    .toLowerCase()
    .replace(/:\d*$/, '')
    .replace(/^\[(.*)\]$/, '$1')
  return isIP(name) > 0 || name === 'localhost' || name.endsWith('.localhost') || name === hostname().toLowerCase()
}
