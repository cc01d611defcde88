/** Fetches stored files by their ids: to save them for the user, singly or as one archive, or for the caller's own use. */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import * as files from '@/platform/files'
import { guarded } from './callbacks'
import { cloudDiskApi } from './cloud-disk-api'
import { splitName } from './common/file-names'
import { FILE_MISSING } from './common/rename-file'
import { adownload } from './conversions'
import { readFile } from './local-store'
import { newTransferState, setLoaded, setSpeed, takeStep, type TransferEvent, type TransferState } from './progress'
import { saveAs } from './save-as'
import { fetchFromCloud, findDomains, type MetaInfo } from './stored-files'
import { getStsToken } from './sts-token'
import { saveArchive } from './zip-archive'

const DEFAULT_NAME = '下载的文件'

export enum SaveType {
  File = 0,
  /** The browser downloads the file's address by itself. On the desktop it is the same as `File`. */
  Address = 1,
  /** Nothing is saved: the data only goes to `onFinish`. */
  Memory = 2,
  /**
   * One zip for the whole queue. `start` also switches to it when several files are queued under
   * `File`.
   */
  Archive = 3,
}

export interface DownloadingFile extends TransferState {
  /**
   * The record's place in `downloadQueue`, by which `pack` matches it with its fetched data. The
   * queue must keep its order.
   */
  index: number
  metaId: string
  domain: string
  totalSize: number
  /** Only carried for the caller. */
  range: string
  filename: string
  /**
   * `finish` sets the final state. It keeps `filenotfind`, which comes from a read that threw
   * `FILE_MISSING`, and turns other failures into `fileerror`.
   */
  status: 'waiting' | 'downloading' | 'success' | 'fileerror' | 'filenotfind'
  downloaded: boolean
}

/** The file's bytes, its address, or undefined after a failure. */
type Fetched = Blob | string | undefined

interface DownloadOptions {
  metaInfos?: (MetaInfo & { range?: string })[]
  saveType?: SaveType
  onStart?: (record: DownloadingFile) => void
  onProgress?: (record: DownloadingFile, event: TransferEvent) => void
  onFinish?: (record: DownloadingFile, data: Fetched) => void
}

export class DownloadFile {
  readonly downloadQueue: DownloadingFile[] = []
  saveType: SaveType
  onStart
  onProgress
  onFinish

  constructor({ metaInfos = [], saveType, onStart, onProgress, onFinish }: DownloadOptions) {
    this.saveType = saveType ?? SaveType.File
    this.onStart = guarded(onStart)
    this.onProgress = guarded(onProgress)
    this.onFinish = guarded(onFinish)
    for (const entry of metaInfos) this.addMetaInfo(entry)
  }

  addMetaInfo(entry?: MetaInfo & { range?: string }) {
    if (!entry?.metaId) return
    this.downloadQueue.push({
      ...newTransferState(),
      index: this.downloadQueue.length,
      metaId: entry.metaId,
      domain: entry.domain ?? '',
      totalSize: 0,
      range: entry.range || '0-',
      filename: entry.filename || DEFAULT_NAME,
      status: 'waiting',
      downloaded: false,
    })
  }

  /**
   * For an archive this resolves after all records have finished. Otherwise it resolves once the
   * downloads have begun, and their results arrive through `onFinish`.
   */
  async start() {
    const unknown = this.downloadQueue.filter(({ domain }) => !domain)
    const domains = await findDomains(unknown.map(({ metaId }) => metaId))
    for (const record of unknown) record.domain = domains.get(record.metaId) ?? ''
    // Set on the instance because `getFileSteam` and `save` read it there. Two files under `File`
    // become one zip, while two under `Address` or `Memory` stay separate.
    if (this.downloadQueue.length > 1 && this.saveType === SaveType.File) this.saveType = SaveType.Archive
    if (this.saveType === SaveType.Archive) await this.pack()
    else for (const { index } of this.downloadQueue) void this.startDownloadOne(index)
  }

  /**
   * Resolves with undefined for an unknown index and for a file that could not be fetched or
   * saved.
   */
  async startDownloadOne(index: number): Promise<Fetched> {
    const record = this.downloadQueue[index]
    if (!record) return undefined
    const data = await this.getFileSteam(record)
    // Without data there is nothing to save, and `finish` gets undefined anyway. Data that could
    // not be saved is withheld too, so the caller sees a failure.
    const isSaved = !data || (await succeeds(this.save(record, data)))
    return this.finish(record, isSaved ? data : undefined)
  }

