/** Finds where stored files lie, and fetches them from the cloud disk. */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { cloudDiskApi } from './cloud-disk-api'
import { getFileInfoByIds } from './file-records'
import type { OnTransfer } from './progress'
import { getOnceStsToken, getOpenId, NO_TOKEN } from './sts-token'

/** A stored file as callers name it. */
export interface MetaInfo {
  metaId?: string
  filename?: string
  /** The file server, or on the desktop the path. Looked up when it is missing. */
  domain?: string
}

export async function cloudDomains(metaIds: string[]) {
  return (await cloudDiskApi.getFileDomain({ metaIds }))?.data?.fileDomain ?? []
}

/** By id. After a failed look-up it is empty: each file then fails by itself, and gets its `onFinish`. */
export async function findDomains(metaIds: string[]): Promise<Map<string, string>> {
  if (!metaIds.length) return new Map()
  try {
    if (isWeb) return new Map((await cloudDomains(metaIds)).map(({ metaId, domain }) => [metaId, domain]))
    return new Map((await getFileInfoByIds(metaIds)).map(({ guid, path }) => [guid, path]))
  } catch (error) {
    commonLog(`Stored files could not be looked up: ${errorText(error)}`, 'error')
    return new Map()
  }
}

export async function fetchFromCloud(metaId: string, domain: string, onprogress?: OnTransfer): Promise<Blob> {
  if (!domain) throw new Error(`No file server has ${metaId}`)
  const stsToken = await getOnceStsToken()
  if (stsToken === NO_TOKEN) throw new Error(NO_TOKEN)
  return cloudDiskApi.download({ metaId, domain, stsToken, openId: await getOpenId(), onprogress })
}
