/**
 * The records of the notes database, as the main process, the page and the notes cloud exchange them. Times are epoch
 * milliseconds. The sync service owns the tables, so nearly every column may be empty.
 */

/** The values of `deleted`. Mind the sense: 1 is the record that is still there. */
export const LIVE = 1
/** In the recycle bin; for a resource, taken out of its note. */
export const BINNED = 0
/** How long the recycle bin keeps a record: 60 days. */
export const BIN_KEEPS_MS = 60 * 24 * 60 * 60 * 1000
/** Deleted for good; the sync service removes the row after the upload. */
export const ERASED = -1

/** The `encryptType` of a note in the encrypted folder. */
export const ENCRYPTED = 1
/** The `ex1` of a note whose content isn't available on this computer. */
export const CONTENT_MISSING = '-1'
/** The `noteBookGuid` of a note in no notebook. */
export const NO_NOTEBOOK = '0'
/** The highest note format that this program knows. */
export const NOTE_SYNC_PROTOCOL_VERSION = 100
export const NOTE_TYPE_HAND_WRITE = 100

/** The kinds of records that the recycle bin and the cloud tell apart. */
export enum SyncType {
  Note = 0,
  Todo = 1,
  Doc = 2,
}

export interface SyncedRecord {
  guid: string
  createTime?: number
  updateTime?: number
  deleted?: number
  /** 1: changed since the last upload. */
  dirty?: number
  /** The cloud's version number; a record without one was never uploaded. */
  updateSequenceNum?: number | null
  /** A state number of the sync service. */
  localDataStatus?: number | null
}

export interface NoteRecord extends SyncedRecord {
  noteBookGuid?: string
  title?: string | null
  /** The note XML. */
  content?: string | null
  contentDigest?: string | null
  /** The content as it was last loaded or synced. */
  originContent?: string | null
  thumbnail?: string | null
  conflictTime?: number | string | null
  attrUpdateTime?: number
  contentUpdateTime?: number
  encryptType?: number | null
  type?: number
  syncProtocolVersion?: number | '' | null
  stickTop?: number | null
  stickTopTime?: number | null
  alarmTime?: number | null
  oldAlarmTime?: number | null
  importantLevel?: number | null
  bgColor?: number | null
  pictureMode?: number | string | null
  paperTexture?: number | string | null
  /** JSON of four numbers. */
  pageMargins?: string | null
  extWeb?: string | null
  symbolCnf?: string | null
  ex1?: string | null
}

/** The fields that the editor's document is made of. */
export const TEXT_FIELDS = ['content', 'title', 'pictureMode'] as const
export type NoteText = Pick<NoteRecord, (typeof TEXT_FIELDS)[number]>

export const textOf = ({ content, title, pictureMode }: NoteText): NoteText => ({ content, title, pictureMode })

export const isSameText = (a: NoteText, b: NoteText) =>
  (a.content ?? '') === (b.content ?? '') &&
  (a.title ?? '') === (b.title ?? '') &&
  (Number(a.pictureMode) || 0) === (Number(b.pictureMode) || 0)

/** A note as the table has it. */
export interface NoteRow extends Omit<NoteRecord, 'content' | 'conflictTime'> {
  contentNote?: string | null
  ex3?: number | string | null
}

/** A note as lists and the cache hold it. No column stands behind these fields. */
export interface Note extends NoteRecord {
  tags?: Tag[]
  resources?: Resource[]
  contentLoaded?: boolean
  /** The editor's form of a handwriting note. */
  hdwContent?: string
  /** The editor must load the note again. */
  needUpdate?: boolean
  /** Web build: while the user's changes aren't uploaded, the note as the cloud had it before them. */
  inCloud?: Note
  /** Web build: the versions of the note that were uploaded without an answer. The cloud may have stored any of them. */
  unanswered?: Note[]
  isMultiSelectd?: boolean
  bookColor?: string
}

export interface NoteBook extends SyncedRecord {
  name?: string
  /** The display name, unless it is blank. */
  nameNew?: string | null
  parentGuid?: string | null
  /** Among siblings, the larger comes first. */
  sort?: number
  iconColor?: string
  defaultNoteBook?: number
  /** In lists only: the number of its notes. */
  count?: number
  /** Marks "all notes" and "encrypted notes", which no note is assigned to. */
  isFunctionNote?: boolean
}

export interface Tag extends SyncedRecord {
  noteGuid: string
  name: string
  bgColor?: string
  type?: number
}

/** An attachment of a note: a file or a table. */
export interface Resource extends SyncedRecord {
  noteGuid: string
  name?: string
  /** The file's extension, or "table", "hdw" or "hdwPic". */
  mime?: string
  /** The file's id in the cloud storage. */
  resourceKey?: string
  domainAddr?: string | null
  resourceSize?: number | string | null
  /** 1 a file, 2 a table. */
  resType?: number
  /** The `guid` of the local `File` row. */
  fileID?: string
  sort?: number
  /** The editor's kind of attachment; 0 goes by the file type. */
  category?: number
  /** In lists only: the kind of file, and the address of its thumbnail. */
  clientType?: string
  url?: string
}

export type ResourceKind = Pick<Resource, 'mime' | 'category' | 'sort'>

export interface ResourceChanges {
  newResources?: Resource[]
  updateResources?: Resource[]
  toRemoveResources?: string[]
}

export interface Todo extends SyncedRecord {
  content?: string | null
  /** 0, 1 or 2; only type 0 has reminders. */
  type?: number
  sort?: number
  symbolInfo?: string | null
  bgColor?: number | string | null
  noticeType?: number | null
  reminderTime?: number | null
  ex1?: string | null
}

/** A to-do as the table has it. */
export interface TodoRow extends Omit<Todo, 'content'> {
  contentToDo?: string | null
}

export interface BinnedDocument extends SyncedRecord {
  name: string
  mime: string
  documentSize: number
  documentKey: string | null
  domainAddr: string | null
  status: number | null
}

export interface NoteUserInfo {
  defaultVireZuzaed?: number | null
  defaultTodoPopover?: number | null
}

export interface NoteCounts {
  totalNotes: number | null
  uncategorized: number | null
  encryptedNotes: number | null
}

export interface NoteBookStatus {
  noteCount: number
  encryptNoteCount: number
  newFormatCount: number
}

export interface NoteListQuery {
  /** 1 orders by creation; anything else by the last change. */
  sortField?: number
  maxEntries?: number
  /** Counts from 1. */
  pageNum?: number
  omitEncryptedNotes?: boolean | number
  /** The notebook, where the notes of one are asked for. */
  guid?: string
  isSeachEncryptNotes?: boolean
  /** These two are for the cloud only. */
  encryptType?: number
  syncProtocolVersion?: number
}

export interface NotePage {
  notes: Note[]
  /** The sort time of the page's last note; false when the page is empty. */
  chunkLowTime: number | false
}