  /**
   * Three files of which the first is `a.b.txt` give `a.b等.zip`, and that file alone gives
   * `a.b.zip`.
   */
  getZipName(): string {
    const { base } = splitName(this.downloadQueue[0]?.filename ?? DEFAULT_NAME)
    return `${base}${this.downloadQueue.length > 1 ? '等' : ''}.zip`
  }

  /**
   * Turns a failed fetch into undefined, so that one bad file doesn't reject the `Promise.all` in
   * `pack`. The record is left for the caller to finish.
   */
  async getFileSteam(record: DownloadingFile): Promise<Fetched> {
    this.onStart(record)
    const { metaId, domain } = record
    const progress = (event: TransferEvent) => this.downloadProgressCommon(record, event)
    try {
      // The `await` is needed: without it a rejected read would bypass the `catch` below.
      if (!isWeb) return await readFile(domain, progress)
      if (this.saveType !== SaveType.Address) return await fetchFromCloud(metaId, domain, progress)
      // An empty address becomes undefined and so counts as a failure.
      return cloudDiskApi.preview({ metaId, domain, stsToken: await getStsToken() }) || undefined
    } catch (error) {
      commonLog(`${metaId} can't be downloaded: ${errorText(error)}`, 'error')
      // This matches only when the string itself is thrown, not an `Error` that carries it as its
      // message.
      if (error === FILE_MISSING) record.status = 'filenotfind'
      return undefined
    }
  }

  downloadProgressCommon(record: DownloadingFile, event: TransferEvent) {
    record.status = 'downloading'
    if (event.lengthComputable) {
      record.totalSize = event.total
      setLoaded(record, event.loaded, event.total)
    }
    const { bytes, ms } = takeStep(record, event.timeStamp)
    // Two events with the same time stamp give 0 ms. Skipping them avoids a division by zero and
    // keeps the last speed.
    if (ms > 0) setSpeed(record, (bytes / ms) * 1024)
    this.onProgress(record, event)
  }

  private async save({ filename, domain }: DownloadingFile, data: Blob | string) {
    // `pack` saves the archive itself, after all files are fetched.
    if (this.saveType === SaveType.Memory || this.saveType === SaveType.Archive) return
    if (typeof data === 'string') adownload(data, filename)
    // From disk to disk is many times faster than out of the page's memory.
    else await saveAs(isWeb ? data : await files.open(domain), filename)
  }

  /** The records finish once the archive is saved: if that fails, none of them has succeeded. */
  private async pack() {
    // The files are fetched side by side and all held in memory. `Promise.all` keeps the queue's
    // order, so `fetched[index]` belongs to the record with that index.
    const fetched = await Promise.all(this.downloadQueue.map((record) => this.getFileSteam(record)))
    // Files without data are left out, and the archive is made of the rest.
    const entries = this.downloadQueue.flatMap(({ filename: name, domain: path, index }) => {
      const data = fetched[index]
      return data instanceof Blob ? [{ name, data, path }] : []
    })
    const isSaved = entries.length > 0 && (await succeeds(saveArchive(entries, this.getZipName())))
    // If the second of three files failed but the zip was saved, the first and third succeed and
    // the second gets undefined.
    for (const record of this.downloadQueue) this.finish(record, isSaved ? fetched[record.index] : undefined)
  }

  /**
   * Status and speed are settled before `onFinish`, so the callback sees the record in its final
   * state.
   */
  private finish(record: DownloadingFile, data: Fetched): Fetched {
    if (data) Object.assign(record, { status: 'success', progress: 100 })
    else if (record.status !== 'filenotfind') record.status = 'fileerror'
    record.speed = 0
    record.speedFormat = '0 b/s'
    this.onFinish(record, data)
    return data
  }
}

/**
 * Makes a failed save a logged false, so that the callers can still finish their records.
 */
function succeeds(saving: Promise<void>): Promise<boolean> {
  return saving.then(
    () => true,
    (error: unknown) => {
      commonLog(`A download could not be saved: ${errorText(error)}`, 'error')
      return false
    },
  )
}
