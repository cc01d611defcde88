/** What the store `common` holds when a page starts, and what its fields mean. */
import { getAppVersion } from '@/base/common/build'
import { checkLocalDataMode, ConnectButtonType, UPGRADE_STATUS_ENUM, UseLoginMode } from '@/base/common/app-vocabulary'
import { Storage, type KeyHolding } from '@/base/common/storage'
import { ResCodeEnum, SyncModuleEnum, type SyncServiceMessage } from '@/base/common/sync-messages'
import { emptyUserInfo, type UserInfo } from '@/data/common/account'
import type { AppInfo } from '@/data/common/app-info'
import type { AdbDeviceEntry, DeviceRecord, FoundDevice } from '@/protocol/common/device-record'
import type { MtpDeviceEntry } from '@/protocol/common/page-channels'
import { CONNECT_STATE, DeviceType, NETWORK_SCAN_STATE, SCAN_STATE } from '@/protocol/common/vocabulary'

/** A page of the connection dialog. The store's copy stays in place when the dialog closes. */
export interface ConnectionPage {
  show: boolean
  pageName: string
  data: Record<string, unknown>
}

/** A connected device as the screens show it: a copy, never the live `MobileDevice`. */
export interface ShownDevice {
  connectionId: string
  device: DeviceRecord
  /** Makes passing a `MobileDevice` a type error: the store would hold it live and miss its changes. */
  ws?: never
}

/** A connected `MobileDevice` that is about to be replaced. It is the live object, so that it can be closed. */
export interface ReplacedDevice {
  connectionId: string
  device: DeviceRecord
  disconnect(isSwitchToUsb?: boolean): unknown
}

export interface FileTransferRecord {
  id: string
  fileName: string
  originName?: string
  /** When it was transferred, in ms. */
  ts: number
  fileSize: number
  /** "pc", or the device's name. */
  from: string
  to: string
  /** 0 done, 1 failed, 2 the file is no longer there. */
  status: number
  savePath: string
}

export interface CommonState {
  // The account.
  userInfo: UserInfo
  appInfo: AppInfo
  checkLoginMode: UseLoginMode | undefined
  checkLocalDataMode: checkLocalDataMode

  // The program and its settings.
  /** Empty: the default folder; see the getters. */
  backupDir: string
  screenRecordDir: string
  highLightPlaybackDir: string
  netStatus: boolean
  /** What kind of failure the last request to a server met. */
  fbNetStatus: number
  lang: string
  isRtl: boolean
  hour12: boolean
  /** The program starts with the system. */
  loginItem: number | boolean
  upgradeStatus: UPGRADE_STATUS_ENUM
  isUpdate: boolean
  /** A newer version of the program is there. */
  hasUpdateRedDot: boolean
  displayDialogName: 'setup' | ''
  spaceStatus: { status: boolean; data: 'SPACE_FULL' | 'SPACE_NOT_ENOUGH' | '' }
  /** A page of the mirroring settings has been opened. */
  getAppScreenData: boolean
  processArgv: string[]
  currentBatchReportList: unknown[]
  currentModuleName: string
  moduleOrderList: string[]
  windowCollapse: boolean | undefined
  hiddenTodos: boolean

  // The last message of the sync service for each module.
  albumModuleRenewInfo: SyncServiceMessage
  infoModuleRenewInfo: SyncServiceMessage
  calendarModuleRenewInfo: SyncServiceMessage
  noteModuleRenewInfo: SyncServiceMessage
  commonModuleRenewInfo: SyncServiceMessage

  // The connection dialog and the attempt that it shows.
  connectionModal: ConnectionPage
  connectPageHistory: ConnectionPage[]
  ui_connect_state: CONNECT_STATE
  /** "REQUESTING" while a found device has not yet agreed to be connected. */
  connectingStyle: 'CONNECTING' | 'REQUESTING'
  isAutoConnect: boolean
  selectDeviceType: DeviceType
  currentPhone: DeviceRecord | null
  phoneReadytoConnect: DeviceRecord | null
  ScanCodeReadytoConnectPhoneInfo: DeviceRecord | null
  lastScanConnectionInfo: DeviceRecord | null
  connectButtonType: ConnectButtonType
  connectStyle: string
  webconnectid: string
  wssocket: WebSocket | null

