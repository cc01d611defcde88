/** The office documents beside the notes, as the database, the page and the notes cloud exchange them. */

export interface DocumentRecord {
  guid: string
  /** With its extension. */
  name: string
  /** The extension, without its dot. */
  mime: string
  documentSize: number
  deleted?: number
  createTime?: number
  updateTime?: number
  /** The stored file's id. */
  documentKey?: string | null
  /** The stored file's path; in the web build its server. */
  domainAddr?: string | null
  /** The sync service's state of the stored file. */
  status?: number | string | null
  /** The version mark of the lists, not the column of that name. */
  updateSequenceNum?: UpdateCount | null
}

/** Changes with every write. The cloud's is a number; the database's is "<newest time>-<greatest sequence number>". */
export type UpdateCount = number | string

export interface DocumentReceipt {
  guid: string
  updateSequenceNum: UpdateCount
  /** After a rename on the desktop: the new path. */
  domainAddr?: string
}

/** The ids of documents that must be read again, went to the recycle bin, and were deleted for good. */
export interface SyncChunks {
  documents?: string[]
  remove?: { documents?: string[] }
  delete?: { documents?: string[] }
  lastUpdateCount?: UpdateCount
}

export interface DocumentChunk {
  documents?: DocumentRecord[]
  remove?: { documents?: { guid: string }[] }
  delete?: { documents?: { guid: string }[] }
  updateCount?: UpdateCount
  /** The database could not read `documents`: their empty list doesn't mean that they are gone. */
  hasFailed?: true
}

export interface DocumentReads {
  doc_getDocSyncState(): { updateCount: UpdateCount }
  doc_getDocSyncChunk(request: { chunks?: SyncChunks }): DocumentChunk
  doc_getTotalNum(): number
  doc_getDocList(): DocumentRecord[]
  /** An unknown id gives {}. */
  doc_getDoc(request: { guid: string }): Partial<DocumentRecord>
}

export interface DocumentWrites {
  doc_createDoc(request: { syncUp: DocumentRecord[] }): DocumentReceipt[]
  /** Renames. A document whose file can't be renamed stays as it is, and gets no receipt. */
  doc_updateDoc(request: { syncUp: DocumentRecord[] }): DocumentReceipt[]
  /** `remove` goes to the recycle bin, `delete` is deleted for good. */
  doc_expungeDoc(request: { remove?: string[]; delete?: string[]; updateTime: number }): DocumentReceipt[]
  doc_recoverDoc(request: { documents: string[]; updateTime: number }): DocumentReceipt[]
}

export type DocumentType = 'word' | 'excel' | 'ppt' | 'pdf' | 'txt' | 'unknow'

/** A row of the documents screen. */
export interface DocumentRow extends Pick<DocumentRecord, 'guid' | 'domainAddr' | 'documentKey'> {
  displayName: string
  displayExt: string
  displayTime: string
  displaySize: string
  mimeType: DocumentType
  /** The upload's status, and its text. */
  displayStatus: '' | 'loading' | 'success' | 'fail'
  dispalyStatusDesc: string
  /** The time of the last change. */
  sortNumber: number
}
