/** Connects the device of a failed attempt once more, in the way that was tried, until it has failed too often. */
import { errorText } from '@/base/common/error-text'
import { isWeb } from '@/base/common/build'
import { idOf } from '@/connection/device/device-ids'
import { ConnectionModal, type CommonInfo } from '@/connection/dialog/connection-modal'
import { logFrom } from '@/connection/log'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { findLastWay } from '../../reconnect/last-way'
import { reConnectCount, setReConnectCount } from '../reconnect-count'

const MAX_COUNT = 2

const log = logFrom('ConnectFailed', 'reConnect')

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
    const retry = isWeb ? undefined : findLastWay(record)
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
