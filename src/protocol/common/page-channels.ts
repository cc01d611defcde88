/**
 * Channels on which the main process tells the main window's page about connections: what adb reports, what the local
 * server relays from phones, services and helper programs, and what the disconnect prompt's window answers.
 */
import type { ConnectStep } from './connect-steps'
import type { AdbDeviceEntry, DeviceRecord, FoundDevice } from './device-record'
import type { PacketToPage } from './helper-programs'
import type { CONNECT_MODE } from './vocabulary'

export enum ConnectionRendererEvent {
  USB_STARTACTIVITY_FAILED = 'USB_STARTACTIVITY_FAILED',
  NO_BROLANE_ACTION = 'NO_BROLANE_ACTION',
  NEED_UPDATE_BROLANE_ACTION = 'NEED_UPDATE_BROLANE_ACTION',
  NEED_UNLOCK_ACTION = 'NEED_UNLOCK_ACTION',
  PHONE_NEED_TO_AUTHORIZE_ACTION = 'PHONE_NEED_TO_AUTHORIZE',
  UPDATE_DEVICE_LIST = 'UPDATE_DEVICE_LIST',
  FIRST_CONNECT = 'FIRST_CONNECT',
  PHONE_VER_CODE = 'PHONE_VER_CODE',
  SHOW_SWITCH_DEVICES_MODAL = 'SHOW_SWITCH_DEVICES_MODAL',
  SHOW_QRCODE_SCAN = 'SHOW_QRCODE_SCAN',
  SHOW_PHONE_SCAN = 'SHOW_PHONE_SCAN',
  SHOW_BLE_SCAN = 'SHOW_BLE_SCAN',
  SHOW_WLAN_SCAN = 'SHOW_WLAN_SCAN',
  CONNECTING = 'connecting',
  CONNECT_SUCCESS = 'connectSuccess',
  CONNECT_FAILED = 'connect_failed',
  PHONE_OFFLINE = 'phoneOffline',
  ON_USB_CONNECT_REQEUST = 'ON_USB_CONNECT_REQEUST',
  ON_CONNECT_REQEUST = 'ON_CONNECT_REQEUST',
  ON_PHONE_ACCEPT_CONNECTION = 'ON_PHONE_ACCEPT_CONNECTION',
  PHONE_QRCODE_REQEUST = 'PHONE_QRCODE_REQEUST',
  BLE_DEVICES_UPDATE = 'BLE_DEVICES_UPDATE',
  WLAN_DEVICES_UPDATE = 'WLAN_DEVICES_UPDATE',
  GET_CONNECT_STATUS = 'GET_CONNECT_STATUS',
  APP_BURY_POINT = 'APP_BURY_POINT',
  CONNECT_DEVICE = 'CONNECT_DEVICE',
  QUOR_SCREEN_CAPTURE = 'QUOR_SCREEN_CAPTURE',
  NOTIFY_RESTORE = 'NOTIFY_RESTORE',
  NOTIFY_SYSTEM_EVENT = 'NOTIFY_SYSTEM_EVENT',
  MAIN_CLOSE_ACTION = 'MAIN_CLOSE_ACTION',
  MAIN_MIN_ACTION = 'MAIN_MIN_ACTION',
  MAIN_FOCUS_ACTION = 'MAIN_FOCUS_ACTION',
  START_BACKUP_ACTION = 'START_BACKUP_ACTION',
  START_RESTORE_ACTION = 'START_RESTORE_ACTION',
  SAVE_PASSWORD_ACTION = 'SAVE_PASSWORD_ACTION',
  TOTAL_PROCESS_ACTION = 'TOTAL_PROCESS_ACTION',
  DELETE_LAST_BACKUP_ACTION = 'DELETE_LAST_BACKUP_ACTION',
  UPGRADE_ACTION = 'UPGRADE_ACTION',
  CHECK_UPGRADE_ACTION = 'CHECK_UPGRADE_ACTION',
  DOWNLOAD_UPGRADE_ACTION = 'DOWNLOAD_UPGRADE_ACTION',
  QUIT_AND_UPGRADE = 'QUIT_AND_UPGRADE',
  CANCEL_BACKUP_ACTION = 'CANCEL_BACKUP_ACTION',
  CANCEL_RESTORE_ACTION = 'CANCEL_RESTORE_ACTION',
  REPORT_WLAN_CONNECT_RESULT_ACTION = 'REPORT_WLAN_CONNECT_RESULT_ACTION',
  WINDOW_PRE_CLOSE = 'WINDOW_PRE_CLOSE',
  CHECK_PERMISSION_ACTION = 'CHECK_PERMISSION_ACTION',
  WS_CLOSE_ACTION = 'WS_CLOSE_ACTION',
  SET_DOING_TASK = 'SET_DOING_SETTINGS',
  UPLOAD_BURIED_POINT = 'UPLOAD_BURIED_POINT',
  LAUNCH_MIRROR = 'LAUNCH_MIRROR',
  MIRROR_BUTTON_CONNECT = 'MIRROR_BUTTON_CONNECT',
  DISCONNECT = 'DISCONNECT',
  ON_DRAG_START = 'ON_DRAG_START',
  ON_DRAG_START_TEXT = 'ON_DRAG_START_TEXT',
  OPERATION_OPENFILE = 'OPERATION_OPENFILE',
  OPERATION_FILECHANGE = 'OPERATION_FILECHANGE',
  SHOW_DIALOG_MODAL = 'SHOW_DIALOG_MODAL',
  SHOW_INDEPENDENT_DIALOG_MODAL = 'SHOW_INDEPENDENT_DIALOG_MODAL',
  OPERATION_OPENFILE_PROGRESS = 'OPERATION_OPENFILE_PROGRESS',
  OPERATION_SAVEFILE_PROGRESS = 'OPERATION_SAVEFILE_PROGRESS',
  OPERATION_OPENFILE_CANCEL = 'OPERATION_OPENFILE_CANCEL',
  OPERATION_OPENFILE_ON_DISCONNET = 'OPERATION_OPENFILE_ON_DISCONNET',
  SHOW_MODAL_WIN = 'SHOW_MODAL_WIN',
  CONNECT_BURIED_POINT = 'CONNECT_FAILED_BURIED_POINT',
  SAVE_FILE_RESULT = 'SAVE_FILE_RESULT',
  BROADCAST_DRAG_START = 'BROADCAST_DRAG_START',
  BROADCAST_DRAG_END = 'BROADCAST_DRAG_END',
  DOWNLOAD_TAR_FILES = 'DOWNLOAD_TAR_FILES',
  DOWNLOAD_SINGLE_FILE = 'DOWNLOAD_SINGLE_FILE',
  DOWNLOAD_TAR_FILES_ON_BEGIN = 'DOWNLOAD_TAR_FILES_ON_BEGIN',
  OPERATION_OPENFILE_RETRY = 'OPERATION_OPENFILE_RETRY',
  NOTIFY_INSUFFICIENT_STORAGE_PC = 'NOTIFY_INSUFFICIENT_STORAGE_PC',
  SUPPORT_BLE_OR_NOT = 'SUPPORT_BLE_OR_NOT',
  BACKUP_SUCCESS_COUNTER = 'BACKUP_SUCCESS_COUNTER',
  BACKUP_FAIL_COUNTER = 'BACKUP_FAIL_COUNTER',
  RESTORE_SUCCESS_COUNTER = 'RESTORE_SUCCESS_COUNTER',
  RESTORE_FAIL_COUNTER = 'RESTORE_FAIL_COUNTER',
  DRAG_AND_COPY_TIP = 'DRAG_AND_COPY_TIP',
  HTTP_SERVER_CLOSE_ACTION = 'HTTP_SERVER_CLOSE_ACTION',
  MAIN_WINDOW_BLUR = 'MAIN_WINDOW_BLUR',
  IS_SHOW_MIRROR_FLAG = 'IS_SHOW_MIRROR_FLAG',
  APP_PROCESS_COMMUNICATION = 'APP_PROCESS_COMMUNICATION',
  GET_CUR_CONNECTED_USB_INFO = 'GET_CUR_CONNECTED_USB_INFO',
  CONNECT_DEVICE_USB = 'CONNECT_DEVICE_USB',
  USB_CONNECT_TO_PHONE = 'USB_CONNECT_TO_PHONE',
  OPEN_CLEAR_TASK_SETTING = 'OPEN_CLEAR_TASK_SETTING',
  SEND_APP_TASK_CLOSE = 'SEND_APP_TASK_CLOSE',
  UPDATE_USB_DEVICE_LIST = 'UPDATE_USB_DEVICE_LIST',
  SHOW_CONNECTING_DIALOG = 'SHOW_CONNECTING_DIALOG',
}

