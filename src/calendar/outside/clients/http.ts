/** One plain request to a provider or to the relay. It carries nothing of the user's own account. */
import { sleep } from '@/base/common/sleep'

export type RequestHeaders = Record<string, string>

export const FORM_BODY = { 'Content-Type': 'application/x-www-form-urlencoded' }
export const JSON_BODY = { 'Content-Type': 'application/json' }

/** Long enough for a large calendar. A request without an end would hold up all later ones of its account. */
const ANSWER_MS = 120_000
/** After a larger piece of a reply the page gets to draw. */
const LARGE_CHUNK_BYTES = 100_000

/** `text()` decodes a reply of megabytes in one go, and the page stands still meanwhile. */
async function readText({ body }: Response): Promise<string> {
  if (!body) return ''
  const [reader, decoder] = [body.getReader(), new TextDecoder()]
  let text = ''
  for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
    text += decoder.decode(chunk.value, { stream: true })
    if (chunk.value.length > LARGE_CHUNK_BYTES) await sleep(0)
  }
  return text + decoder.decode()
}

/** Where a reply leads to. It may not take the credentials from an encrypted connection to a plain one. */
export const followed = (address: string, from: string) =>
  /^https:/i.test(from) ? address.replace(/^http:/i, 'https:') : address

/** The status is 0 when no whole answer came. */
export async function send(url: string, method: string, body: string | undefined, headers: RequestHeaders) {
  try {
    const response = await fetch(url, {
      method,
      body,
      headers,
      cache: 'no-store',
      signal: AbortSignal.timeout(ANSWER_MS),
    })
    return { status: response.status, text: await readText(response) }
  } catch {
    return { status: 0, text: '' }
  }
}
