/**
 * Requests to the maker's local connect service, the native program that does the radio and network work of finding and
 * linking devices.
 */
import { errorText } from '@/base/common/error-text'
import { frame, IsJson, readFrame } from '@/protocol/common/local-framing'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { logFrom } from '../log'

const TIMEOUT_MS = 80_000

/** The time-out of requests that wait for the user to act on the phone. */
export const LINK_TIMEOUT_MS = 600_000

export interface ServiceAnswer<Data = unknown> {
  /** 0 for success, else one of the service's negative codes. A reply without it is malformed. */
  error?: number
  data?: Data
  error_message?: string
  /** The service's own steps of a connect attempt. */
  connection_steps?: string
  [more: string]: unknown
}

/** Sends a frame and returns the reply's payload, or "" when there is none. */
export async function HttpPost(url: string, body: string, timeout = TIMEOUT_MS): Promise<string> {
  return readFrame(await inTime(post(url, body), timeout))
}

async function post(url: string, body: string): Promise<string> {
  const request = fetch(url, { method: 'POST', headers: { 'Content-Type': 'text/plain' }, body })
  const response = await request.catch((cause) => {
    throw new Error('服务器异常', { cause })
  })
  return response.text()
}

/** A late reply is dropped. */
function inTime<T>(reply: Promise<T>, timeout: number): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('网络超时')), timeout)
    reply.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}

interface Asking {
  timeout?: number
  /** The service's first port when absent. */
  url?: string
  /** How the program names itself; some events go without a name. */
  app?: 'halvorn' | 'brolane' | ''
}

/** Sends an event and returns the parsed reply; undefined when it can't be parsed. */
export async function askConnectService<Data = unknown>(
  event: string,
  args: unknown[] = [],
  { timeout, url = ConnectionConstants.DUNMERE_SERVER_URL, app = 'brolane' }: Asking = {},
): Promise<ServiceAnswer<Data> | undefined> {
  const request = JSON.stringify({ event, app: app || undefined, args })
  return readAnswer<Data>(await HttpPost(url, frame(request), timeout))
}

/** Sends an event whose answer, or failure, is only logged. */
export async function tellConnectService(event: string, args?: unknown[], asking?: Asking) {
  const log = logFrom('connect-service', event)
  try {
    log(`res: ${JSON.stringify(await askConnectService(event, args, asking))}`)
  } catch (error) {
    log(`error,maybe http server has been down: ${errorText(error)}`)
  }
}

/** The next device that the user connects waits for the answer. */
const CANCEL_TIMEOUT_MS = 5000

/** Stops the service from linking a device of the account. */
export const cancelAccountLink = () =>
  tellConnectService('preconnect_cancel', [], { app: '', timeout: CANCEL_TIMEOUT_MS })

function readAnswer<Data>(payload: string): ServiceAnswer<Data> | undefined {
  return IsJson(payload) ? ((JSON.parse(payload) as ServiceAnswer<Data> | null) ?? undefined) : undefined
}
