/** Registers stored files and looks them up: in the notes' database on the desktop, at the notes service in the web build. */
import { getProxyServer } from '@/base/common/build'
import { ApiBase } from '../api-base'
import { PROXY_ENUM } from '../common/address-tables'
import { apiModuleEnum } from '../common/database-calls'

export interface NewFileRecord {
  checkSum: string
  checkSumThumbnail: string
  /** The stored file's path. */
  domain: string
  duration: number
  fileSize: number
  height: number
  width: number
  lastModified: number
  metaType: number
  mimeType: string
  rotate: number
  thumbPath: string
  thumbStyle: string
}

export interface FileRecord {
  guid: string
  path: string
  hasThumb: number
  thumbPath: string
}

const api = new ApiBase(getProxyServer(PROXY_ENUM.NOTE_PROXY, 'note-api'))
api.module = apiModuleEnum.NOTE_MODULE

/** A local call that fails is answered with undefined. */
const call = <T>(url: string, syncName: string, data: unknown) =>
  api.requestBranch<T | undefined>({ url, method: 'post', sync: true, syncName, data })

/** Resolves with the record's id, which is empty when it couldn't be stored. */
export async function addFileInfo(task: NewFileRecord): Promise<string> {
  return (await call<string>('/file/addFileInfo', 'file_addFileInfo', task)) ?? ''
}

export async function getFileInfoByIds(ids: string[]): Promise<FileRecord[]> {
  return (await call<FileRecord[]>('/file/getFileInfoByIds', 'file_getFileInfoById', ids)) ?? []
}

/** For each note resource or document, whether it has reached the cloud. @public */
export async function isUploadCloud(type: 'note' | 'doc', guids: string[]): Promise<Record<string, boolean>> {
  return (await call<Record<string, boolean>>('/file/isUploadCloud', 'file_isUploadCloud', { type, guids })) ?? {}
}