/** Devices that the local MTP service saw come and go. */
export enum USB_CONNECT_SUBSCRIBE_EVENT {
  PUSH_USB_PRE_CONNECT_LIST_EVENT = 'PUSH_USB_PRE_CONNECT_LIST_EVENT',
  REMOVE_USB_PRE_CONNECT_LIST_EVENT = 'REMOVE_USB_PRE_CONNECT_LIST_EVENT',
}

/** Devices of the same account that the local connect service knows. */
export enum PRE_CONNECT_SUBSCRIBE_EVENT {
  RH2RF_PUSH_GATT_CLIENT_LIST = 'RH2RF_PUSH_GATT_CLIENT_LIST',
}

/** A phone asks to be connected: by an NFC tap, or by starting this program. */
export interface ConnectionRequest {
  /** The phone's address. */
  hostnameFromService: string
  nameFromService: string
  isUsbFromService: boolean
  /** The connect service's number of this request, for the result that is reported back. */
  connSeq: string | number
  connectFlag: CONNECT_MODE | ''
  /** The id under which the connecting mode knows the phone. */
  deviceId: string
  isAutoConnect: boolean
  quorAccount: string
  deviceType?: string
  isOpenIdSame?: boolean
  connectionId?: string
}

/** What a phone sends after scanning the QR code: its call's query, with its addresses as a list. */
export interface QrCodeRequest {
  phoneIp: string[]
  deviceType?: string
  deviceName?: string
  quorAccount?: string
  connectionId?: string
  [more: string]: string | string[] | undefined
}

