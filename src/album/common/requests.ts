/** What the album's list and edit operations take and answer. */
import type { AlbumRow, BucketId, ItemPaths, MediaType, NavType } from './rows'

export interface ListRequest {
  navType?: NavType
  mediaType?: MediaType | ''
  /** A folder's id or its bucket's. */
  folderId?: BucketId
  /** Counted from 1. */
  pageNum: number
  pageSize: number
  /** Answer all pages up to `pageNum` at once. */
  isRefresh?: boolean
  isReFreshImportData?: boolean
  _ids?: number[]
}

export type ListedRow = AlbumRow & ItemPaths & { filePath: string; iconSrc: string }

export interface ListPage {
  status: 0
  hasMore: boolean
  fileList: ListedRow[]
  serverTime: number
  /** The server's paging mark. */
  preMetaId?: string
}

export interface CountRequest {
  navType: NavType
  folderId?: BucketId
}

export interface FileCounts {
  IMG: number
  VIDEO: number
}

export type DetailRow = AlbumRow & ItemPaths & { thumbURL: string; originURL: string }

/** Items to be moved or copied, and the album that they go to. */
export interface TransferRequest {
  /** Whole rows, despite the name. */
  sourceMetaIdList: AlbumRow[]
  destFolderId: string
  clientPath: string
  clientPathAlias: string
  clientBucketId: BucketId
  clientBucketDisplayName: string
}

/** A row of the target album that stands in the way of the arriving item named `sourceFileName`. */
export type ConflictRow = AlbumRow & { sourceFileName?: string }

/** The user's answer to the conflicts that a move or copy reported. */
export interface ConflictRequest {
  params: TransferRequest
  data: ConflictRow[]
  type: 'move' | 'copy' | 'import'
}

/** A row as an edit leaves it, with the files that the bridge has yet to bring to its paths. */
export type EditedRow = AlbumRow &
  Partial<ItemPaths> & {
    oldFilePath?: string
    old_thumb_data?: string
    /** The member of a burst group that a single photo was made from. */
    oldId?: number
    /** Marks the former row of a moved item that the cloud doesn't know yet. It has no files of its own. */
    isOnceData?: boolean
  }

export interface SplitRequest {
  isSaveAll: boolean
  list: Pick<AlbumRow, '_id' | 'metaId'>[]
  firstItem: AlbumRow & { version?: number }
}

/** An item on its way into an album. */
export interface Arrival {
  fileName: string
  clientBucketId: BucketId
  newFileSize?: number | string
}

export interface ArrivalName {
  newFileName: string
  /** A live item of the album that the arriving one repeats. */
  repeatFileObj?: ConflictRow
}
