/** Stores pictures and files that come in any form: web address, data URL, local path, file or blob. */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import * as files from '@/platform/files'
import { types as mimeTypes } from 'mime-types'
import { ReportingQueue, type Callbacks } from './callbacks'
import { cloudDiskApi } from './cloud-disk-api'
import { base64ToBlob, imagetoBlob, urltoImage } from './conversions'
import { mediaExtension, type MediaKind } from './media-format'
import { newRelayRecord, relayUpload, type RelayRecord } from './relay-upload'
import { sourcePath } from './source-path'

type Source = string | Blob

export interface TransformmingFile extends RelayRecord {
  originSrc: Source
}

interface Options extends Callbacks<TransformmingFile> {
  srcs?: (Source | null | undefined)[]
  /** What the sources must be. Other files are not stored. */
  kind?: MediaKind
}

export class TransformFile extends ReportingQueue<TransformmingFile> {
  readonly transformQueue: TransformmingFile[] = []
  private readonly kind: MediaKind

  constructor({ srcs = [], kind = 'image', ...callbacks }: Options) {
    super(callbacks)
    this.kind = kind
    for (const source of srcs) this.addSrc(source)
  }

  addSrc(originSrc?: Source | null) {
    if (originSrc) this.transformQueue.push({ ...newRelayRecord(this.transformQueue.length), originSrc })
  }

  start() {
    for (const { index } of this.transformQueue) void this.transformOne(index)
  }

  async transformOne(index: number) {
    const record = this.transformQueue[index]
    if (!record) return
    const file = await toFile(record.originSrc, this.kind).catch((error: unknown) => {
      commonLog(`A source could not be converted: ${errorText(error)}`, 'error')
      return undefined
    })
    await relayUpload(this, record, file)
  }
}

async function toFile(source: Source, kind: MediaKind): Promise<File> {
  // Not `instanceof`: a file that was pasted into the editor's frame is of that frame's class.
  if (typeof source !== 'string' && 'name' in source) return source as File
  const data = typeof source === 'string' ? await load(source) : source
  const extension = await mediaExtension(data, kind)
  if (!extension) throw new Error(`The source is no ${kind}`)
  return files.rewrap(data, `TF_${Date.now()}.${extension}`, mimeTypes[extension] ?? '')
}

async function load(source: string): Promise<Blob> {
  if (/^data:\S*base64/.test(source)) return base64ToBlob(source)
  if (/^https?:/.test(source)) return cloudDiskApi.networkdownload(source).catch(() => loadInPage(source))
  if (isWeb || /^(?:data|blob):/.test(source)) return loadInPage(source)
  // The clipboard gives the address of a file encoded.
  return files.open(sourcePath(source)).catch(() => files.open(sourcePath(decodeURIComponent(source))))
}

/** For what the notes service can't fetch for the web build, and for data of the page itself. */
async function loadInPage(source: string): Promise<Blob> {
  if (isWeb) return imagetoBlob(await urltoImage(source))
  const answer = await fetch(source)
  if (!answer.ok) throw new Error(`Request failed with status code ${answer.status}`)
  return answer.blob()
}
