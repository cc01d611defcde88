/** Names and values that everything around connecting a phone shares: states, modes, device types. */

/** How far a device's connection, or the attempt that the connection dialog shows, has come. */
export enum CONNECT_STATE {
  READY2CONNECT = 0,
  UNCONNECT = 1,
  OFFLINE = 2,
  CONNECTING = 3,
  SUCCESS = 4,
  FAILED = 5,
  REJECT = 6,
  CANCEL = 7,
  REQUEST = 8,
  SCAN_CONNECTING = 9,
}

/** The way a device is connected. */
export enum CONNECT_MODE {
  /** By cable, through adb's port forwards. */
  USB = 'USB',
  /** The phone scanned this computer's QR code. */
  SCAN = 'SCAN',
  /** Found over Bluetooth LE by the local connect service. */
  BLE = 'BLE',
  /** Found in the local network by the local connect service. */
  WLAN = 'WLAN',
}

/** At most one phone and one pad are connected at a time. */
export enum DeviceType {
  PHONE = 'phone',
  PAD = 'pad',
  PC = 'pc',
}

export const DeviceTypeName = {
  [DeviceType.PHONE]: '手机',
  [DeviceType.PAD]: '平板',
  [DeviceType.PC]: '电脑',
} as const

/** The Bluetooth LE scan. */
export enum SCAN_STATE {
  UNSCAN = 0,
  SCANING = 1,
  NEED_OPEN_WIFI = 2,
  TIMEOUT = 3,
  LIST_DEVICES = 4,
  NOT_SUPPORT = 5,
}

/** The scan of the local network. */
export enum NETWORK_SCAN_STATE {
  UNSCAN = 0,
  SCANING = 1,
  NEED_OPEN_WIFI = 2,
  TIMEOUT = 3,
  LIST_DEVICES = 4,
  NOT_SUPPORT = 5,
}

/** Where the connect service sees a device of the same account. */
export enum PRE_DISCOVERY_TYPE {
  NEARBY = 'nearby',
  FARAWAY = 'faraway',
  BOTH = 'nearby|faraway',
}

/** How the connect service reaches a device of the same account. */
export enum PRE_CONNECT_TYPE {
  FARAWAYWLAN = 'FARAWAYWLAN',
  FARAWAYBT = 'FARAWAYBT',
  NEARBYBT = 'NEARBYBT',
  NEATBYBLE = 'NEATBYBLE',
}

/** A volume of the phone's storage. */
export enum VolumeType {
  TYPE_INTERNAL = 0,
  TYPE_EXTERNAL = 1,
}
