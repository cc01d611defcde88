/** The keys of `Storage` that belong to the program as a whole. The user's settings are in `data/common/stored-settings.ts`. */
import type { UseLoginMode } from './app-vocabulary'
import type { LoginRecord } from './user'

export interface HardwareInfo {
  brand?: string
  model?: string
  chipset?: string
  /** Such as "1440 x 900". */
  workAreaSize?: string
  scaleFactor?: number
  /** The first processor's name as JSON text. */
  cpus?: string
  graphics?: string
  /** In bytes. */
  totalMemory?: number
  /** The drives, such as "C: D:". */
  diskInfo?: string
  osVersion?: string
}

export interface ProgramValues {
  // The computer, as the main process finds it at each start.
  deviceId: string
  newDeviceId: string
  systemVersion: string | number
  hardwareInfo: HardwareInfo
  /** The streaming programs that are installed; "" when none was found. */
  liveBroadcastSoftwares: string | unknown[]
  channelCode: string
  isExport: boolean

  // Language and region.
  currentLanguage: string
  isRtl: boolean
  countryCode: string
  serverRoomLabel: string
  serverRoomEnv: string
  isSupportPexo: boolean
  isStrictComp: boolean

  // The account.
  userInfo: LoginRecord
  useLogin: { mode: UseLoginMode }
  logOutFlag: string
  /** 1 asks the next page to open the login dialog. */
  openLoginFlag: 0 | 1
  /** Copies of the account's settings, for the main process. */
  notifyOn: boolean | number
  EXIT_MODE: unknown
  MAC_LOGOUTMODE: string
  /** Removed at a logout. */
  calendarType: unknown
  enableCoverInstallFlag: unknown

  // The main window.
  bootStartTime: number
  /** When the main window's page was shown; "" once the window is closed. */
  openTime: { openTime: number | '' }
  rememberCloseMode: boolean
  closeHideStatus: number
  currentModuleName: string
  appModuleName: string
  moduleSort: string[]
  isExpand: unknown
  subWinSize: unknown
  subWinPosition: unknown

  // Updates.
  /** When updates were last looked for. */
  updateTime: number
  updateNow: 0 | 1
  confirmUpdate: 0 | 1
  updateDir: { updateDir?: string }
  closeAfterUpdate: { closeAfterUpdate: 0 | 1 }
  /** Each is stored once the user has been told of what an update brought. */
  newUserFlag: { value?: boolean }
  isv2flag: { value?: boolean }
  isv18flag: { value?: boolean }
  isv3flagFn: { value?: boolean }
  firstUpdateGuideIsShow: boolean
  /** macOS: the local services are started anew after an update. */
  updateRelaunchflags: string | number

  // Tips and notifications.
  netWork: { flag: boolean }
  spaceFull: { flag: boolean }
  sfTipsComplete: { flag: boolean }
  closeQuestNotify: boolean
  isQuestNotifyId: string | number
  notificationDownloadImage: boolean

  // The log archive that is still to be uploaded for a feedback.
  isReUploadLog: boolean
  logId: string | number
  logTimeStamp: string

  // Connecting.
  /** The `CONNECT_MODE` of the last connection. */
  connectFlag: string
  qrcodeAlreadyConnected: boolean
  /** Devices of the account connect by themselves. Absent: on. */
  LoginDevice: boolean
  usbAutoOpenBrolane: boolean
  openScreenSwitch: string

  // Kept for fields of the store `common`.
  backupDir: string
  screenShareIp: string
  uploadPercent: unknown
  progressVisible: boolean
  coordinationSetDlgOpened: boolean
  needShowCoordinationSetPopover: boolean
  needShowCoordinationSetGuide: unknown
  albumView: { albumView?: string }
}
