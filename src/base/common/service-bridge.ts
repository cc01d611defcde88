/** Bridge methods that aren't about windows: services, exports, login items, folders, facts about the computer. */
import type { SyncServiceMessage } from './sync-messages'

/**
 * Zero is success, so a truthiness test on the code finds a failure. The enum is a runtime value,
 * so whoever compares codes needs a plain import of it, not a type-only one.
 */
export enum ExportFileCode {
  ENUM_RESULT_SUCCESS = 0,
  ENUM_RESULT_PARAME_NUM_ERROR = 1,
  ENUM_RESULT_PARAME_TYPE_ERROR = 2,
  ENUM_RESULT_FILE_NOT_EXIST = 3,
  ENUM_RESULT_FILE_IS_OCCUPY = 4,
  ENUM_RESULT_NO_INSTALL_OFFICE = 5,
  ENUM_RESULT_HTML2PDF_FAILED = 6,
  ENUM_RESULT_HTML2DOC_FAILED = 7,
  ENUM_RESULT_PDF2DOC_FAILED = 8,
  ENUM_RESULT_FAILED = 99,
}

export interface ExportRequest {
  /** HTML. */
  contentStr: string
  type: 'pdf' | 'word'
  landscape?: boolean
}

/**
 * The type doesn't tie `data` to `code`: even after `ENUM_RESULT_SUCCESS` a caller has to handle
 * undefined bytes.
 */
export interface ExportResult {
  msg: string
  code: ExportFileCode
  data?: Uint8Array
}

export interface LoginItemRequest {
  /** Relative to the program's folder. */
  path: string
  name: string
  openAtLogin: boolean
  /** Also start or end the program now. */
  isSyncSwitch?: boolean
}

export interface ComputerInfo {
  pcDeviceName: string
  pcDeviceId: string
  /**
   * A literal type: an implementation that returns another number, or a plain `number`, doesn't
   * compile.
   */
  clientId: 222
  pcModelCode: 'Mac' | 'Windows'
}

/**
 * Merges these entries into the `BridgeMethods` of `./bridge`, as the window methods do from their
 * own module. Each key is the method's name, the parameter its request and the return type its
 * answer. None of this exists at runtime: an entry lets a call compile but doesn't implement it.
 * Declaring a key again with a different type is a compile error.
 */
declare module './bridge' {
  interface BridgeMethods {
    /** A command for the sync service. */
    'common/triggerUpdateMessage': (message: SyncServiceMessage) => { msg: string }
    /** A listener: every message of the sync service. */
    'common/monitorUpdateMessage': (window: { winId: string | number }) => SyncServiceMessage
    'common/repairWinService': () => void
    'common/triggerExportFile': (request: ExportRequest) => ExportResult
    'common/exportDialogSave': (path: string) => void
    'common/triggerRecallOfficeSoft': (document: { filePath: string }) => { msg: string; err?: unknown }
    'common/imagesCompress': (request: { imgUrls: string[]; tempId: string }) => {
      /**
       * Separate from `ExportFileCode`; here too `data` may be absent whatever the code.
       */
      code: 0 | 1
      msg: string
      data?: string[]
    }
    'common/clearTemp': (folder: { tempId: string }) => boolean
    'common/setLoginItemSettings': (settings: { openAtLogin: boolean | number }) => void
    'common/getLoginItemSettings': () => { openAtLogin: boolean }
    'common/setLoginOtherSettings': (request: LoginItemRequest) => void
    'common/askForMediaAccess': () => boolean
    /** A listener: the computer's clock or time zone was changed. */
    'common/systemTimeChange': () => unknown
    'common/openMacAllService': () => void
    'common/getDeviceInfo': () => ComputerInfo
    'common/openBrowser': (page: { url: string }) => void
    'mac/setLoginItemSettings': (settings: { openAtLogin: boolean }) => void
    'mac/getLoginItemSettings': () => { openAtLogin: boolean }

    'notification/makeDir': (folders: { pathArr: string[] }) => { code: 1 }
    'notification/writeFile': (file: { originPath: string; base64: string }) => { message: 'ok' | 'err' }
    'notification/existsFile': (file: { originPath: string }) => { isExist: boolean }
    'notification/saveFile': (file: { fileName: string; originPath: string }) => { message: 'ok' }
  }
}
