/** Stores pictures and files that come in any form: web address, data URL, local path, file or blob. */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { readableAddress } from '@/platform/common/local-address'
import * as files from '@/platform/files'
import { ReportingQueue, type Callbacks } from './callbacks'
import { cloudDiskApi } from './cloud-disk-api'
import { base64ToBlob, imagetoBlob, urltoImage } from './conversions'
import { newRelayRecord, relayUpload, type RelayRecord } from './relay-upload'
import { sourcePath } from './source-path'

type Source = string | Blob

export interface TransformmingFile extends RelayRecord {
  originSrc: Source
}

export class TransformFile extends ReportingQueue<TransformmingFile> {
  readonly transformQueue: TransformmingFile[] = []

  constructor({ srcs = [], ...callbacks }: { srcs?: (Source | null | undefined)[] } & Callbacks<TransformmingFile>) {
    super(callbacks)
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
    const file = await toFile(record.originSrc).catch((error: unknown) => {
      commonLog(`A source could not be converted: ${errorText(error)}`, 'error')
      return undefined
    })
    await relayUpload(this, record, file)
  }
}

async function toFile(source: Source): Promise<File> {
  const { data, type = data.type } = typeof source === 'string' ? await load(source) : { data: source }
  if ([type, data.type].some((each) => each.startsWith('text/javascript'))) throw new Error('Scripts are never stored')
  // Not `instanceof`: a file that was pasted into the editor's frame is of that frame's class.
  if (typeof source !== 'string' && 'name' in source) return source as File
  const extension = /(?:image|video|audio)\/([^;]+)/.exec(type)?.[1] ?? 'jpg'
  return files.rewrap(data, `TF_${Date.now()}.${extension}`, type)
}

async function load(source: string): Promise<{ data: Blob; type?: string }> {
  if (/^data:\S*base64/.test(source)) return { data: base64ToBlob(source) }
  if (/https?:/.test(source)) {
    // The editor adds the type to the addresses of its own attachments.
    const type = /&srctype=([^&]+)/.exec(source)?.[1]?.replace(/%2[fb]/gi, decodeURIComponent)
    return cloudDiskApi.networkdownload(source).then(
      (data) => ({ data, type }),
      () => loadInPage(source),
    )
  }
  if (isWeb) return loadInPage(source)
  // An address of the program's own keeps its type; the bytes of a plain path have none.
  const opened = async () => {
    const file = await files.open(sourcePath(source))
    return { data: file, type: source.startsWith('localapp:') ? file.type : '' }
  }
  return opened().catch(() => loadInPage(source))
}

/** The last resort: whatever the page itself can load. */
async function loadInPage(source: string): Promise<{ data: Blob }> {
  if (isWeb) return { data: await imagetoBlob(await urltoImage(source)) }
  const answer = await fetch(readableAddress(source.replace(/^file:\/\//, 'localapp://')))
  if (!answer.ok) throw new Error(`Request failed with status code ${answer.status}`)
  return { data: await answer.blob() }
}
