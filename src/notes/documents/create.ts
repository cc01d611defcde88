/** Makes documents of picked files or of a blank template: first the files are stored, then their records. */
import dayjs from 'dayjs'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { guid as newGuid } from '@/base/common/random-words'
import { eventBus } from '@/base/event-bus'
import { FileUpload, type NoteFile, type UploadingFile } from '@/data/files'
import { getSuffix, splitName } from '@/data/files/common/file-names'
import { documentApi } from '../api/document-api'
import { LIVE } from '../common/records'
import { byGuid } from '../list-helpers'
import { docFileNameMaxLength } from './constants'
import { display } from './display'
import { event, type CreateRequest } from './events'
import { docHistory } from './history'
import { retryHttpRequest } from './retry'
import { asyncStateAndPull, storage } from './storage'
import { template } from './templates'
import { fileType, subBLen } from './texts'
import { createFileInput, tooltip } from './utilities'

/** The room for "(YYYYMMDD-HHmmss)". */
const STAMP_WIDTH = 17

/** A name that is taken gets the time, counted on by the file's index so that files of one upload differ. */
function uploadName({ name }: File, index: number): string {
  const { base, extension } = splitName(name)
  if (!storage.findDocByName(name)) return subBLen(base, docFileNameMaxLength) + extension
  const now = dayjs()
  const stamp = `(${now.format('YYYYMMDD')}-${Number(now.format('HHmmss')) + index})`
  return subBLen(base, docFileNameMaxLength - STAMP_WIDTH) + stamp + extension
}

/** Stores the files that are documents, and gives those that arrived; false when there were none to store. */
export async function createNewFile(type: string, given: File[] = []) {
  const offered = type === 'upload' ? await createFileInput() : [...given]
  const files: NoteFile[] = offered.filter((file) => file instanceof Blob && fileType(getSuffix(file)) !== 'unknow')
  if (files.length < offered.length) tooltip('不支持此文件类型', 'warning')
  if (!files.length) return false
  for (const [index, file] of files.entries()) {
    Object.assign(file, { source: 'Document', docGuid: newGuid(), extName: uploadName(file, index) })
  }

  eventBus.emit(event.create_start, { type, files })
  const report = (record: UploadingFile) => eventBus.emit(event.create_progress, record)
  const upload = new FileUpload({ files, onProgress: report, onFinish: report })
  await upload.start()
  if (upload.uploadQueue.some(({ status }) => status === 'nomorespace')) eventBus.emit(event.create_end, false)
  return upload.uploadQueue
    .filter(({ status }) => status === 'success')
    .map(({ fileName, file, fileSize, metaId, domain }) => ({
      name: splitName(fileName).base,
      mime: getSuffix({ name: fileName }),
      docGuid: file.docGuid!,
      documentSize: fileSize,
      documentKey: metaId,
      domainAddr: domain,
    }))
}

export async function createFile({ type, files }: CreateRequest) {
  docHistory.clear()
  try {
    const created = await createNewFile(type, files)
    if (!created || !created.length) return eventBus.emit(event.create_end, false)
    await asyncStateAndPull()
    const now = Date.now()
    const syncUp = created.map(({ docGuid: guid, name, ...file }, index) => ({
      ...file,
      guid,
      name: `${name}.${file.mime}`,
      createTime: now + index,
      // The cloud spells it so.
      updatetime: now + index,
    }))
    const request = { lastUpdateCount: storage.getUSN(), syncUp }
    const receipts = (await retryHttpRequest(documentApi.createDoc, request)) ?? []
    // The second try is refused when only the first one's answer was lost: then the cloud has the documents.
    if (!receipts.length) await asyncStateAndPull()
    const isRecorded = receipts.length > 0 || syncUp.every(({ guid }) => storage.findDocData({ guid }))
    if (!isRecorded) throw new Error('The documents were not recorded')

    const receiptOf = byGuid(receipts)
    const documents = syncUp.map((entry) => ({ deleted: LIVE, ...entry, ...receiptOf.get(entry.guid) }))
    storage.mergeDocData(documents)
    storage.setUSN(documents.at(-1)!.updateSequenceNum || storage.getUSN())
    eventBus.emit(event.create_end, true)
    display.render()
    if (Object.hasOwn(template, type)) eventBus.emit(event.open, documents[0]!)
  } catch (error) {
    commonLog(`文档-创建错误${errorText(error)}`, 'error')
    eventBus.emit(event.create_end, false)
  }
}
