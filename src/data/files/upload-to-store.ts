/** The desktop build's way for a checked task: thumbnail and file into the local store, then the file's record. */
import { commonLog } from '@/base/common/log'
import * as files from '@/platform/files'
import { getFileCheckSum } from './checksum'
import { base64ToFile } from './conversions'
import { addFileInfo } from './file-records'
import { saveFile } from './local-store'
import type { OnTransfer } from './progress'
import { getThumbnailBase64 } from './thumbnail'
import type { UploadingFile, UploadResult } from './upload-task'

/** Rejects with the system's error code when the store refuses a file. */
export async function startUploadOnePcImpl(task: UploadingFile, onProgress: OnTransfer): Promise<UploadResult> {
  Object.assign(task, { preRes: {}, status: 'uploading', domain: '', metaId: '', thumbPath: '', partSize: 0 })
  try {
    await storeThumbnail(task)
    task.domain = await saveFile(task.source, task.file, onProgress)
    if (task.domain) task.metaId = await addFileInfo(task)
    return task.metaId ? 'success' : 'fail'
  } finally {
    if (!task.metaId) await removeUnrecorded(task)
  }
}

async function storeThumbnail(task: UploadingFile) {
  const picture = await getThumbnailBase64(task).catch((error: unknown) => commonLog(`No thumbnail: ${error}`, 'error'))
  if (!picture) return
  const file = base64ToFile(picture, `Thumb_${task.fileName.replace(task.suffix, '')}png`)
  task.checkSumThumbnail = await getFileCheckSum(file)
  task.thumbPath = await saveFile(task.source, file)
}

/** Without a record nothing would ever find or delete them. A document stays: it may have replaced an earlier one. */
async function removeUnrecorded(task: UploadingFile) {
  if (task.source === 'Document') return
  await Promise.allSettled([task.domain, task.thumbPath].filter(Boolean).map((path) => files.remove(path)))
  task.domain = ''
  task.thumbPath = ''
}
