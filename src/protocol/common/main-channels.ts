/**
 * Channels on which a page's connection code tells and asks the main process, and the facts that it looks up there:
 * about this computer, attached USB devices, and the devices connected last.
 */
import type { AdbDeviceEntry, DeviceRecord } from './device-record'
import type { PacketToHub } from './helper-programs'
import type { ConnectionRendererEvent } from './page-channels'
import type { DeviceType } from './vocabulary'

export enum ConnectionMainEvent {
  ADB_CONNECT = 'ADB_CONNECT',
  NEED_UPDATE_BROLANE_ACTION = 'NEED_UPDATE_BROLANE_ACTION',
  NEED_UNLOCK_ACTION = 'NEED_UNLOCK_ACTION',
  PHONE_NEED_TO_AUTHORIZE_ACTION = 'PHONE_NEED_TO_AUTHORIZE',
  UPDATE_DEVICE_LIST = 'UPDATE_DEVICE_LIST',
  SHOW_SWITCH_DEVICES_MODAL = 'SHOW_SWITCH_DEVICES_MODAL',
  APP_PROCESS_COMMUNICATION = 'APP_PROCESS_COMMUNICATION',
  CONNECT_DEVICE_REPLY = 'CONNECT_DEVICE_REPLY',
  CONNECT_USB_CALLBACK = 'CONNECT_USB_CALLBACK',
  CONNECT_USB_CALLBACK_GET_BLUETOOTH_ADDRESS = 'CONNECT_USB_CALLBACK_GET_BLUETOOTH_ADDRESS',
  CONNECT_USB_CALLBACK_GET_IP_ADDRESS = 'CONNECT_USB_CALLBACK_GET_IP_ADDRESS',
  GET_CUR_CONNECTED_USB_INFO = 'GET_CUR_CONNECTED_USB_INFO',
}

/** A question about an attached USB device, named by its adb serial. The answer comes on `usbReplyChannel`. */
export interface UsbQuestion<Name extends string> {
  name: Name
  params: string
}

export const usbReplyChannel = <Name extends string>({ name, params }: UsbQuestion<Name>) =>
  `${name}-REPLY--${params}` as const

export interface ConnectReply {
  eventId: string
  code: number
  reason: string
}

/** Whether a phone may ask to be connected now. */
export interface ConnectStatus {
  isConnectBusy: boolean
  deviceType: string
  connectStatus: 'connecting' | 'connected' | ''
  phoneInfo: { bluetoothAddress?: string; IPAddress?: string }
}

export interface ConnectedUsbInfo {
  /** The main window has the focus. */
  isBrolaneFront: boolean
  /** Adb serial and type of each device connected over USB. */
  list: { id?: string; type?: DeviceType }[]
}

/** What the main process needs to bring a phone up over adb. */
export interface UsbBringUp {
  device: AdbDeviceEntry
  /** This attempt's token. Never logged. */
  token: string
  account: string
  connectionId: string
}

/** This computer, as the connection code sees it. */
export interface ComputerFacts {
  arch: string
  cpuModel: string
  platform: string
  version: string
}

declare module '@/platform/common/channels' {
  interface ToMain {
    [ConnectionMainEvent.APP_PROCESS_COMMUNICATION]: (packet: PacketToHub) => void
    [ConnectionMainEvent.CONNECT_DEVICE_REPLY]: (reply: ConnectReply) => void
    CONNECT_DEVICE_CLOUD_REPLY: (reply: ConnectReply) => void
    [ConnectionMainEvent.CONNECT_USB_CALLBACK]: (question: UsbQuestion<'HAS_SCREEN_LOCKED'>) => void
    [ConnectionMainEvent.CONNECT_USB_CALLBACK_GET_BLUETOOTH_ADDRESS]: (
      question: UsbQuestion<'GET_BLUETOOTH_ADDRESS'>,
    ) => void
    [ConnectionMainEvent.CONNECT_USB_CALLBACK_GET_IP_ADDRESS]: (question: UsbQuestion<'GET_IP_ADDRESS'>) => void
    [ConnectionMainEvent.GET_CUR_CONNECTED_USB_INFO]: (info: ConnectedUsbInfo) => void
    [ConnectionRendererEvent.GET_CONNECT_STATUS]: (status: ConnectStatus) => void
    /** Requested with `invoke`: answered when the phone is up, refused with the step's failure. */
    'deviceManager/startConnect': (bringUp: UsbBringUp) => void
    /** Requested with `invoke`: installs a package, given by its path, on the phone with that adb serial. */
    'deviceManager/startInstallPro': (serial: string, apk: string) => void
    /** Requested with `invoke`: posts a file to an address and gives the answer's body. */
    'deviceManager/uploadSimpleFile': (path: string, url: string) => string
    /** Has the adb server's version logged. */
    'deviceManager/adbVersion': () => void
    /** Requested with `invoke`: answered when the local server has been made anew. */
    'localServer/restart': () => void
    /** Reads this computer's name again; `computer/hostName` tells the result later. */
    'computer/queryHostName': () => void
  }

  interface ToPage {
    [answer: `HAS_SCREEN_LOCKED-REPLY--${string}`]: (isLocked: boolean) => void
    /** What adb printed, as bytes, or "error". */
    [answer: `GET_BLUETOOTH_ADDRESS-REPLY--${string}`]: (output: Uint8Array | 'error') => void
    [answer: `GET_IP_ADDRESS-REPLY--${string}`]: (output: Uint8Array | 'error') => void
  }

  interface Lookups {
    /** The local port that leads to the phone with this adb serial. */
    'deviceManager/port': (serial: string) => number
    /** When the device was attached, in ms; undefined when it isn't. */
    'deviceManager/attachedSince': (serial: string) => number | undefined
    'computer/facts': () => ComputerFacts
    'computer/isSupportBleOrWlanConnect': () => boolean
    'computer/hostName': () => string
    /** One address for each network interface. */
    'computer/localhostIp': () => { address: string; family: string }[]
    /** Every IPv4 address but the internal ones. */
    'computer/ipv4Addresses': () => string[]

    /** The devices connected last, which the main process remembers across runs. */
    'history/isHistoryDeviceEmpty': () => boolean
    'history/isPhoneExistInHistory': (deviceId: string, mode?: 'wlan' | 'ble') => boolean
    'history/allHistoryPhones': () => DeviceRecord[]
    'history/haveAutoConnectDevice': (deviceType?: DeviceType) => boolean
    'history/lastConnectDevice': (deviceType?: DeviceType) => DeviceRecord | null
    'history/lastConnectDeviceType': () => DeviceType | null
    /** Stored by the time the answer comes. With the flag, the type of the last connection is left unchanged. */
    'history/setLastConnectDevice': (record: DeviceRecord, keepsType?: boolean) => void
  }
}

declare module '@/base/common/bridge' {
  interface BridgeMethods {
    'common/getPing': (data: { ip: string }) => { res: 'OK' | 'FAILED' }
    /** Whether a TCP connection to the address can be opened. */
    'common/getTtelnetIpPort': (data: { ip: string; port: number }) => { res: 'OK' | 'FAILED' }
  }
}