/** A device that the MTP service saw, in the form in which it waits in the list of devices ready for USB. */
export interface MtpDeviceEntry {
  id: string
  type?: string
  model?: string
  brand?: string
  [more: string]: unknown
}

declare module '@/platform/common/channels' {
  /** Answers from the prompt window, which the main process forwards to the main window's page. */
  interface ToMain {
    [ConnectionRendererEvent.USB_CONNECT_TO_PHONE]: (device: AdbDeviceEntry, isConfirmed?: boolean) => void
    [ConnectionRendererEvent.OPEN_CLEAR_TASK_SETTING]: (deviceId: string) => void
    [ConnectionRendererEvent.SEND_APP_TASK_CLOSE]: (deviceId: string) => void
  }
  interface ToPage {
    [ConnectionRendererEvent.USB_STARTACTIVITY_FAILED]: (device: AdbDeviceEntry) => void
    [ConnectionRendererEvent.NO_BROLANE_ACTION]: (device: AdbDeviceEntry) => void
    /** The device, the local port that leads to it, and the names of the upgrade packages. */
    [ConnectionRendererEvent.NEED_UPDATE_BROLANE_ACTION]: (
      device: AdbDeviceEntry,
      port: number,
      updateFiles: string[],
    ) => void
    [ConnectionRendererEvent.NEED_UNLOCK_ACTION]: (device: AdbDeviceEntry) => void
    [ConnectionRendererEvent.PHONE_NEED_TO_AUTHORIZE_ACTION]: (device: AdbDeviceEntry) => void
    /** All attached devices; none when adb restarts. */
    [ConnectionRendererEvent.UPDATE_DEVICE_LIST]: (devices: AdbDeviceEntry[]) => void
    [ConnectionRendererEvent.FIRST_CONNECT]: (device: AdbDeviceEntry) => void
    [ConnectionRendererEvent.PHONE_VER_CODE]: (versionCode: number | null) => void
    [ConnectionRendererEvent.SHOW_SWITCH_DEVICES_MODAL]: (payload?: unknown) => void
    [ConnectionRendererEvent.SHOW_QRCODE_SCAN]: (payload?: unknown) => void
    [ConnectionRendererEvent.SHOW_PHONE_SCAN]: (payload?: unknown) => void
    [ConnectionRendererEvent.SHOW_BLE_SCAN]: (payload?: unknown) => void
    [ConnectionRendererEvent.SHOW_WLAN_SCAN]: (payload?: unknown) => void
    [ConnectionRendererEvent.CONNECT_SUCCESS]: (record: DeviceRecord) => void
    /** The phone's address, as given at the program's start. */
    [ConnectionRendererEvent.ON_USB_CONNECT_REQEUST]: (host: string) => void
    [ConnectionRendererEvent.ON_CONNECT_REQEUST]: (request: ConnectionRequest) => void
    [ConnectionRendererEvent.ON_PHONE_ACCEPT_CONNECTION]: () => void
    [ConnectionRendererEvent.PHONE_QRCODE_REQEUST]: (request: QrCodeRequest) => void
    [ConnectionRendererEvent.BLE_DEVICES_UPDATE]: (found: { devices: FoundDevice[] }) => void
    [ConnectionRendererEvent.WLAN_DEVICES_UPDATE]: (found: { devices: FoundDevice[] }) => void
    /** Answered on the same channel. */
    [ConnectionRendererEvent.GET_CONNECT_STATUS]: (question: { deviceType: string }) => void
    /** Analytics items from other programs. Malformed ones are logged. */
    [ConnectionRendererEvent.APP_BURY_POINT]: (items: unknown) => void
    /** Answered on `CONNECT_DEVICE_REPLY`. */
    [ConnectionRendererEvent.CONNECT_DEVICE]: (request: { eventId: string; deviceId: string }) => void
    /** The request's parameters as they came. */
    [ConnectionRendererEvent.QUOR_SCREEN_CAPTURE]: (parameters: string) => void
    [ConnectionRendererEvent.NOTIFY_SYSTEM_EVENT]: (parameters: unknown) => void
    [ConnectionRendererEvent.CONNECT_BURIED_POINT]: (step: ConnectStep | number, result?: 'OK' | 'FAILED') => void
    [ConnectionRendererEvent.APP_PROCESS_COMMUNICATION]: (packet: PacketToPage) => void
    /** Answered on `ConnectionMainEvent.GET_CUR_CONNECTED_USB_INFO`. */
    [ConnectionRendererEvent.GET_CUR_CONNECTED_USB_INFO]: () => void
    [ConnectionRendererEvent.CONNECT_DEVICE_USB]: (request: {
      deviceId: string
      isFastConnect: 0 | 1 | 2
      deviceType?: string
    }) => void
    /** The disconnect prompt's window adds `true`. */
    [ConnectionRendererEvent.USB_CONNECT_TO_PHONE]: (device: AdbDeviceEntry, isConfirmed?: boolean) => void
    [ConnectionRendererEvent.OPEN_CLEAR_TASK_SETTING]: (deviceId: string) => void
    [ConnectionRendererEvent.SEND_APP_TASK_CLOSE]: (deviceId: string) => void
    [ConnectionRendererEvent.UPDATE_USB_DEVICE_LIST]: (device: AdbDeviceEntry) => void
    [ConnectionRendererEvent.SHOW_CONNECTING_DIALOG]: (model: string) => void
    [USB_CONNECT_SUBSCRIBE_EVENT.PUSH_USB_PRE_CONNECT_LIST_EVENT]: (device: MtpDeviceEntry) => void
    [USB_CONNECT_SUBSCRIBE_EVENT.REMOVE_USB_PRE_CONNECT_LIST_EVENT]: (device: MtpDeviceEntry) => void
    [PRE_CONNECT_SUBSCRIBE_EVENT.RH2RF_PUSH_GATT_CLIENT_LIST]: (known: { devices: FoundDevice[] }) => void
    /** Not answered by any window. */
    CONNECT_DEVICE_CLOUD: (request: { eventId: string; deviceId: string }) => void
  }
}
