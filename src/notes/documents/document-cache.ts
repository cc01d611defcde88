/** The page's list of the account's documents, its update count, and the changes that wait to be read. */
import { isWeb } from '@/base/common/build'
import type { DocumentRecord, DocumentRow, SyncChunks, UpdateCount } from '../common/documents'
import { LIVE, SyncType } from '../common/records'
import { guidsOf, without } from '../list-helpers'
import { fileType, formatDate, formatFileSize, replaceExt } from './texts'
import { mergeModifiy } from './utilities'

export type DisplayDocument = DocumentRecord & DocumentRow

type Change = Partial<DisplayDocument> & { guid: string }

/** The `status` of a file whose upload has failed. */
const UPLOAD_FAILED = '2'

const STATUS_TEXTS = { '': '', loading: '正在同步', success: '同步完成', fail: '同步失败' }
export const statusFields = (displayStatus: DocumentRow['displayStatus']) => ({
  displayStatus,
  dispalyStatusDesc: STATUS_TEXTS[displayStatus],
})

export const isLive = ({ deleted }: DocumentRecord) => String(deleted) === String(LIVE)

const data = {
  type: SyncType.Doc,
  lastUpdateCount: 0 as UpdateCount,
  maxSize: 0,
  /** Newest first. A document in the recycle bin may be among them. */
  documents: [] as DisplayDocument[],
  /** Sync chunks are waiting. */
  refresh: false,
  syncChunks: {} as SyncChunks,
  inited: false,
}

function setRefresh(refresh: boolean) {
  data.refresh = refresh
  if (!refresh) data.syncChunks = {}
}

/** Copies of the stored documents, with the given fields laid over them. */
function findDocData(changes: Change[]): DisplayDocument[]
function findDocData(change: Change): DisplayDocument | undefined
function findDocData(given: Change | Change[]) {
  const wanted = new Set(guidsOf([given].flat()))
  const stored = data.documents.filter(({ guid }) => wanted.has(guid))
  const found = mergeModifiy<DisplayDocument>(stored, given, 'guid')
  return Array.isArray(given) ? found : found[0]
}

function setDocuments(documents: DisplayDocument[]) {
  Object.assign(data, { documents, maxSize: documents.length })
}

export const documentCache = {
  data,
  getRefresh: () => data.refresh,
  setRefresh,
  getSyncChunks: () => data.syncChunks,
  clearSyncChunks: () => setRefresh(false),
  getUSN: () => data.lastUpdateCount,
  setUSN: (count: UpdateCount) => void (data.lastUpdateCount = count),
  findDocByUSN: (count: UpdateCount) => data.documents.find(({ updateSequenceNum }) => updateSequenceNum === count),
  findDocByName: (name: string) => data.documents.find((document) => document.name === name),
  selectFileName: (name: string) => data.documents.filter((document) => document.name === name),
  findDocData,
  removeDocData: (guids: string[]) => setDocuments(without(data.documents, guids)),

  /** Chunks that a failed pull has left waiting stay. */
  setSyncChunks(chunks: SyncChunks) {
    data.syncChunks = data.refresh ? joinChunks(data.syncChunks, chunks) : chunks
    data.refresh = true
  },

  /** Records without an id, as a read that found nothing gives them, are skipped. */
  mergeDocData(given: Partial<DocumentRecord> | Partial<DocumentRecord>[] = []) {
    const records = [given].flat().filter((record): record is DocumentRecord => Boolean(record?.guid))
    if (!records.length) return
    const merged = [...records.map(toDisplayDocument), ...without(data.documents, guidsOf(records))]
    setDocuments(merged.sort((a, b) => b.sortNumber - a.sortNumber))
  },

  clear() {
    setDocuments([])
    setRefresh(false)
    data.lastUpdateCount = 0
  },
}

/** What the later chunks say about a document holds: it may have been removed, and then recovered. */
export function joinChunks(earlier: SyncChunks, later: SyncChunks): SyncChunks {
  const named = new Set([later, later.remove, later.delete].flatMap((part) => part?.documents ?? []))
  const join = (first?: Pick<SyncChunks, 'documents'>, second?: Pick<SyncChunks, 'documents'>) => ({
    documents: [...(first?.documents ?? []).filter((guid) => !named.has(guid)), ...(second?.documents ?? [])],
  })
  const gone = { remove: join(earlier.remove, later.remove), delete: join(earlier.delete, later.delete) }
  return { ...later, ...join(earlier, later), ...gone }
}

function toDisplayDocument(record: DocumentRecord): DisplayDocument {
  // The cloud may send a date as a string.
  const [createTime, updateTime] = [record.createTime, record.updateTime].map((time) => time && +new Date(time))
  const sortNumber = updateTime || createTime || 0
  const mime = record.mime ?? ''
  return {
    ...record,
    createTime,
    updateTime,
    sortNumber,
    mimeType: fileType(mime),
    displayName: replaceExt(mime, record.name ?? ''),
    displayExt: mime.replace('.', ''),
    displayTime: formatDate(sortNumber),
    displaySize: formatFileSize(record.documentSize),
    ...statusFields(!isWeb && String(record.status).trim() === UPLOAD_FAILED ? 'fail' : ''),
  }
}
