/**
 * Answers the requests of an embedded site. The main process fetches them, because only an answer of our own making can
 * lift the site's ban on frames and change its cookies.
 */
import type { Protocol } from 'devtools-protocol'
import { isWebSite } from '../../../common/web-site'
import { reachableAddress } from '../../cloud-address'
import type { DevtoolsSession } from '../devtools-pipe'
import { frameCookie } from './cookies'

const ANSWER_MS = 30_000
const MOST_BYTES = 32 * 1024 * 1024

/**
 * Beside the site's own policy. Workers and sockets aren't held like other requests, and the local services, which speak
 * plain HTTP, would answer them.
 */
const ONLY_WEB_SITES = {
  name: 'content-security-policy',
  value: "default-src https: wss: data: blob: 'unsafe-inline' 'unsafe-eval'; form-action https:",
}

/** `fetch` has decoded the body, so what describes its encoding no longer holds. */
const DROPPED = ['x-frame-options', 'content-encoding', 'content-length', 'transfer-encoding']

/** Rejects when the site can't be reached; the request is then still held. */
export async function fetchForView(
  session: DevtoolsSession,
  { requestId, request, resourceType }: Protocol.Fetch.RequestPausedEvent,
) {
  const { url, method, headers, postDataEntries } = request
  // Our pages and the local services would take a request of this process for a local program's.
  if (!url.startsWith('https:') || !isWebSite(url)) throw new Error('The address is not for this view')
  const body = postDataEntries && Buffer.concat(postDataEntries.map(({ bytes = '' }) => Buffer.from(bytes, 'base64')))
  const signal = AbortSignal.timeout(ANSWER_MS)
  const response = await fetch(reachableAddress(url), { method, headers, body, signal, redirect: 'manual' })
  // A gateway's error page, often an empty one, would leave the user without a way on.
  if (resourceType === 'Document' && response.status >= 500) throw new Error(`The site answers ${response.status}`)
  const answer = {
    requestId,
    responseCode: response.status,
    responseHeaders: [...headersForFrame(response.headers), ONLY_WEB_SITES],
    body: (await bytesOf(response)).toString('base64'),
  }
  // This fails when the page has moved on meanwhile, and then nobody needs the answer.
  await session.send('Fetch.fulfillRequest', answer).catch(() => {})
}

async function bytesOf({ body }: Response): Promise<Buffer> {
  const chunks: Uint8Array[] = []
  let size = 0
  for await (const chunk of body ?? []) {
    size += chunk.length
    if (size > MOST_BYTES) throw new Error('The answer is too large')
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

export function headersForFrame(headers: Headers): Protocol.Fetch.HeaderEntry[] {
  return [...headers].flatMap(([name, value]) => {
    if (DROPPED.includes(name)) return []
    if (name === 'set-cookie') return { name, value: frameCookie(value) }
    if (name === 'content-security-policy') return { name, value: value.replace(/frame-ancestors[^;,]*;?/gi, '') }
    return { name, value }
  })
}
