/** What the page and the notes cloud exchange to keep in step. A "usn" is an `updateSequenceNum`. */
import type { Note, NoteBook, Resource, SyncType, Tag } from './records'

export const RECORD_KINDS = ['noteBooks', 'notes', 'tags', 'resources'] as const
export type RecordKind = (typeof RECORD_KINDS)[number]

export type ByKind<T> = Record<RecordKind, T[]>

export interface RecordSet {
  noteBooks: NoteBook[]
  notes: Note[]
  tags: Tag[]
  resources: Resource[]
}

export type GoneRecords = Partial<ByKind<{ guid: string; updateSequenceNum?: number | null }>>

type Guids = Partial<ByKind<string>>

/** The guids of rows that were added or changed, deleted for good, and moved to the recycle bin. */
export interface NoteChangeSet extends Guids {
  delete?: Guids
  remove?: Guids
}

/** Changed records, and those that are gone: `delete` for good, `remove` into the recycle bin. */
export interface RecordChanges extends Partial<RecordSet> {
  delete?: GoneRecords
  remove?: GoneRecords
}

export interface ChunkRequest {
  type: SyncType
  afterUsn?: number
  maxEntries: number
  syncProtocolVersion: number
}

export interface Chunk extends RecordChanges {
  /** The server's newest usn. */
  updateCount: number
  /** The newest usn in this chunk. */
  chunkHighUsn?: number
}

interface Upload {
  type: SyncType
  lastUpdateCount?: number
}

/** Without `content` the server keeps what it has, unless `contentKey` "0" says that the content was cleared. */
export type UploadedNote = Omit<Note, 'originContent' | 'inCloud' | 'unanswered'> & { contentKey?: '0' }

export interface UploadSet extends Upload, RecordSet {
  notes: UploadedNote[]
}

export interface DeleteSet extends Upload {
  delete: ByKind<string>
  remove: ByKind<string>
}

export interface CombinedUpload extends Upload {
  createSync?: UploadSet
  updateSync?: UploadSet
  deleteSync?: DeleteSet
}

/** A record that the server has stored, with its new usn. */
export interface Receipt {
  guid: string
  updateSequenceNum: number
}

export interface UploadReply extends Partial<ByKind<Receipt>> {
  updateCount: number
}

/** The code of a refusal whose `data` names a record that exists already. */
export const ALREADY_EXISTS = 50_300

export const noRecords = (): ByKind<never> => ({ noteBooks: [], notes: [], tags: [], resources: [] })
