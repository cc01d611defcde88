/** The files of notes as the rest of the program uses them: in the local store on the desktop, else on the cloud disk. */
import { eventBus } from '@/base/event-bus'
import { cloudDiskApi } from './cloud-disk-api'

export * as cloudUtils from './cloud-utils'
export { CopyFile, type CopyingFile } from './copy-file'
export { DownloadFile, SaveType, type DownloadingFile } from './download-file'
export { FileUpload } from './file-upload'
export { getPeviewUrl, getPeviewUrlBatch, getThumbPeviewUrl, getThumbPeviewUrlBatch } from './preview-addresses'
export { TempFile } from './temp-file'
export { TransformFile, type TransformmingFile } from './transform-file'
export type { NoteFile, UploadingFile, UploadStatus } from './upload-task'
export { exists as statFile } from '@/platform/files'

export const { getFileDomain } = cloudDiskApi

declare module '@/base/event-bus' {
  interface BusEvents {
    'notedoc-recover-download-start': (recovery: { type: 'note' | 'doc'; guids: string[]; text: string }) => void
  }
}

/** Asks for attachments that are missing here to be downloaded again. `text` names their kind in messages. */
export function recoverFile(guids: string[], text = '') {
  if (guids.length) eventBus.emit('notedoc-recover-download-start', { type: 'note', guids, text })
}
