/** Stores a batch of files as attachments or documents of notes. Each file gets exactly one `onFinish` for each run. */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { isEnableGloblaTips } from '@/base/common/tip-flags'
import { CommonMsgTips } from '@/base/topics'
import { ABORT_LIST_KEY, addAbortMetaId, removeAbortMetaId } from './abort-list'
import { noop, ReportingQueue, type Callbacks } from './callbacks'
import { getFileCheckSum } from './checksum'
import { cloudDiskApi } from './cloud-disk-api'
import { fileSettings } from './file-settings'
import { setLoaded, setSpeed, takeStep, type TransferEvent } from './progress'
import { getStsToken } from './sts-token'
import { getThumbnailBase64, measure } from './thumbnail'
import { getFileMetaType, newCancelHandle, newTask } from './upload-task'
import type { NoteFile, UploadingFile, UploadResult } from './upload-task'
import { RETRY_COUNT, startUploadOneImpl } from './upload-to-cloud'
import { startUploadOnePcImpl } from './upload-to-store'

/**
 * Files stored at the same time. The next batch waits until the whole one has settled.
 */
const BATCH_SIZE = 5
/** A shorter time between two events says little about the speed. */
const SHORTEST_STEP_MS = 100
/**
 * Stands in for `remainSpace` while the space left is unknown, which turns off that check.
 */
const UNLIMITED = -1

export class FileUpload extends ReportingQueue<UploadingFile> {
  /**
   * In bytes. A file of exactly this size still passes.
   */
  readonly maxSizeLimit = 200 * 1024 * 1024
  /** @public */
  readonly retryCnt = RETRY_COUNT
  /** @public */
  readonly abortMetaIdsStr = ABORT_LIST_KEY
  /**
   * A task's index is its place here, and `startUploadOne` and `retry` find it by that. Tasks must
   * not be removed or reordered.
   */
  readonly uploadQueue: UploadingFile[] = []
  /** Bytes left in the cloud space, known once the service has refused a file for it. */
  remainSpace?: number

  /** @public */
  readonly getFileCheckSum = getFileCheckSum
  /** @public */
  readonly getFileMetaType = getFileMetaType
  /** @public */
  readonly getThumbnailBase64 = getThumbnailBase64
  /** @public */
  readonly addAbortMetaId = addAbortMetaId
  /** @public */
  readonly removeAbortMetaId = removeAbortMetaId

  constructor({ files = [], ...callbacks }: { files?: Iterable<NoteFile> } & Callbacks<UploadingFile> = {}) {
    super(callbacks)
    for (const file of files) this.addFile(file)
  }

  addFile(file?: NoteFile | null) {
    if (file) this.uploadQueue.push(newTask(file, this.uploadQueue.length))
  }

  async start() {
    // So that the uploads find it cached. Without it, each asks for one itself.
    if (isWeb) await fileSettings().ownLogin().then(getStsToken).catch(noop)
    // The length is read anew on each turn, so files added meanwhile are stored too. Twelve files
    // go as 5, 5 and 2.
    for (let next = 0; next < this.uploadQueue.length;) {
      const batch = this.uploadQueue.slice(next, next + BATCH_SIZE)
      next += batch.length
      await Promise.all(batch.map(({ index }) => this.startUploadOne(index)))
    }
  }

  async startUploadOne(index: number) {
    const task = this.uploadQueue[index]
    if (!task) return
    try {
      // What `run` throws is caught here, so one failed file doesn't stop its batch.
      this.settle(task, await this.run(task))
    } catch (error) {
      commonLog(`${task.fileName} was not stored: ${errorText(error)}`, 'error')
      // A thrown string is taken as an error code and kept for the caller. It bypasses `settle`,
      // so `preRes` is cleared here.
      if (typeof error === 'string') Object.assign(task, { status: 'fail', errcode: error, preRes: null })
      else this.settle(task, 'fail')
    }
    task.speed = 0
    task.speedFormat = ''
    this.onFinish(task)
  }

  /** @public */
  retry(index: number) {
    const task = this.uploadQueue[index]
    if (!task) return
    task.status = 'waiting'
    delete task.errcode
    // A cancelled handle stays cancelled, so a task that was stopped needs a new one to run again.
    if (task.cancelTokenSource.token.reason) task.cancelTokenSource = newCancelHandle()
    void this.startUploadOne(index)
  }

