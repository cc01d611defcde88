/**
 * Answers the requests of an embedded site. The main process fetches them, because only an answer of our own making can
 * lift the site's ban on frames and change its cookies.
 */
import type { Protocol } from 'devtools-protocol'
import { reachableAddress } from '../../cloud-address'
import type { DevtoolsSession } from '../devtools-pipe'
import { frameCookie } from './cookies'

const ANSWER_MS = 30_000

/** `fetch` has decoded the body, so what describes its encoding no longer holds. */
const DROPPED = ['x-frame-options', 'content-encoding', 'content-length', 'transfer-encoding']

/** Rejects when the site can't be reached; the request is then still held. */
export async function fetchForView(
  session: DevtoolsSession,
  { requestId, request, resourceType }: Protocol.Fetch.RequestPausedEvent,
) {
  const { url, method, headers, postDataEntries } = request
  // Our pages and the local services speak plain HTTP, and would take a request of this process for a local program's.
  if (!url.startsWith('https:')) throw new Error('The address is not for this view')
  const body = postDataEntries && Buffer.concat(postDataEntries.map(({ bytes = '' }) => Buffer.from(bytes, 'base64')))
  const signal = AbortSignal.timeout(ANSWER_MS)
  const response = await fetch(reachableAddress(url), { method, headers, body, signal, redirect: 'manual' })
  // A gateway's error page, often an empty one, would leave the user without a way on.
  if (resourceType === 'Document' && response.status >= 500) throw new Error(`The site answers ${response.status}`)
  const answer = {
    requestId,
    responseCode: response.status,
    responseHeaders: headersForFrame(response.headers),
    body: Buffer.from(await response.arrayBuffer()).toString('base64'),
  }
  // This fails when the page has moved on meanwhile, and then nobody needs the answer.
  await session.send('Fetch.fulfillRequest', answer).catch(() => {})
}

export function headersForFrame(headers: Headers): Protocol.Fetch.HeaderEntry[] {
  return [...headers].flatMap(([name, value]) => {
    if (DROPPED.includes(name)) return []
    if (name === 'set-cookie') return { name, value: frameCookie(value) }
    if (name === 'content-security-policy') return { name, value: value.replace(/frame-ancestors[^;,]*;?/gi, '') }
    return { name, value }
  })
}