  // Connected devices.
  currentShowPhone: DeviceRecord | null
  currentShowPad: DeviceRecord | null
  /** In the order in which they were connected. */
  currentShowDeviceList: ShownDevice[]
  /** Closed once a phone has scanned the QR code. */
  disconnectDevice: ReplacedDevice | null
  /** The device whose settings are shown. */
  currentSelectDevice: DeviceRecord | null
  phoneState: Record<string, unknown>
  /** The upgrade dialog of the phone's companion app is shown. */
  updateDialogIsShow: boolean
  firstUpdateGuideIsShow: boolean

  // Devices that were found.
  device_list: AdbDeviceEntry[]
  bleDevices: FoundDevice[]
  bleScanState: SCAN_STATE
  isBleSearching: boolean
  localNetworkDevices: FoundDevice[]
  localNetworkState: NETWORK_SCAN_STATE
  isWlanSearching: boolean
  preConnectDevices: FoundDevice[]
  usbPreConnectDevice: MtpDeviceEntry[]

  // The phone's Wi-Fi: "0" poor, "1" middle, anything else good.
  wifi_quality: string
  /** The last three, oldest first. */
  wifi_quality_list: string[]
  /** The value that was last dropped from that list. */
  wifi_quality_shift: string
  dual_wifi: boolean
  /** In MHz, by `mobileDeviceId`. */
  wifi_frequency: Record<string, number>

  // Mouse and keyboard coordination.
  coordinationSetDlgOpened: boolean
  needShowCoordinationSetPopover: boolean
  needShowCoordinationSetGuide: unknown
  coordinationOpenings: { phone: boolean; pad: boolean }

  // Screen sharing of the web build, and files.
  isScreenShare: boolean
  screenShareIp: string
  /** The progress of each dropped file. */
  uploadPercent: { loaded: number; total: number }[]
  progressVisible: boolean
  transferRecords: FileTransferRecord[]
  transferRecordShow: boolean
}

/** Versions whose first start after an update shows what is new. */
const GUIDED_VERSIONS = ['2.1.0', '13.6.0']

