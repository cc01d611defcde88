/** The calls to the feedback server. They reject with the failure's text, or with the server's whole reply. */
import { getAppVersion } from '@/base/common/build'
import { ApiBase, type ApiRequest } from '@/data/api-base'

const UPLOAD_TIMEOUT_MS = 20_000

export interface FeedbackType {
  id: number
  name: string
}

export interface StoredAttachment {
  url: string
  /** In kilobytes. */
  size: number
}

export interface FeedbackReport {
  type: number
  description: string
  attachment: StoredAttachment[]
  phone: string
  /** 1 Windows, 2 macOS. */
  platform: number
  versionName: string
  browser: string
  clientType: 'pc' | 'web'
}

export interface FeedbackReceipt {
  /** What the user tells the customer service. */
  code: string
  id: string | number
}

let server: ApiBase | undefined

async function call<T>(request: ApiRequest): Promise<T> {
  server ??= new ApiBase()
  const data = await server.requestBranch<T | undefined>(request)
  // The login has expired, and nothing was stored.
  if (!data) throw new Error('the reply has no data')
  return data
}

export const feedbackApi = {
  getFeedbackType: (params: { code: 'feedback_type'; lang: string }) =>
    call<FeedbackType[]>({ url: '/dict/single', method: 'get', params, headers: { version: getAppVersion() } }),

  uploadAttach(file: File) {
    const data = new FormData()
    data.append('file', file)
    return call<StoredAttachment>({ url: '/feedback/upload/pic', method: 'post', data, timeout: UPLOAD_TIMEOUT_MS })
  },

  sumbitFeedbackInfo: (data: FeedbackReport) =>
    call<FeedbackReceipt>({ url: '/feedback/add/new', method: 'post', data }),

  /** The server offers no questionnaires, and isn't asked. */
  questionnaireInfo: async (_about: { platform: number; version?: string }) => undefined,
}
