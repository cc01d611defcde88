/**
 * Who may use the local server. It listens on all interfaces, since a phone calls it after scanning the QR code; all
 * else is for programs of this computer and for the program's own pages. A web site in the user's browser also calls
 * from this computer: its `Origin` gives it away, or, when its own host name points here, the `Host`. For a picture or
 * a link the browser sends no `Origin`, but says that another site asks. It says so only to the loopback names,
 * so from this computer no other name is served.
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
  if (origin === undefined && (site === 'cross-site' || site === 'same-site')) return false
  if (origin !== undefined && origin !== OWN_ORIGIN && origin !== `http://${host}`) return false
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
