/** What pages and the main process tell each other about local files; see `platform/files.ts`. */

export interface FileFacts {
  isDirectory: boolean
  size: number
  mtimeMs: number
  birthtimeMs: number
}

export interface FolderEntry extends FileFacts {
  name: string
  /** The folder as it was given, "/" and the name. */
  path: string
}

/** As in `Blob.slice`: `end` is the first byte that is left out. The whole file by default. */
export interface ByteRange {
  start?: number
  end?: number
}

export interface Progress {
  loaded: number
  /** 0 when the server doesn't say. */
  total: number
}

export interface CopyOptions {
  /** Fails with EEXIST instead of replacing a file. */
  keepExisting?: boolean
  /** The copy gets the access and modification times of the source. */
  keepTimes?: boolean
}

export interface RequestOptions {
  method?: string
  headers?: Record<string, string>
  /** The transfer fails with ETIMEDOUT once nothing has moved for this long. It may take any time as a whole. */
  idleMs?: number
}

export interface DownloadOptions extends RequestOptions {
  body?: string
}

export interface Downloaded {
  size: number
  headers: Record<string, string>
}

/** Names a long operation of one page, so that the page can follow and cancel it. */
export type JobId = string

/** A file on the disk, and its name in an archive. */
export interface ZipSource {
  name: string
  path: string
}

declare module './channels' {
  interface ToMain {
    'files/walk': (folder: string) => FolderEntry[]
    'files/stat': (path: string) => FileFacts | undefined
    'files/makeFolder': (path: string) => void
    'files/read': (path: string, start: number, length: number) => Uint8Array
    /** Puts the file into the page's global variable of this name. */
    'files/open': (path: string, variable: string) => void
    'files/beginWrite': (job: JobId, path: string) => void
    'files/append': (job: JobId, bytes: Uint8Array) => void
    'files/endWrite': (job: JobId, isComplete: boolean) => void
    'files/copy': (job: JobId, from: string, to: string, options: CopyOptions) => void
    'files/rename': (from: string, to: string) => void
    'files/remove': (path: string, recursive: boolean) => void
    'files/zip': (sources: ZipSource[], to: string) => void
    'files/md5': (job: JobId, path: string, range: ByteRange) => string
    'files/download': (job: JobId, url: string, path: string, options: DownloadOptions) => Downloaded
    'files/chooseSavePath': (defaultName: string) => string | undefined
    'files/cancel': (job: JobId) => void
  }
  interface ToPage {
    'files/progress': (job: JobId, progress: Progress) => void
  }
}
