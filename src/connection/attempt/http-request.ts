/**
 * A request to a phone's own server. Some networks and security programs let one way of asking through and not another,
 * so each try goes three ways: the HTTP client, the page's fetch, and its old request object.
 */
import { errorText } from '@/base/common/error-text'
import { httpClient } from '../services/http-client'
import { logFrom } from '../log'

/**
 * Asks a URL through several transports in turn until one gives a usable answer. `httpRequest`
 * fills in the defaults, then loops over tries and, within each try, over `transports` in the
 * order they are written. The first answer is returned and ends both loops; a failure is only
 * remembered, and the last one is thrown when the tries run out. The transports share `read` for
 * the answer, and two of them share `bodyText` for the body.
 */
export interface RequestOptions {
  method?: string
  headers?: Record<string, string>
  /** In ms, for each transport in each try. */
  timeout?: number
  data?: unknown
  responseType?: 'json' | 'text'
  /** Ends the request at once. */
  signal?: AbortSignal
}

type Full = Required<Pick<RequestOptions, 'method' | 'timeout' | 'responseType'>> & RequestOptions
type Transport = (url: string, options: Full) => Promise<unknown>

const log = logFrom('common', 'httpRequest')

export async function httpRequest<T>(url: string, options: RequestOptions = {}, tries = 3): Promise<T> {
  // An empty method or response type also gets its default further down, because of `||`, while a
  // timeout of 0 stays 0.
  const { method, timeout = 5000, responseType, ...others } = options
  const full: Full = { ...others, method: method || 'POST', timeout, responseType: responseType || 'json' }
  let failure: unknown = '未知错误'
  // With the defaults a phone that never answers can hold the caller for 3 tries × 3 transports ×
  // 5000 ms, so 45 seconds. With `tries` at 0 the loop is skipped and the initial text is thrown.
  for (let attempt = 1; attempt <= tries; attempt++) {
    for (const [name, transport] of Object.entries(transports)) {
      // Stands outside the `try`, so an abort leaves the function. Inside, it would count as one
      // more failure and the next transport would start.
      full.signal?.throwIfAborted()
      try {
        const answer = await transport(url, full)
        log(`${name} ${url} done`)
        return answer as T
      } catch (error) {
        failure = error
        log(`${name} ${url} failed: ${errorText(error)}`)
      }
    }
    log(`url=${url},Number of failures=${attempt}}`)
  }
  throw failure
}

const transports: Record<string, Transport> = {
  async client(url, { responseType, ...options }) {
    const { status, data } = await (
      await httpClient()
    ).request<string>({
      url,
      ...options,
      responseType: 'text',
      transformResponse: (text) => text,
      // Lets each status through, so that a bad one is turned into the same error as in `fetch`
      // below.
      validateStatus: () => true,
    })
    // Only 200 will do here, while the other two transports take any status from 200 to 299. A 204
    // therefore fails here and is answered by `fetch`.
    if (status !== 200) throw statusError(status)
    return read(data, responseType)
  },

  async fetch(url, { method, headers, timeout, data, responseType, signal }) {
    // Kept apart from the caller's signal, so that the `catch` can tell a timeout from an abort by
    // the caller.
    const limit = AbortSignal.timeout(timeout)
    try {
      const response = await fetch(url, {
        method,
        headers,
        body: bodyText(method, data),
        cache: 'no-cache',
        credentials: 'same-origin',
        redirect: 'follow',
        referrerPolicy: 'no-referrer',
        signal: signal ? AbortSignal.any([signal, limit]) : limit,
      })
      if (!response.ok) throw statusError(response.status)
      return read(await response.text(), responseType)
    } catch (error) {
      throw limit.aborted ? 'timeout' : error
    }
  },

  requestObject: (url, { method, headers, timeout, data, responseType, signal }) =>
    new Promise((resolve, reject) => {
      const request = new XMLHttpRequest()
      // The status is 0 when no response came, so a broken connection rejects with "0:".
      const fail = () => reject(`${request.status}:${request.statusText}`)
      request.open(method, url)
      for (const [name, value] of Object.entries(headers ?? {})) request.setRequestHeader(name, value)
      request.timeout = timeout
      request.ontimeout = () => reject('timeout')
      request.onerror = fail
      request.onabort = fail
      request.onload = () => {
        if (request.status < 200 || request.status >= 300) return fail()
        // An exception thrown in this handler would not reach the promise, so a parse error has to
        // be passed to `reject` by hand.
        try {
          resolve(read(request.responseText, responseType))
        } catch (error) {
          reject(error)
        }
      }
      // A signal that is already aborted fires no event; `httpRequest` has checked for that just
      // before this call.
      signal?.addEventListener('abort', () => request.abort(), { once: true })
      request.send(bodyText(method, data))
    }),
}

const statusError = (status: number) => new Error(`request failed : response.status is ${status}`)

function read(text: string, responseType: 'json' | 'text'): unknown {
  return responseType === 'json' ? JSON.parse(text) : text
}

/** A GET request can't have a body. */
function bodyText(method: string, data: unknown): string | undefined {
  // `null` is data and is sent as the text "null"; only undefined means no body.
  return data === undefined || method.toUpperCase() === 'GET' ? undefined : JSON.stringify(data)
}
