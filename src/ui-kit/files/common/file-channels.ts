/** What pages ask the main process about local files, and have answered at once. */

export interface FoundFile {
  filePath: string
  fileName: string
}

declare module '@/platform/common/channels' {
  interface Lookups {
    /** All files in the directory and below it. */
    'files/queryDir': (directory: string) => FoundFile[]
    /** The file itself, or all files of the directory. */
    'files/getDirFiles': (file: { path: string; name: string }) => FoundFile[]
    'files/createFolder': (path: string) => void
    'files/copyFile': (source: string, directory: string, name: string) => void
  }
  interface ToMain {
    /** The bytes behind a "localapp://" address. */
    'files/readLocal': (url: string) => Uint8Array
  }
}
