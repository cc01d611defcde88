/**
 * Tells why devices of the same account can't be connected right now, and so what the user may change. The texts are the
 * same in every language.
 */
import { isDeskTop } from '@/base/common/build'
import type { FoundDevice } from '@/protocol/common/device-record'
import { DeviceType, DeviceTypeName } from '@/protocol/common/vocabulary'
import { OsUtil } from '../services/computer'
import { ConnectionStrategy } from './connection-strategy'

/** A device of the same account, as the connect service lists it. */
export interface PreConnectEntry extends FoundDevice {
  /** How the service reaches it: a `PRE_CONNECT_TYPE`. */
  connectType?: string
  /** Where the service sees it: a `PRE_DISCOVERY_TYPE`. */
  discoveryType?: string
  /** The service holds a link to it. */
  isConnected?: boolean
  isMobileBTConnectOverRange?: boolean
  connectCount?: number
  /** The networks that the device is in. */
  inets?: { ssid?: string }[]
  wifiSwitch?: number
  failReasons?: string[]
}

/** More Bluetooth links than this leave no room for a further one. */
const MAX_BLUETOOTH_LINKS = 2
/** A device that is out of range gets this many tries before its user is told anything. */
const MAX_SILENT_TRIES = 2

const isBluetoothLink = ({ isConnected, connectType }: PreConnectEntry) =>
  Boolean(isConnected) && /[A-Z]+(?:BT|BLE)/.test(connectType ?? '')

export function analysisPreConnectDeviceListFailResason(list: PreConnectEntry[] | undefined): PreConnectEntry[] {
  const entries = list ?? []
  const isCrowded = entries.filter(isBluetoothLink).length > MAX_BLUETOOTH_LINKS
  return entries.map((entry) => {
    if (entry.isConnected) return entry
    const isExcused = entry.isMobileBTConnectOverRange
      ? (entry.connectCount ?? 0) <= MAX_SILENT_TRIES
      : isCrowded && entry.discoveryType?.startsWith('nearby')
    if (!isExcused) analysisPreConnectDeviceFailResason(entry)
    return entry
  })
}

export function analysisPreConnectDeviceFailResason(entry: PreConnectEntry): string[] {
  const device = DeviceTypeName[entry.deviceType === DeviceType.PAD ? DeviceType.PAD : DeviceType.PHONE]
  const { wlanName, isHaveBleModule, isBleOpened, isVPNOpened } = ConnectionStrategy.getInstance().moduleStatus
  const isElsewhere = entry.inets && !entry.inets.some(({ ssid }) => ssid === wlanName)
  const isBluetoothOff = isDeskTop && isHaveBleModule && !isBleOpened && !OsUtil.isMac()
  entry.failReasons = [
    isElsewhere ? `${device}与电脑连接同一网络` : '',
    entry.wifiSwitch === 1 ? '' : `${device}开启WLAN开关`,
    isBluetoothOff ? '电脑开启蓝牙开关' : '',
    isVPNOpened ? '电脑关闭VPN' : '',
  ].filter((reason) => reason)
  return entry.failReasons
}
