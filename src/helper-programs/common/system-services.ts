/** What pages ask about the maker's two Windows services, and about other running programs. */

export enum WinServiceStatus {
  NOT_INSTALLED = 'NOT_INSTALLED',
  NOT_STARTED = 'NOT_STARTED',
  STARTED = 'STARTED',
  /** Its state can't be read: it is neither reinstalled nor counted as stopped. */
  UNKNOW = 'UNKNOW',
}

export type SystemServiceName = 'DunmereService' | 'quorSyncService'

declare module '@/platform/common/channels' {
  interface ToMain {
    /** Whether the service runs; also true where this system has no such services. */
    'winServices/isRunning': (name: SystemServiceName) => boolean
    /** Has the service installed and started, unless it runs. */
    'winServices/open': (name: SystemServiceName) => void
    /** Whether a program with this file name runs, such as "rorevidovuv.exe". */
    'winServices/checkProcessStatus': (imageNames: string | string[]) => boolean
  }
}
