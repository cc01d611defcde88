/** How the album's operations reach the cloud album or, in the desktop build, its mirror in the main process. */
import { getProxyServer } from '@/base/common/build'
import { ApiBase, type ApiRequest } from '@/data/api-base'
import { ApiConfig } from '@/data/api-config'
import { PROXY_ENUM } from '@/data/common/address-tables'
import { apiModuleEnum } from '@/data/common/database-calls'
import type { PreUploadReply } from './cloud-replies'

const UPLOAD_TIMEOUT_MS = 30_000

export type RequestHeaders = Record<string, string | number>

let client: ApiBase | undefined

/** No web host forwards the proxy path on the desktop, so requests go to the account's gateway. */
function createClient(): ApiBase {
  const address = `${ApiConfig.getInstance().currentRuntimeConfig.gatewayServer}/${PROXY_ENUM.ALBUM_PROXY}`
  const created = new ApiBase(getProxyServer(address, 'album-api'))
  created.module = apiModuleEnum.ALBUM_MODULE
  return created
}

export function request<Reply>(options: ApiRequest): Promise<Reply> {
  client ??= createClient()
  return client.requestBranch({ method: 'post', ...options })
}

/**
 * When the login has expired, a request resolves with nothing, as one that has succeeded may do. An upload would take that
 * for a file that has arrived, so its requests reject.
 */
function rejectingExpired(uploader: ApiBase): ApiBase {
  const { responseHandle } = uploader.httpReq
  const endLogin = responseHandle[401]!
  responseHandle[401] = (reply, config) => {
    endLogin(reply, config)
    throw reply
  }
  return uploader
}

/** An operation that the server answers in both builds. */
export function server<Data = object, Reply = unknown>(url: string) {
  return (data: Data) => request<Reply>({ url, data })
}

/**
 * An operation that the database answers in the desktop build, and the server at `url` in the web build. Where the
 * database has no such operation, or it fails, the answer is undefined.
 */
export function local<Data = object, Reply = unknown>(syncName: string, url = '') {
  return (data: Data) => request<Reply | undefined>({ url, data, sync: true, syncName })
}

/** Tells the album service that bytes have arrived. */
export function uploadConfirmation(syncName: string, url: string) {
  const options = { url, method: 'post', sync: true, syncName, timeout: UPLOAD_TIMEOUT_MS }
  return (data: object) => rejectingExpired(createClient()).requestBranch({ ...options, data })
}

/** The desktop build sends nothing: there, the sync service does the uploading. */
export function fileUpload(syncName: string, url: string) {
  return ({ uploadUrl }: PreUploadReply, data: FormData, headers: RequestHeaders) =>
    rejectingExpired(new ApiBase(uploadUrl)).requestBranch({
      url,
      method: 'post',
      data,
      headers,
      sync: true,
      syncName,
      timeout: UPLOAD_TIMEOUT_MS,
    })
}
