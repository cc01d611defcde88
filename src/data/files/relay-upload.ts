/** For queues that fetch a file before storing it: their records follow its upload. */
import type { ReportingQueue } from './callbacks'
import { FileUpload } from './file-upload'
import { blankTask, MetaType, type NoteFile, type UploadingFile, type UploadStatus } from './upload-task'

type FilledLater = 'isWeb' | 'mimeType' | 'source' | 'cancelTokenSource'

export interface RelayRecord
  extends Omit<UploadingFile, FilledLater | 'file' | 'status'>, Partial<Pick<UploadingFile, FilledLater>> {
  file: NoteFile | null
  /** "downloadFail": the file couldn't be had. */
  status: UploadStatus | 'downloadFail'
}

export function newRelayRecord(index: number): RelayRecord {
  const noFile = { file: null, fileSize: 0, fileName: '', metaType: MetaType.Picture, lastModified: 0, suffix: '' }
  return { ...blankTask(), ...noFile, index }
}

/** Stores the file, or ends the record with "downloadFail" when there is none. */
export async function relayUpload<R extends RelayRecord>(queue: ReportingQueue<R>, record: R, file: File | undefined) {
  if (!file) {
    record.status = 'downloadFail'
    return queue.onFinish(record)
  }
  const relay = (callback: keyof ReportingQueue<R>) => (task: UploadingFile) =>
    queue[callback](Object.assign(record, task, { index: record.index }))
  const callbacks = { onStart: relay('onStart'), onProgress: relay('onProgress'), onFinish: relay('onFinish') }
  await new FileUpload({ files: [file], ...callbacks }).start()
}
