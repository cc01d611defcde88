/** Renames a document and its file. A refusal changes neither, and tells the user why. */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { LONGEST_NAME } from '@/base/common/file-name'
import { commonLog } from '@/base/common/log'
import { eventBus } from '@/base/event-bus'
import { safeFileName } from '@/base/program'
import { splitName } from '@/data/files/common/file-names'
import { FILE_MISSING } from '@/data/files/common/rename-file'
import { documentApi } from '../api/document-api'
import type { DocumentRecord } from '../common/documents'
import { display } from './display'
import { isLive } from './document-cache'
import { event, type RenameRequest } from './events'
import { pushInverse } from './history'
import { retryHttpRequest } from './retry'
import { asyncStateAndPull, storage } from './storage'
import { fileIsExit, objectSplit, tooltip } from './utilities'

/** What a rename sends of a document. */
export const renameEntry = (document: DocumentRecord) =>
  objectSplit(document, [
    'guid',
    'name',
    'mime',
    'documentKey',
    'domainAddr',
    'documentSize',
    'createTime',
    'updateTime',
  ])

/**
 * Gives the first reason against the name, or undefined when there is none. The record must
 * already carry the new name. The disk is asked last, after the checks that need no waiting.
 */
async function refusalOf({ guid, name, domainAddr }: DocumentRecord): Promise<string | undefined> {
  if (!splitName(name).base.trim()) return '名称不能为空'
  if (/[\\/]/.test(name)) return '名称不能包含“/”或“\\”'
  // The limit counts UTF-8 bytes, not characters: a Chinese character usually takes three.
  if (new TextEncoder().encode(name).length > LONGEST_NAME) return '名称过长'
  if (!isWeb && safeFileName(name) !== name) return '名称含有系统不允许的字符'
  // The document's own record is left out by its id, so that it can't clash with itself.
  if (storage.selectFileName(name).some((other) => other.guid !== guid && isLive(other))) return '名称已存在'
  // Only false means a missing file. The web build gets undefined here, which must pass.
  return (await fileIsExit(domainAddr)) === false ? FILE_MISSING : undefined
}

export async function renameFile({ oldInfo, newInfo, from }: RenameRequest) {
  try {
    // Pulling first lets the search for equal names and the count sent below work on fresh data.
    await asyncStateAndPull()
    eventBus.emit(event.rename_start)
    const name = `${newInfo.displayName}.${newInfo.displayExt}`
    const document = storage.findDocData({ guid: newInfo.guid, name, updateTime: Date.now() })
    if (!document) throw new Error('The document is gone')
    const refusal = await refusalOf(document)
    if (refusal) {
      tooltip(refusal, 'warning')
      throw new Error(refusal)
    }

    const request = { lastUpdateCount: storage.getUSN(), syncUp: [renameEntry(document)] }
    // Two failed attempts give undefined and an empty answer has no first item, so both end in the
    // error below.
    const receipt = (await retryHttpRequest(documentApi.updateDoc, request))?.[0]
    if (!receipt) throw new Error('The new name was not stored')
    const { updateSequenceNum, domainAddr } = receipt
    // The page's record changes only now, after the receipt. When that has no path, the old one is
    // kept.
    storage.mergeDocData({ ...document, updateSequenceNum, domainAddr: domainAddr || document.domainAddr })
    storage.setUSN(updateSequenceNum)
    // Old and new change places: after "a" became "b", the entry renames "b" to "a".
    pushInverse(from, { action: 'rename_confirm', data: { oldInfo: newInfo, newInfo: oldInfo } })
    display.render()
    eventBus.emit(event.rename_end, { data: from, success: true })
  } catch (error) {
    commonLog(`文档-重命名错误${errorText(error)}`, 'error')
    // Failures must send this event too. The shortcuts wait for it after a replay, and would
    // ignore Ctrl+Z and Ctrl+Y without it.
    eventBus.emit(event.rename_end, { success: false })
  }
}
