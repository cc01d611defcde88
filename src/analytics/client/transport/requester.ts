/** `makeRequester`: HTTP requests with a time-out, whose reply counts only when it holds the expected fields. */
import { errorText } from '@/base/common/error-text'
import { log } from '../log'
import type { Fields } from '../records'

export const REQUEST_TIMEOUT = 10_000
export const TIME_OUT = 'time out'

export type Outcome = { isOk: true; reply: unknown } | { isOk: false; reason: string }

/** Never rejects. */
export type Requester = (address: string, method: string, data: string | Fields) => Promise<Outcome>

export const failure = (reason: string): Outcome => ({ isOk: false, reason })

/** The values are not escaped. @public */
export function formatObj2Query(fields: Fields): string {
  return Object.entries(fields)
    .map(([name, value]) => `${name}=${value}`)
    .join('&')
}

export function makeRequester(expected: Fields): Requester {
  return async (address, method, data) => {
    const isGet = method.toLowerCase() === 'get'
    const body = typeof data === 'string' ? data : JSON.stringify(data)
    const timeOut = new AbortController()
    const timer = setTimeout(() => timeOut.abort(), REQUEST_TIMEOUT)
    try {
      const response = await fetch(isGet ? `${address}?${formatObj2Query(Object(data))}` : address, {
        method,
        headers: { 'Content-Type': 'text/plain' },
        credentials: 'omit',
        signal: timeOut.signal,
        ...(!isGet && { body }),
      })
      const { status } = response
      return status >= 200 && status < 400 ? judge(await response.text(), expected) : wrongStatus(status)
    } catch {
      // A connection that fails has no status.
      return timeOut.signal.aborted ? failure(TIME_OUT) : wrongStatus(0)
    } finally {
      clearTimeout(timer)
    }
  }
}

function wrongStatus(status: number): Outcome {
  log.error('[fetch error]接口状态码错误:', status)
  return failure(`接口状态码错误:${status}`)
}

function judge(text: string, expected: Fields): Outcome {
  let reply: Fields | null
  try {
    reply = JSON.parse(text)
  } catch (error) {
    log.error('[fetch error]解析json出错:', error)
    return failure(`解析json出错:${errorText(error)}`)
  }
  const wrong = Object.keys(expected).find((name) => reply?.[name] !== expected[name])
  if (!wrong) return { isOk: true, reply }
  log.error(`[fetch error]接口${wrong}错误:`, reply?.[wrong])
  return failure(`接口错误:${text}`)
}
