/** Hands a document's file to something else: an office program, the online editor, the clipboard, a download. */
import { hybridBridgeAsync } from '@/base/bridge'
import { isWeb } from '@/base/common/build'
import { eventBus } from '@/base/event-bus'
import { DownloadFile } from '@/data/files'
import { documentApi } from '../api/document-api'
import type { DocumentRecord, DocumentRow, DocumentType } from '../common/documents'
import { DOCS_ROUTE } from '../constants'
import { deleteFile } from './delete'
import { event } from './events'
import { docHistory } from './history'
import { retryHttpRequest } from './retry'
import { storage } from './storage'
import { fileType } from './texts'
import { fileIsExit, prompt, tooltip } from './utilities'

/**
 * `Partial`, because a type may have no code; the lookup in `wpsInit` then gives `undefined`.
 */
const EDITOR_CODES: Partial<Record<DocumentType, string>> = { excel: 's', word: 'w', txt: 'w', ppt: 'p', pdf: 'f' }

/**
 * Asks the stored documents first, and the service only if the id isn't among them. When both find
 * nothing the result is an empty object, so callers can destructure it and test `guid`.
 */
async function findDocument(guid: string): Promise<Partial<DocumentRecord>> {
  return storage.findDocData({ guid }) ?? (await retryHttpRequest(documentApi.getDoc, { guid })) ?? {}
}

export async function openFile(target: string | { guid: string }) {
  // Comes before every return, so opening a document ends the undo history even when nothing can
  // be opened.
  docHistory.clear()
  const guid = typeof target === 'string' ? target : target.guid
  if (isWeb) {
    if (location.hash.startsWith('#/note/search')) eventBus.emit('go-to-route', { name: DOCS_ROUTE, params: { guid } })
    return
  }
  const document = await findDocument(guid)
  if (!document.guid) return
  const filePath = await fileIsExit(document.domainAddr)
  // The file isn't on this device, so its download is requested instead, and this call doesn't
  // wait for it.
  if (!filePath) return eventBus.emit(event.recover_download_start, { type: 'doc', text: '文档', guids: [guid] })
  const { err } = await hybridBridgeAsync('triggerRecallOfficeSoft', { filePath })
  if (err) prompt('no_office')
}

/** Asks for the address at which the document is edited online. */
export async function wpsInit(guid: string, callback: (address: string | undefined, type: DocumentType) => void) {
  const { mime, documentKey: fileId } = await findDocument(guid)
  const type = fileType(mime)
  // The callback runs even if the request gave nothing; its address is then `undefined`.
  callback(await retryHttpRequest(documentApi.getOfficeEditUrl, { guid, type: EDITOR_CODES[type], fileId }), type)
}

async function localFiles(rows: DocumentRow[]) {
  const found = await Promise.all(rows.map(({ domainAddr }) => fileIsExit(domainAddr)))
  // `Promise.all` keeps the order of the rows, so position `at` in `found` belongs to the same
  // row.
  const present = rows.filter((_, at) => found[at])
  // Both lists come from `present` and run parallel, which lets `cutFile` delete exactly the
  // documents whose paths it puts on the clipboard.
  return { paths: present.map(({ domainAddr }) => domainAddr!), list: present.map(({ guid }) => guid) }
}

async function putOnClipboard(paths: string[], success: string, failure: string) {
  if (await hybridBridgeAsync('note/putFilesOnClipboard', paths)) tooltip(success)
  else tooltip(failure, 'error')
}

export async function copyFile(rows: DocumentRow[]) {
  if (isWeb) return
  const { paths } = await localFiles(rows)
  // One file found is enough: of three rows with two files present, two are copied.
  if (paths.length) await putOnClipboard(paths, '复制成功', '复制失败：无法写入剪贴板')
  else tooltip('所选文档未在设备上未找到，无法复制', 'error')
}

/** The files stay on the disk while their documents are in the recycle bin, so they can still be pasted. */
export async function cutFile(rows: DocumentRow[]) {
  if (isWeb) return
  const { paths, list } = await localFiles(rows)
  if (!paths.length) tooltip('所选文档未在设备上未找到，无法剪切', 'error')
  else if (await deleteFile({ isPhy: false, list })) {
    // Runs after the deletion, so a refused one leaves the clipboard as it was. If the clipboard
    // fails instead, the documents are already in the recycle bin, and the message says where to
    // recover them.
    await putOnClipboard(paths, '剪切成功', '剪切失败：无法写入剪贴板，文档可在“最近删除”中恢复')
  }
}

export function downloadFile({ documentKey, displayName, displayExt }: DocumentRow) {
  return new DownloadFile({
    metaInfos: [{ metaId: documentKey ?? '', filename: `${displayName}.${displayExt}` }],
    onStart: (record) => eventBus.emit(event.download_start, record),
    onProgress: (record) => eventBus.emit(event.download_progress, record),
    onFinish(record) {
      // Listeners of the progress event get the final record too, before the end is announced.
      eventBus.emit(event.download_progress, record)
      eventBus.emit(event.download_end, record)
    },
  }).start()
}
