/** The fields of the editor that several plug-ins, or plug-ins and host, share. */
import type { DomParser } from 'hugerte'

declare module 'hugerte' {
  /** A stored file that the saved note doesn't list among its resources yet. */
  interface MetaSource {
    metaId: string
    domain?: string
    fileSize?: number
    fileName?: string
  }

  interface Editor {
    /** For note content that is parsed again inside a block. It has the rules of inline elements and no others. */
    secondParser: DomParser
    /** The note that the host shows, and its type. */
    qnoteGuid?: string
    qnoteType?: number
    /** Set by the host while its picture viewer is open. */
    isPreviewStatus?: boolean
    qnoteSelctionChanging?: boolean
    /** Whether the last insertion was refused for the note's block weight. */
    CharOverLimit?: boolean
    /** The toast of the next successful copy; a cut sets its own. */
    copySuccessText?: string
    /** While one of these is set, a change is half done and gets no undo level. */
    fontInsertFlag?: boolean
    baseIgnoreUndoFlag?: boolean
    QnoteIsDragging?: boolean
    /** Resource guid to its file; for a table, its file name to its guid. */
    metaSourceMap?: Record<string, MetaSource | string>
  }
}
