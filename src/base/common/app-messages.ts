/** The objects that are sent on the application's channels. */

export interface LanguageChange {
  /** Locale id, such as "zh_CN". */
  lang: string
  isRtl: boolean
}

export interface NotificationRequest {
  title: string
  content?: string
  /** A phone's notification: the app it comes from, and the phone's id for the click. */
  appName?: string
  pendingIntentId?: string
  /** A questionnaire: the address to open on a click. */
  questNotifyUrl?: string
}

export interface DragResult {
  isExistFailFile: boolean
  /** Files that don't exist. */
  failFileList: string[]
  error?: unknown
}

export interface PackedLogs {
  /** 0: the full archive; 1: the archive of the text files alone; 2: neither could be made. */
  errCode: 0 | 1 | 2
  /** The page's global variable that holds the archive as a `File`: its bytes stay on the disk. */
  zipBuffer: string
}
