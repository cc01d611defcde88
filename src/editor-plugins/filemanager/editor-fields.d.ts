/** What the media plug-ins keep on the editor, and the events by which they work together. */
import type { NoArguments } from '../shared/events'

declare module 'hugerte' {
  /** Where a block's file is shown from. */
  interface ResolvedFile {
    src: string
    guid?: string
    /** Of a video whose first frame has loaded; the duration in seconds. */
    width?: number
    height?: number
    duration?: number
  }

  interface Editor {
    /** While one of these is set, a file is on its way and no undo level is added. */
    UploadFile?: boolean
    audioUploading?: boolean
    audiosaving?: boolean
    /** By block id. */
    uploadSuccessStore: Partial<Record<string, ResolvedFile>>
    /** By block id, what was written on its resource element after it was built. An undo brings back older states. */
    resourceDataStore: Partial<Record<string, Record<string, string | number>>>
    /** The timers of the blocks whose file has no address. */
    noResourceLoadPending: Set<number>
    noResourceLoadPendingTime: number
  }
}

declare module '../shared/events' {
  interface NoteEvents {
    /** Finds a file, by its stored id and domain or by its guid, and shows it in the block `uid`. */
    GuidToURL: { uid?: string; guid?: string; id?: string; domain?: string; filename?: string; callback?: () => void }
    QnoteFileInsertBefore: { fileName: string; fileSize: number; isLimit?: boolean }
    InsertSuccessNotice: { filename: string }
    QnoteOpenFileBySys: NoArguments
  }
}