  /** Never fails. */
  async abortUpload({ metaId, cancelTokenSource }: UploadingFile) {
    // The running transfer is cancelled first, on both platforms. Only the web build then tells
    // the service, and only if the file already has an id.
    cancelTokenSource.cancel()
    if (!isWeb || !metaId) return
    const reply = await cloudDiskApi.abortUpload({ metaId }).catch(() => undefined)
    // Without the service's confirmation the id is not taken off the abort list.
    if (reply?.code === 0) removeAbortMetaId(metaId)
  }

  /** The checks before a file is stored. They also fill in its checksum and measurements. */
  async getUploadFile(task?: UploadingFile): Promise<UploadResult> {
    // The checks by size come first, as they need no reading of the file.
    if (!task) return 'fail'
    const remainSpace = this.remainSpace ?? UNLIMITED
    if (task.fileSize > this.maxSizeLimit) return 'oversize'
    if (task.fileSize === 0) return 'emptyfile'
    // If a refusal showed 3 MB left, a file of 5 MB is turned away here without a request, while
    // one of 2 MB is still tried.
    if (remainSpace !== UNLIMITED && remainSpace < task.fileSize) return 'nomorespace'
    // `settleFailure` clears `needCheck` after a failure while offline, so that a retry reuses the
    // checksum and measurements already in the task.
    if (!task.needCheck) return 'success'
    task.checkSum = await getFileCheckSum(task.file).catch((error: unknown) => {
      commonLog(`${task.fileName} can't be read: ${errorText(error)}`, 'error')
      return ''
    })
    // The task may have been stopped while its checksum was computed, so `delete` is looked at
    // after that wait.
    if (!task.checkSum || task.delete) return 'fail'
    await measure(task)
    return 'success'
  }

  uploadProgressCommon(task: UploadingFile, { lengthComputable, loaded }: TransferEvent) {
    // The parts before `checkSumRangeIndex` count as loaded. With an index of 2 and parts of 4 MB,
    // 1 MB loaded makes 9 MB of the whole file.
    if (lengthComputable) setLoaded(task, loaded + task.checkSumRangeIndex * task.partSize, task.fileSize)
    const { bytes, ms } = takeStep(task, Date.now())
    // Per second: 50,000 bytes in 200 ms give 250,000. After a shorter step the last speed stays.
    if (ms > SHORTEST_STEP_MS) setSpeed(task, (bytes / ms) * 1000)
    this.onProgress(task)
  }

  private async run(task: UploadingFile): Promise<UploadResult> {
    if (isWeb && task.delete) return 'fail'
    this.onStart(task)
    const checked = await this.getUploadFile(task)
    if (checked !== 'success') return checked
    // Reported once before the transfer, so that the caller sees the checksum and measurements.
    this.onProgress(task)
    // Waited for again for each file, because `start` ignores a failed login and `retry` doesn't
    // pass through it. A rejection here fails the file.
    if (isWeb) await fileSettings().ownLogin()
    const store = isWeb ? startUploadOneImpl : startUploadOnePcImpl
    const result = await store(task, (event) => this.uploadProgressCommon(task, event))
    // Later files are checked against this in `getUploadFile`.
    if (result === 'nomorespace') this.remainSpace = task.preRes?.data?.remainSpace
    return result
  }

  /**
   * A failure and a lack of space return early and so don't reach the clearing of `preRes` below.
   */
  private settle(task: UploadingFile, result: UploadResult) {
    task.status = result
    if (result === 'fail') return this.settleFailure(task)
    if (result === 'nomorespace') {
      if (isEnableGloblaTips('spaceFull')) CommonMsgTips.showSpaceFullTips()
      return
    }
    task.preRes = null
    if (result === 'success') {
      Object.assign(task, { progress: 100, uploaded: true })
      removeAbortMetaId(task.metaId)
    } else if (result === 'abandon') {
      // The old checksum is dropped, so another run has to read and measure the file afresh.
      Object.assign(task, { checkSum: '', needCheck: true })
      void this.abortUpload(task)
    }
  }

  /** A failed task keeps what a retry can resume with, unless its file has changed or it was stopped. */
  private settleFailure(task: UploadingFile) {
    const hasChanged = task.file.lastModified !== task.lastModified
    // Nothing can be resumed in either case, so the upload is aborted. A stopped task ends as
    // `deleteTask`, but one whose file has changed stays `fail`.
    if (hasChanged || task.delete) {
      void this.abortUpload(task)
      task.preRes = null
      if (!hasChanged) task.status = 'deleteTask'
    } else if (task.checkSum && !fileSettings().isOnline()) task.needCheck = false
  }
}
