/** How a device that was connected before can be connected in the same way now. */
import { idOf } from '@/connection/device/device-ids'
import { BLEmode } from '@/connection/modes/ble-mode'
import { PreConnectMode } from '@/connection/modes/pre-connect-mode'
import { UsbMode } from '@/connection/modes/usb-mode'
import { LocalNetWorkMode } from '@/connection/modes/wlan-mode'
import { connectOrMove } from '@/connection/receivers/switch-to-usb'
import type { DeviceRecord, FoundDevice } from '@/protocol/common/device-record'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'

export interface LastWay {
  /** The device's id in the list in which it was found. */
  id: string
  /** Shows its failures itself. It replaces no connected device. */
  connect(): Promise<unknown>
}

/** Undefined when the device isn't there any more, and for one that has scanned the QR code: it has to scan again. */
export function findLastWay(record: DeviceRecord): LastWay | undefined {
  const { connectFlag, isPreConnect, adb_serial_id = '', pre, ble, wlan } = record
  const { bleDevices, localNetworkDevices, preConnectDevices } = useCommonStore()
  if (connectFlag === CONNECT_MODE.USB) {
    const entry = UsbMode.getInstance().getAdbDeviceById(adb_serial_id)
    return entry ? { id: entry.id, connect: () => connectOrMove(entry) } : undefined
  }
  if (isPreConnect) {
    const linked = preConnectDevices.filter(({ isConnected }) => isConnected)
    return wayIn(linked, pre, (device) => PreConnectMode.getInstance().connectDevice({ device }))
  }
  if (connectFlag === CONNECT_MODE.BLE) {
    return wayIn(bleDevices, ble, (device) => BLEmode.getInstance().doBleConnect({ device, replaced: null }))
  }
  if (connectFlag === CONNECT_MODE.WLAN) {
    const connect = (device: FoundDevice) => LocalNetWorkMode.getInstance().doWlanConnect({ device, replaced: null })
    return wayIn(localNetworkDevices, wlan, connect)
  }
  return undefined
}

/** Connects the list's own entry, since the remembered one may be out of date. */
function wayIn(
  list: FoundDevice[],
  before: FoundDevice | undefined,
  connect: (device: FoundDevice) => Promise<unknown>,
): LastWay | undefined {
  const id = idOf(before)
  const device = id ? list.findLast((entry) => idOf(entry) === id) : undefined
  return device && { id, connect: () => connect(device) }
}
