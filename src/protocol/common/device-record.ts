/**
 * The plain record of one phone or pad: prepared by the way it is connected, filled by the connect procedure and the
 * phone's messages, kept by the store and shown by the screens. A field that nothing has set is absent.
 */
import type { CONNECT_MODE, CONNECT_STATE, DeviceType } from './vocabulary'

export interface DeviceRecord {
  /** The attempt's id: 4 random letters or digits, "_" and the time in ms; or the id that the phone sent. */
  connectionId?: string
  deviceType?: DeviceType
  connectFlag?: CONNECT_MODE
  /** The adb serial until the phone has told its own id; then that one. */
  device_id?: string
  /** Empty when the device isn't connected over USB. */
  adb_serial_id?: string
  /** "127.0.0.1" when the phone's ports are forwarded over USB. */
  ip?: string
  mobileDeviceName?: string
  quorAccount?: string
  /** Started without the user. */
  autoConnect?: boolean
  /** Pre-connected by the connect service, as a device of the same account. */
  isPreConnect?: boolean
  /** The token of the scanned QR code. */
  token?: string

  /** The port of the phone's connection server, as this computer reaches it. */
  port?: number
  /** The phone started the connection. */
  passive?: boolean
  passiveId?: string
  /** Ended by a request of the user or the phone, not by a fault. */
  haveSendCloseFalg?: boolean
  mirrorScreenPort?: string
  /** The entry in the list in which the device was found: only the one that applies is there. */
  adb?: AdbDeviceEntry
  pre?: FoundDevice
  ble?: FoundDevice
  wlan?: FoundDevice
  /** The phone uses this computer's account. */
  isOpenIdSame?: boolean
  connectState?: CONNECT_STATE
  /** In ms since the epoch. */
  lastSuccessTime?: number

  /** In GB, as a number or a string. The two fields below are in bytes. */
  totalStorage?: number | string
  availableStorage?: number | string
  totalByte?: number
  availableByte?: number
  isLogin?: boolean
  openid?: string
  model?: string
  brand?: string
  product?: string
  innerRoot?: string
  widthPixels?: number
  heightPixels?: number
  /** "1" when the phone doesn't use its default navigation gestures. */
  naviState?: '0' | '1'
  isFoldScreen?: boolean
  /** The first characters of the phone's Bluetooth id, as hexadecimal codes. */
  bleId?: string
  /** The phone's Bluetooth id as it was sent. */
  bleIdOrignal?: string
  /** The phone's own id, by which connected devices are found. */
  mobileDeviceId?: string
  /** Centre frequencies in MHz of the phone's WLAN and of its Wi-Fi Direct link. */
  netWorkFrequency?: number
  p2Pfrequency?: number
  androidVersion?: string
  hasAlbumBackupInfo?: boolean
  /** This computer's address as the phone sees it. */
  pcIp?: string
  notePackageName?: string
  noteVersionCode?: string
  /** Of the phone's app, as the web build's screen window reports it. */
  versionCode?: number
  /** The phone granted access to its storage. */
  fileManageAuth?: boolean
  phone_ssid?: string
  vaid?: string

  /** The id that helper programs know the device by. */
  appMobileDeviceId?: string
  /** Mouse and keyboard coordination: on, off, or (absent) not supported by the phone. Never test it by truth alone. */
  cooperationSwitchState?: boolean

  /** The connection is being moved from the network to USB. */
  inSwitchingScanToUsb?: boolean
  /** The record of the network connection that this USB connection replaced. */
  scanDeviceInfo?: DeviceRecord
  currentUsbIsSwitchByScanFlag?: boolean
  currentScanIsSwitchByUsbFlag?: boolean
}

/** A device attached by USB, as adb sees it. */
export interface AdbDeviceEntry {
  /** The adb serial. */
  id: string
  /** `DeviceType`; adb's own state word ("device") when the device's properties could not be read. */
  type: string
  /** The marketing name. */
  model?: string
  /** In lower case. */
  brand?: string
  /** Android API level. */
  sdkVer?: number
  /** Given by the connect service, when it relays the entry. */
  ip?: string
}

/** A device in one of the connect service's lists. Further fields from the service are passed along unchanged. */
export interface FoundDevice {
  /** Its Bluetooth identity; the WLAN list calls the same value `deviceId`. */
  id?: string
  deviceId?: string
  deviceName?: string
  /** `DeviceType`; anything unknown counts as a phone. */
  deviceType?: string
  account?: string
  isOpenIdSame?: boolean
  [more: string]: unknown
}
