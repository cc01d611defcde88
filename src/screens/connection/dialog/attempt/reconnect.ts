/** Connects the device of a failed attempt once more, in the way that was tried, until it has failed too often. */
import { errorText } from '@/base/common/error-text'
import { isWeb } from '@/base/common/build'
import { ConnectionModal, type CommonInfo } from '@/connection/dialog/connection-modal'
import { logFrom } from '@/connection/log'
import { BLEmode } from '@/connection/modes/ble-mode'
import { PreConnectMode } from '@/connection/modes/pre-connect-mode'
import { UsbMode } from '@/connection/modes/usb-mode'
import { LocalNetWorkMode } from '@/connection/modes/wlan-mode'
import type { DeviceRecord, FoundDevice } from '@/protocol/common/device-record'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { reConnectCount, setReConnectCount } from '../reconnect-count'

const MAX_COUNT = 2

const log = logFrom('ConnectFailed', 'reConnect')

/** Both fields hold the device's Bluetooth identity. */
const idOf = (device: FoundDevice | undefined) => device?.id ?? device?.deviceId ?? ''

/** USB failures are counted when they are retried, and scans are never retried. */
export function countFailure({ pre, ble, wlan }: DeviceRecord) {
  const id = idOf(pre ?? ble ?? wlan)
  if (id) setReConnectCount(id)
}

/** Where the device can't be tried again, its user may still scan the QR code. */
export async function connectAgainOrScan(record: DeviceRecord | undefined, commonInfo: CommonInfo) {
  if (!record || !(await connectAgain(record))) await ConnectionModal.showQRcodeScanModal(commonInfo)
}

/** False when the device is gone, has failed too often, or couldn't be connected at all. */
export async function connectAgain(record: DeviceRecord): Promise<boolean> {
  try {
    const retry = isWeb ? undefined : findRetry(record)
    if (!retry) return gone()
    if (reConnectCount.count >= MAX_COUNT) return givenUp()
    setReConnectCount(retry.id)
    await retry.connect()
    return true
  } catch (error) {
    log(errorText(error))
    return false
  }
}

function gone(): false {
  log('The device is not there any more')
  return false
}

function givenUp(): false {
  log('The device has failed too often')
  setReConnectCount()
  return false
}

interface Retry {
  id: string
  connect(): Promise<unknown>
}

/** How the device can be connected now, if it is still there. What it was to replace has gone already. */
function findRetry({ connectFlag, isPreConnect, adb_serial_id = '', pre, ble, wlan }: DeviceRecord): Retry | undefined {
  const { bleDevices, localNetworkDevices, preConnectDevices } = useCommonStore()
  if (connectFlag === CONNECT_MODE.USB) {
    const usb = UsbMode.getInstance()
    const entry = usb.getAdbDeviceById(adb_serial_id)
    return entry ? { id: entry.id, connect: () => usb.usb_connect_device(entry) } : undefined
  }
  if (isPreConnect) {
    const linked = preConnectDevices.filter(({ isConnected }) => isConnected)
    return retryIn(linked, pre, (device) => PreConnectMode.getInstance().connectDevice({ device }))
  }
  if (connectFlag === CONNECT_MODE.BLE) {
    return retryIn(bleDevices, ble, (device) => BLEmode.getInstance().doBleConnect({ device, replaced: null }))
  }
  if (connectFlag === CONNECT_MODE.WLAN) {
    const connect = (device: FoundDevice) => LocalNetWorkMode.getInstance().doWlanConnect({ device, replaced: null })
    return retryIn(localNetworkDevices, wlan, connect)
  }
  return undefined
}

function retryIn(
  list: FoundDevice[],
  device: FoundDevice | undefined,
  connect: (device: FoundDevice) => Promise<unknown>,
): Retry | undefined {
  const id = idOf(device)
  const isThere = id !== '' && list.some((entry) => idOf(entry) === id)
  return device && isThere ? { id, connect: () => connect(device) } : undefined
}
