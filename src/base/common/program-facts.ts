/** What a page can't know of itself: the system that the program runs on, and its folders. */
export interface ProgramFacts {
  platform: 'win32' | 'darwin'
  /** Between the parts of a file path. */
  pathSeparator: '\\' | '/'
  /** The user's documents folder. */
  documents: string
  /** The system's folder for the data of all programs. */
  appData: string
  /** The program's own folder in it. */
  userData: string
  /** Holds the pages, and with them the files of `static/`. */
  pages: string
}

declare module '@/platform/common/channels' {
  interface Lookups {
    'program/facts': () => ProgramFacts
  }
  interface ToMain {
    /** The processor's architecture, or null when the system doesn't tell. */
    'program/architecture': () => string | null
  }
}
