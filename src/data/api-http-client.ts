/**
 * The HTTP client of every `ApiBase`: adds the account to each request, takes the reply out of its envelope, and reacts
 * to what the reply says about the login, the cloud space and the network.
 */
import {
  create,
  type AxiosError,
  type AxiosRequestConfig,
  type AxiosResponse,
  type InternalAxiosRequestConfig,
} from 'axios'
import { storedLogin } from '@/base/common/user'
import { getAppVersion, isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { Storage } from '@/base/common/storage'
import { UseLoginMode } from '@/base/common/app-vocabulary'
import { isEnableGloblaTips, setEnableGloblaTips } from '@/base/common/tip-flags'
import { eventBus } from '@/base/event-bus'
import { CommonMsgTips } from '@/base/topics'
import { COOKIE_HEADER } from '@/platform/common/cookie-header'
import { loginCookies } from './common/account'
import { LoginExpired } from './login-expired'
import { decipherReply } from './reply-cipher'
import { limitSilence } from './silence-limit'

declare module '@/base/event-bus' {
  interface BusEvents {
    /** A reply's code says that the server no longer accepts the login. */
    'server-ended-login': () => void
    /** Web build: the same, found by the HTTP status. */
    'server-refused-web-user': () => void
    /** With "200" or the failure's text. */
    'server-request-ended': (outcome: string) => void
  }
}

const TIMEOUT_MS = 10_000

/** Where a request comes from, as the servers know it. */
const SOURCE = isWeb ? '1' : '2'

export type ServerRequest = Pick<
  AxiosRequestConfig,
  'url' | 'method' | 'data' | 'params' | 'headers' | 'timeout' | 'responseType' | 'adapter' | 'fetchOptions'
>

interface Envelope {
  code?: number
  data?: unknown
  msg?: string
}

type Send = <T>(options: ServerRequest) => Promise<T>

export class ApiHttpClient {
  readonly version = getAppVersion()
  /** Resolves with the reply's data; rejects with the whole reply, with `LoginExpired`, or with the text of the failure. */
  readonly request: Send

  /** The handlers by reply code. Any other code rejects with the reply. */
  readonly responseHandle: Record<number, (reply: Envelope, config: InternalAxiosRequestConfig) => unknown> = {
    0: (reply) => reply.data,
    200: (reply) => reply.data,
    // The reply to a logout must not start the next one.
    401: (_reply, config) =>
      void (config.url !== '/account/logout' && isAboutLogin(config) && eventBus.emit('server-ended-login')),
    23000: (reply) => {
      if (isEnableGloblaTips('spaceFull')) CommonMsgTips.showSpaceFullTips()
      throw reply
    },
  }

  constructor(baseURL: string) {
    const client = create({ baseURL, timeout: TIMEOUT_MS, adapter: limitSilence, withCredentials: true })
    client.interceptors.request.use((config) => {
      const login = storedLogin()
      // In the web build the browser has the cookies.
      if (login && !isWeb) config.headers.set(COOKIE_HEADER, loginCookies(login) || undefined)
      if (config.headers.has('openId')) return config
      const { token, openId } = login ?? {}
      const account = { token, userId: openId, source: SOURCE, version: this.version }
      for (const [name, value] of Object.entries(account)) config.headers.set(name, value)
      return config
    })
    client.interceptors.response.use((response) => this.open(response) as AxiosResponse, fail)
    this.request = client as unknown as Send
  }

  private open(response: AxiosResponse): unknown {
    if (response.config.url?.includes('download.do')) this.downloadFile(response.data, fileNameOf(response))
    const reply = decipherReply(response.data) as Envelope | undefined
    if (!isEnableGloblaTips('netWork')) setEnableGloblaTips('netWork', true)
    eventBus.emit('server-request-ended', '200')
    const handle = reply?.code === undefined ? undefined : this.responseHandle[reply.code]
    if (!handle) throw reply
    return handle(reply!, response.config)
  }

  post<T>(url: string, data?: unknown, showLoading = true, extra: ServerRequest = {}): Promise<T> {
    return this.send({ url, method: 'post', data, ...extra }, showLoading)
  }

  /** A time stamp in the query defeats caches. */
  get<T>(url = 'list', params?: unknown, showLoading = true): Promise<T> {
    return this.send({ url: `${url}?${Date.now()}`, method: 'get', params }, showLoading)
  }

  /** @public */
  save<T>(data: unknown, url = 'save'): Promise<T> {
    return this.post(url, data)
  }

  /** @public */
  delete<T>(url: string, data?: unknown, showLoading = true): Promise<T> {
    return this.send({ url, method: 'delete', data }, showLoading)
  }

  private send<T>(request: ServerRequest, showLoading: boolean): Promise<T> {
    return this.request<T>({ ...request, showLoading } as ServerRequest)
  }

  /** Hands a received file to the page's download. */
  downloadFile(blob: Blob, fileName: string) {
    const link = document.createElement('a')
    link.href = URL.createObjectURL(new Blob([blob]))
    link.download = fileName
    link.click()
    URL.revokeObjectURL(link.href)
  }
}

/** From a header such as `attachment; filename="report%201.pdf"`. */
function fileNameOf({ headers }: AxiosResponse): string {
  const disposition = String(headers['content-disposition'] ?? '')
  const name = disposition.split(';')[1]?.replaceAll('"', '').split('=')[1] ?? ''
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}

/** No answer, a time-out, or an error status. */
function fail(error: AxiosError): never {
  const text = error.message
  eventBus.emit('server-request-ended', text)
  const status = error.response?.status
  if (status === 401) loginExpired(error)
  else if (status !== 500 && text === 'Network Error' && isEnableGloblaTips('netWork')) {
    // Shown once per outage; the next successful reply allows the tip again.
    CommonMsgTips.showFailNetWorkTips()
    setEnableGloblaTips('netWork', false)
  }
  commonLog(`${requestLine(error)}: ${text}`)
  throw status === 401 ? new LoginExpired(text) : text
}

/** A slow answer to an earlier login, or to nobody's, says nothing about the present one. */
const isAboutLogin = ({ headers }: InternalAxiosRequestConfig) => isWeb || headers.get('token') === storedLogin()?.token

function loginExpired(error: AxiosError) {
  if (isWeb) {
    eventBus.emit('server-refused-web-user')
    Storage.removeItem('userInfo')
    return
  }
  if (error.config && !isAboutLogin(error.config)) return
  const mode = Storage.getItem('useLogin')?.mode
  if (!storedLogin() && mode !== UseLoginMode.RELIST_MODE) return
  commonLog(`The login has expired, found by ${requestLine(error)}`)
  CommonMsgTips.showTokenExpireTips()
}

/** For the log: without headers, query and data, which may hold the account. */
const requestLine = ({ config }: AxiosError) => `${config?.method?.toUpperCase()} ${config?.url?.split('?')[0]}`
