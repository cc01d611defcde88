/** How the documents feature talks to its screen, and to itself, over the page's bus. */
import type { DownloadingFile, UploadingFile } from '@/data/files'
import type { DocumentRow, SyncChunks } from '../common/documents'

/**
 * `as const` keeps each value a literal type. The computed keys of `BusEvents` below need that:
 * with plain `string` values they would not compile.
 */
export const event = {
  storage_init: 'notedoc-storage-init',
  async_start: 'notedoc-sync-start',
  async_end: 'notedoc-sync-end',
  create: 'notedoc-file-create',
  create_confirm: 'notedoc-file-create-confirm',
  create_start: 'notedoc-file-create-start',
  create_end: 'notedoc-file-create-end',
  create_progress: 'notedoc-file-create-progress',
  rename: 'notedoc-file-menu-action-rename',
  rename_confirm: 'notedoc-file-rename-confirm',
  rename_start: 'notedoc-file-rename-start',
  rename_end: 'notedoc-file-rename-end',
  deleted: 'notedoc-file-menu-action-delete',
  phy_deleted: 'notedoc-file-menu-action-phy-delete',
  delete_confirm: 'notedoc-file-delete-confirm',
  delete_start: 'notedoc-file-delete-start',
  delete_end: 'notedoc-file-delete-end',
  open: 'notedoc-file-menu-action-open',
  prompt: 'notedoc-file-prompt',
  refresh_render: 'notedoc-refresh-render',
  recover_confirm: 'notedoc-recover-confirm',
  copy: 'notedoc-copy-file',
  cut: 'notedoc-cut-file',
  download: 'notedoc-download-file',
  recover: 'notedoc-recover-file',
  recover_end: 'notedoc-recover-end',
  download_start: 'notedoc-download-start',
  download_progress: 'notedoc-download-progress',
  download_end: 'notedoc-download-end',
  dialog_state_change: 'notedoc-dialog-state-change',
  recover_download_start: 'notedoc-recover-download-start',
  recover_download_end: 'notedoc-recover-download-end',
  recover_cancel_end: 'notedoc-recover-cancel-end',
  async_download_progress: 'notedoc-async-download-progress',
  sync_recycle_doc_finish: 'sync-recycle-doc-finish',
  select_all: 'notedoc-select-all',
} as const

/** Says which stack of the undo history replays a request. The user's own requests have none. */
export type Replay = 'undo' | 'redo'

export interface CreateRequest {
  /** "upload" opens the file picker. With the key of a template, the new document is opened. */
  type: string
  files?: File[]
}

/**
 * The name comes in two parts, without the dot: `a.txt` has `displayName` "a" and `displayExt`
 * "txt".
 */
type NamedRow = Pick<DocumentRow, 'guid' | 'displayName' | 'displayExt'>

/**
 * `newInfo` may be a copy of the whole old row with another `displayName`; `guid` says which
 * document is meant.
 */
export interface RenameRequest {
  oldInfo: NamedRow
  newInfo: NamedRow
  from?: Replay
}

export interface RecoverRequest {
  /**
   * Ids of documents, not rows. A deletion takes the same list, so each of the two operations can
   * hand its list to the other as its inverse.
   */
  list: string[]
  from?: Replay
}

/**
 * When `isPhy` is true, no inverse is recorded, so such a request can't be undone.
 */
export interface DeleteRequest extends RecoverRequest {
  /** For good, not into the recycle bin. */
  isPhy: boolean
}

/** How far the sync service has got with fetching files that are missing here. */
export interface DownloadOutcome {
  /**
   * "doc" for the answers about documents, "note" for those about resources.
   */
  type: 'doc' | 'note'
  /**
   * `progress` is a number here even where the service sends a string: a resource "r" with
   * progress "40" arrives as 40 when reported as downloading, and as 100 when reported as
   * cancelled. An answer that names no file still gives one entry, with an empty `guid`.
   */
  data: { status: number; guid: string; progress: number }[]
}

/**
 * Merges these signatures into the bus's own interface, so that the compiler checks the arguments
 * of an event against its listeners. A change to a signature here therefore has to be matched
 * wherever the event is emitted or heard.
 */
declare module '@/base/event-bus' {
  interface BusEvents {
    [event.storage_init]: () => void
    [event.create_confirm]: (request: CreateRequest) => void
    /**
     * `Required` makes `files` certain for the listener, though the request may come without it.
     */
    [event.create_start]: (accepted: Required<CreateRequest>) => void
    [event.create_progress]: (upload: UploadingFile) => void
    [event.create_end]: (isDone: boolean) => void
    [event.rename]: (row: DocumentRow) => void
    [event.rename_confirm]: (request: RenameRequest) => void
    [event.rename_start]: () => void
    /**
     * `data` repeats the `from` of a replayed request: undoing a rename ends with `{ success:
     * true, data: 'undo' }`, while a name that is refused gives just `{ success: false }`.
     */
    [event.rename_end]: (outcome: { success: boolean; data?: Replay }) => void
    [event.deleted]: (rows: DocumentRow[]) => void
    [event.phy_deleted]: (rows: DocumentRow[]) => void
    [event.delete_confirm]: (request: DeleteRequest) => void
    [event.delete_start]: () => void
    [event.delete_end]: (isDone: boolean) => void
    [event.open]: (document: string | { guid: string }) => void
    [event.prompt]: (key: 'no_office') => void
    /** The recycle bin has recovered these documents. */
    [event.recover_confirm]: (chunks: SyncChunks) => void
    /**
     * Whole rows, because copying and cutting look for the file at each row's `domainAddr`.
     */
    [event.copy]: (rows: DocumentRow[]) => void
    [event.cut]: (rows: DocumentRow[]) => void
    [event.download]: (row: DocumentRow) => void
    [event.recover]: (request: RecoverRequest) => void
    /** Only a failure carries a value. */
    [event.recover_end]: (isDone?: false) => void
    [event.download_start]: (download: DownloadingFile) => void
    /**
     * Also emitted once more with the final record, right before `download_end`.
     */
    [event.download_progress]: (download: DownloadingFile) => void
    [event.download_end]: (download: DownloadingFile) => void
    [event.dialog_state_change]: (isOpen: boolean) => void
    [event.recover_download_end]: (outcome: DownloadOutcome) => void
    [event.recover_cancel_end]: (outcome: DownloadOutcome) => void
    [event.async_download_progress]: (progress?: { total: number; finish: number }) => void
    [event.sync_recycle_doc_finish]: (result: 'success') => void
    [event.select_all]: (key: KeyboardEvent) => void
  }
}