export function initialCommonState(): CommonState {
  return {
    userInfo: emptyUserInfo(),
    appInfo: initialAppInfo(),
    checkLoginMode: storedLoginMode(),
    checkLocalDataMode: checkLocalDataMode.LOG_IN,

    backupDir: storedText('backupDir'),
    screenRecordDir: storedText('screenRecordDir'),
    highLightPlaybackDir: storedText('highLightPlaybackDir'),
    netStatus: true,
    fbNetStatus: 0,
    lang: 'zh_CN',
    isRtl: false,
    hour12: false,
    loginItem: 0,
    upgradeStatus: UPGRADE_STATUS_ENUM.READY,
    isUpdate: false,
    hasUpdateRedDot: false,
    displayDialogName: '',
    spaceStatus: { status: false, data: '' },
    getAppScreenData: false,
    processArgv: [],
    currentBatchReportList: [],
    currentModuleName: 'note',
    moduleOrderList: storedModules().filter((name) => name !== 'info'),
    windowCollapse: undefined,
    hiddenTodos: true,

    albumModuleRenewInfo: noMessage(SyncModuleEnum.SYNC_MODULE_ALBUM),
    infoModuleRenewInfo: noMessage(SyncModuleEnum.SYNC_MODULE_INFO),
    calendarModuleRenewInfo: noMessage(SyncModuleEnum.SYNC_MODULE_CALENDAR),
    noteModuleRenewInfo: noMessage(SyncModuleEnum.SYNC_MODULE_NOTE),
    commonModuleRenewInfo: noMessage(SyncModuleEnum.SYNC_MODULE_COMMON),

    connectionModal: { show: false, pageName: '', data: {} },
    connectPageHistory: [],
    ui_connect_state: CONNECT_STATE.UNCONNECT,
    connectingStyle: 'CONNECTING',
    isAutoConnect: false,
    selectDeviceType: DeviceType.PHONE,
    currentPhone: null,
    phoneReadytoConnect: null,
    ScanCodeReadytoConnectPhoneInfo: null,
    lastScanConnectionInfo: null,
    connectButtonType: ConnectButtonType.NONE,
    connectStyle: '',
    webconnectid: '',
    wssocket: null,

    currentShowPhone: null,
    currentShowPad: null,
    currentShowDeviceList: [],
    disconnectDevice: null,
    currentSelectDevice: null,
    phoneState: {},
    updateDialogIsShow: false,
    firstUpdateGuideIsShow: !Storage.has('firstUpdateGuideIsShow') && GUIDED_VERSIONS.includes(getAppVersion()),

    device_list: [],
    bleDevices: [],
    bleScanState: SCAN_STATE.UNSCAN,
    isBleSearching: false,
    localNetworkDevices: [],
    localNetworkState: NETWORK_SCAN_STATE.UNSCAN,
    isWlanSearching: false,
    preConnectDevices: [],
    usbPreConnectDevice: [],

    wifi_quality: '2',
    wifi_quality_list: [],
    wifi_quality_shift: '2',
    dual_wifi: false,
    wifi_frequency: {},

    coordinationSetDlgOpened: Boolean(Storage.getItem('coordinationSetDlgOpened')),
    needShowCoordinationSetPopover: Boolean(Storage.getItem('needShowCoordinationSetPopover')),
    needShowCoordinationSetGuide: Storage.getItem('needShowCoordinationSetGuide'),
    coordinationOpenings: { phone: false, pad: false },

    isScreenShare: false,
    screenShareIp: storedText('screenShareIp'),
    uploadPercent: [],
    progressVisible: false,
    transferRecords: [],
    transferRecordShow: false,
  }
}

/** A logout that the last run didn't finish is no longer under way. */
function storedLoginMode() {
  const mode = Storage.getItem('useLogin')?.mode
  return mode === UseLoginMode.ACTIVE_MODE ? UseLoginMode.LAST_MODE : mode
}

function storedModules(): string[] {
  const stored = Storage.getItem('moduleSort')
  return Array.isArray(stored) ? stored : ['note', 'calendar', 'album']
}

function storedText(key: KeyHolding<string>) {
  const value = Storage.getItem(key)
  return typeof value === 'string' ? value : ''
}

function noMessage(moduleId: SyncModuleEnum): SyncServiceMessage {
  return {
    cmd: '',
    taskId: 0,
    recordIdTable: [],
    exdata: '',
    resMsg: '',
    resCode: ResCodeEnum.RES_SYNC_ERROR,
    moduleId,
  }
}

/** The settings until the account's own have been read. They differ from the defaults of a new account. */
function initialAppInfo(): AppInfo {
  return {
    openId: '',
    storageDir: '',
    albumSyncOn: 0,
    calendarSyncOn: 1,
    infoSyncOn: 1,
    vireZuzaOn: 1,
    notifyOn: 1,
    autoStartOn: 0,
    logOutMode: 0,
    updateOn: 1,
    noteSkipOn: '',
    noteSortType: '',
    noteIncomplete: '',
    calendarWeekStartDate: 0,
    schedules: '',
    calendarWeekOn: 0,
    otherCalendar: 1,
    extData5: '12',
    scheduleList: '',
    timeZoneOn: 0,
    timeZoneType: 'Asia/Shanghai',
    daySchedule: '',
    fullDaySchedule: '',
    birthday: '',
    countdownDay: '',
    commemorationDay: '',
    defaultVireZuzaed: false,
    extData2: '2',
    noteWordTotalOn: '1',
    extData4: {
      call: false,
      notify: true,
      brower: true,
      picture: true,
      no_audio: '0',
      top_mirror_window: false,
      noteEncryFolderOn: false,
      noteDefaulteFontSize: '14',
    },
    defaultTodoPopover: 0,
    noteEncryFolderOn: false,
    noteDefaulteFontSize: '14',
  }
}
