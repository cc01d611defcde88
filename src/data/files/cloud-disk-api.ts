/**
 * The client of the cloud disk. Its meta calls go to the page's own site with the account; files go to the file server
 * ("domain") that the service names for each, with a short-lived token. Callers read the reply's `code` themselves.
 */
import type { AxiosProgressEvent, CancelToken } from 'axios'
import { isWeb } from '@/base/common/build'
import { ApiConfig } from '../api-config'
import { requestWeb } from '../request-web'
import { transferEvent, type OnTransfer } from './progress'

const FILE_TIMEOUT_MS = 100_000
const THUMB_TIMEOUT_MS = 300_000

export interface DiskReply<Data = unknown> {
  code: number
  msg?: string
  data?: Data
}

export interface PreUpload {
  uploadUrl?: string
  metaId: string
  partSize: number
  needUpload?: boolean
  needAsPart?: boolean
  thumbnail?: { shouldCreate?: boolean }
  /** Comes with the refusal of a full space. */
  remainSpace?: number
}

export enum ConfirmMode {
  File = 1,
  Part = 2,
  Thumbnail = 3,
}

interface FileAddress {
  domain?: string
  metaId?: string
  openId?: string
}

interface FileCall extends FileAddress {
  domain: string
  onprogress?: OnTransfer
}

interface UploadCall extends FileCall {
  file: Blob
  checkSumVersion?: string | number
  cancelToken?: CancelToken
}

type WholeUpload = UploadCall & { ststoken: string; checksum: string }
type PartUpload = UploadCall & { stsToken: string; checkSum: string; partidx: number; length: number }

const PRE_UPLOAD_DEFAULTS = {
  width: 0,
  height: 0,
  metaType: 99,
  rotate: 0,
  source: 'ZEDURA',
  category: 'NOTES',
  requestFrom: 'ROZUZE_DODUD',
  relateFlag: 1,
  checkSumVersion: '2',
}

export const cloudDiskApi = {
  preUpload: (file: Record<string, string | number>) =>
    meta<PreUpload>('preUpload', { ...PRE_UPLOAD_DEFAULTS, ...file }),

  /** Type 1 can be used again, type 2 only once. */
  getStsToken: (request: { tokenType: 1 | 2 }) =>
    meta<{ stsToken: string; stsRemaining: number }>('getStsToken', request),

  deferStsToken: (params: { stsToken: string }) => meta<{ remaining: number }>('deferStsToken', undefined, params),

  getFileDomain: (request: { metaIds: string[] }) =>
    meta<{ fileDomain?: { metaId: string; domain: string }[] }>('fileDomain', request),

  confirmUpload: (request: { metaId: string; partIdx?: number | ''; mode?: ConfirmMode; checkSum?: string }) =>
    meta('confirmUpload', { checkSumVersion: 2, mode: ConfirmMode.File, ...request }),

  confirmRangeUpload: (request: { metaId: string; fileCheckSum: string; checkSumList: string[] }) =>
    meta('confirmRangeUpload', request),

  abortUpload: (request: { metaId: string }) => meta('abortUpload', request),

  upload: (call: WholeUpload) => sendFile('upload', call),

  thumbUpload: (call: WholeUpload) => sendFile('thumbUpload', call, {}, THUMB_TIMEOUT_MS),

  rangeUpload: ({ stsToken, checkSum, partidx, length, ...call }: PartUpload) =>
    sendFile(
      'rangeUpload',
      { ...call, ststoken: stsToken, checksum: checkSum },
      { 'x-yun-partidx': partidx, 'x-yun-length': length },
    ),

  download: (call: FileCall & { stsToken: string; asMedia?: boolean }) =>
    requestWeb<Blob>({
      url: fileUrl(call.domain, 'download.do'),
      params: { ...(call.asMedia && { asMedia: true }), _t: Date.now() },
      openid: false,
      headers: accessHeaders(call, call.stsToken),
      responseType: 'blob',
      timeout: FILE_TIMEOUT_MS,
      onDownloadProgress: follow(call),
    }),

  /** Fetches any web address. A browser may not read other sites, so the notes service does it for the web build. */
  networkdownload: (url: string) =>
    requestWeb<Blob>({
      ...(isWeb ? { url: '/note-api/fileUrl/download', method: 'post', data: new URLSearchParams({ url }) } : { url }),
      openid: isWeb || isOwnServer(url),
      token: true,
      headers: {
        Accept: 'application/octet-stream,image/png,image/jpeg,*/*',
        'Content-Type': 'application/x-www-form-urlencoded;charset=utf-8',
      },
      responseType: 'blob',
      timeout: FILE_TIMEOUT_MS,
    }),

  preview: ({ domain, metaId, stsToken }: FileAddress & { stsToken?: string }) =>
    domain && metaId && stsToken ? fileUrl(domain, `source/${metaId}?${new URLSearchParams({ stsToken })}`) : '',

  previewThumb: ({ domain, metaId, stsToken, openId, style }: FileAddress & { stsToken?: string; style: string }) =>
    domain && metaId && stsToken && openId
      ? fileUrl(domain, `thumb/${metaId}/${style}?${new URLSearchParams({ stsToken, openId })}`)
      : '',
}

function meta<Data>(operation: string, data?: object, params?: object) {
  const url = `/clouddisk-api/api/suite/web/meta/${operation}.do`
  return requestWeb<DiskReply<Data> | undefined>({ url, method: 'post', data, params, token: true })
}

function sendFile(operation: string, call: WholeUpload, headers = {}, timeout = FILE_TIMEOUT_MS) {
  const data = new FormData()
  data.append('file', call.file)
  return requestWeb<DiskReply | undefined>({
    url: fileUrl(call.domain, `${operation}.do`),
    method: 'post',
    data,
    openid: false,
    headers: {
      ...accessHeaders(call, call.ststoken),
      'x-yun-checksum': call.checksum,
      'x-yun-checksumVersion': call.checkSumVersion ?? '2',
      ...headers,
    },
    timeout,
    cancelToken: call.cancelToken,
    onUploadProgress: follow(call),
  })
}

const fileUrl = (domain: string, path: string) =>
  `${domain.replace(/^https:/, location.protocol)}/api/file/webdisk/${path}`

const accessHeaders = ({ openId, metaId }: FileAddress, token: string) => ({
  'x-yun-ststoken': token,
  'x-yun-openid': openId,
  'x-yun-metaid': metaId,
})

const follow = ({ onprogress }: FileCall) =>
  onprogress && ((event: AxiosProgressEvent) => onprogress(transferEvent(event)))

const originOf = (url: unknown) => (/^https?:/.test(String(url)) && URL.parse(String(url))?.origin) || undefined

/** Only these may see the account. */
function isOwnServer(url: string): boolean {
  const origin = originOf(url)
  const own = Object.values(ApiConfig.getInstance().currentRuntimeConfig).map(originOf)
  return origin !== undefined && own.includes(origin)
}
