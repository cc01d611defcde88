/** Stores a second copy of stored files, each under a new id, as when a block of a note is duplicated. */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import * as files from '@/platform/files'
import { ReportingQueue, type Callbacks } from './callbacks'
import { newRelayRecord, relayUpload, type RelayRecord } from './relay-upload'
import { fetchFromCloud, findDomains, type MetaInfo } from './stored-files'

export interface CopyingFile extends RelayRecord {
  originMetaId: string
  originDomain: string
}

export class CopyFile extends ReportingQueue<CopyingFile> {
  /**
   * `copyOne` finds a record by its place here, so records must not be removed or reordered.
   */
  readonly copyQueue: CopyingFile[] = []

  constructor({ metaInfos = [], ...callbacks }: { metaInfos?: MetaInfo[] } & Callbacks<CopyingFile>) {
    super(callbacks)
    for (const entry of metaInfos) this.addMetaInfo(entry)
  }

  addMetaInfo(entry?: MetaInfo) {
    if (!entry?.metaId) return
    const origin = { originMetaId: entry.metaId, originDomain: entry.domain ?? '', fileName: entry.filename ?? '' }
    // The origin is spread last, so that its file name replaces one set by `newRelayRecord`.
    this.copyQueue.push({ ...newRelayRecord(this.copyQueue.length), ...origin })
  }

  /**
   * Looks up the missing domains in one call, then begins all copies without waiting for them. It
   * resolves while they may still be running.
   */
  async start() {
    const unknown = this.copyQueue.filter(({ originDomain }) => !originDomain)
    const domains = await findDomains(unknown.map(({ originMetaId }) => originMetaId))
    for (const record of unknown) record.originDomain = domains.get(record.originMetaId) ?? ''
    for (const { index } of this.copyQueue) void this.copyOne(index)
  }

  async copyOne(index: number) {
    const record = this.copyQueue[index]
    if (!record) return
    this.onStart(record)
    // A failed read is logged and passed on as undefined, not thrown, because `start` doesn't wait
    // for this promise and could not catch it.
    const file = await readOrigin(record).catch((error: unknown) => {
      commonLog(`${record.originMetaId} can't be copied: ${errorText(error)}`, 'error')
      return undefined
    })
    await relayUpload(this, record, file)
  }
}

async function readOrigin({ originMetaId, originDomain, fileName }: CopyingFile): Promise<File> {
  // In the web build the bytes come from the cloud by id and domain. On the desktop the domain
  // alone is enough, as it is what `files.open` takes.
  const data = await (isWeb ? fetchFromCloud(originMetaId, originDomain) : files.open(originDomain))
  return files.rewrap(data, fileName)
}
