/** The bridge module "album": the file work that a page can't do itself. */
import type { SyncCommand } from '@/base/common/sync-messages'
import type { PhotoTrailer } from './photo-trailer'
import type { EditedRow } from './requests'
import type { VideoFacts } from './video-analyser'

/** Files are hashed in chunks of this size, in the page as in the main process. */
export const MD5_CHUNK_BYTES = 2 * 1024 * 1024

export interface Failure {
  error: string
}

/** The first failure among the files of a move, copy or split. The other rows have their files. */
export interface RowFailure extends Failure {
  /**
   * These rows are as before the edit, or deleted if it made them, by the next start at the latest. The sync service must
   * not be told of them.
   */
  undoneIds?: number[]
}

export interface ChosenItem {
  originPath: string
  fileName?: string
}

export interface FileTransfer {
  originPath: string
  savePath: string
}

export interface RowTransfer {
  updateData: EditedRow[]
  customSavePath: string
}

export interface FileStatus {
  size: number
  mode: number
  atimeMs: number
  mtimeMs: number
  /** The content type by the file's extension; false for an unknown one. */
  type: string | false
}

declare module '@/base/common/bridge' {
  interface BridgeMethods {
    'album/triggerOperateMessage': (message: SyncCommand) => { msg: string }
    'album/makeDir': (folders: { pathArr: string[] }) => { code: 1 } | Failure
    /** Asks the user for a place. The reply is empty when the user cancels. */
    'album/saveData': (choice: { selectList: ChosenItem[] }) => { data: string } | Failure | undefined
    /** A listener: 1 for each chunk, "ok" at the end, also after a cancel. */
    'album/copyData': (transfer: FileTransfer) => { message: 1 | 'ok' } | Failure
    'album/copysData': (transfer: RowTransfer) => RowFailure | undefined
    'album/moveData': (transfer: FileTransfer) => Partial<Failure>
    'album/movesData': (transfer: RowTransfer) => RowFailure | undefined
    'album/getThumb': (thumbnail: { savePath: string; buffer: Uint8Array }) => { message: 'ok' } | Failure
    /** The rows with the MD5 of their new files. A failure lists the rows whose files were written all the same. */
    'album/saveGroups': (split: { insertData: EditedRow[] }) => EditedRow[] | (RowFailure & { savedList?: EditedRow[] })
    'album/existsFile': (choice: { selectList: ChosenItem[] }) => {
      existsList: ChosenItem[]
      noExistsList: ChosenItem[]
    }
    'album/existFile': (row: { save_dir: string; original_data: string }) => boolean
    'album/getLocalFileStatInfo': (file: { filePath: string }) => { stat?: FileStatus }
    'album/getVideoMetadata': (file: { path?: string }) => { date: Partial<VideoFacts> | '' }
    /** A listener: the progress after each chunk, and with progress 1 the digest. `data` is "error" on failure. */
    'album/getLocalFileMd5': (file: { path: string }) => { progress?: number; data?: string }
    'album/analysisLocalFile': (file: { path: string }) => { data: PhotoTrailer | 'error' }
    'album/removeFile': (file: { path: string }) => { data: 'ok' | 'error' }
    'album/removeCancledUploadFile': (files: { filePath: string; thumbPath: string }) => { data: 'ok' }
  }
}

declare module '@/platform/common/channels' {
  interface ToMain {
    /** Cancels every `copyData` in progress. */
    albumCancelImport: () => void
  }
}
