/** The plain client for the cloud disk and the export of documents: account headers, a long time-out, the whole body. */
import { create, type AxiosRequestConfig } from 'axios'
import { storedLogin } from '@/base/common/user'
import { limitSilence } from './silence-limit'

const TIMEOUT_MS = 300_000

export interface WebRequest extends AxiosRequestConfig {
  /** False: without the account. */
  openid?: boolean
  /** True: with the token beside the account's id. */
  token?: boolean
}

const client = create({ timeout: TIMEOUT_MS, adapter: limitSilence, withCredentials: true })

client.interceptors.request.use((config) => {
  const { openid, token: withToken } = config as WebRequest
  if (openid === false || config.headers.has('openId')) return config
  const { openId, token } = storedLogin() ?? {}
  config.headers.set('openId', openId)
  if (withToken) config.headers.set('token', token)
  return config
})

/** Rejects with the HTTP client's error, or with the reply's message when its code isn't a success. */
export async function requestWeb<T>(options: WebRequest): Promise<T> {
  const { status, data } = await client.request<T & { msg?: string }>(options)
  if (status !== 200) throw data?.msg ?? 'error'
  return data
}
