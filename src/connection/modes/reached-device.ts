/** The connect attempt for a phone whose address is known: it has called, or scanned the QR code. */
import { deepCopy } from '@/base/deep-copy'
import { CONNECT_DIRECTION } from '@/protocol/common/connect-steps'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { ConnectBuryingPoint } from '../attempt/attempt-record'
import type { ConnectionErrorFO } from '../attempt/connection-result'
import { MobileDevice } from '../device/mobile-device'
import { replaceDevice } from '../device/replace-device'
import { generatorToken } from '@/base/random'
import { WebsocketManager, type ConnectDeviceOptions } from '../attempt/websocket-manager'
import { beginAttempt } from './attempt'
import { ConnectionStrategy } from './connection-strategy'

export type ReachedRecord = DeviceRecord & Required<Pick<DeviceRecord, 'connectionId' | 'connectFlag' | 'ip'>>

interface ReachedOptions extends Partial<ConnectDeviceOptions> {
  /** The connected device whose place the phone takes. */
  replaced?: MobileDevice | null
  isNeedAutoKMCS?: boolean
}

/** Resolves when the phone is connected, and rejects with the kind of failure. Shows the result to the user itself. */
export async function connectReachedDevice(
  record: ReachedRecord,
  { replaced, isNeedAutoKMCS, ...options }: ReachedOptions = {},
): Promise<ConnectionErrorFO> {
  const { connectionId, connectFlag, ip, mobileDeviceName, quorAccount } = record
  // Created before the attempt begins, because after that only the connect procedure can end the attempt.
  const mobileDevice = new MobileDevice(connectionId)
  mobileDevice.device = deepCopy(record)
  mobileDevice.isNeedAutoKMCS = isNeedAutoKMCS
  beginAttempt({ record, direction: CONNECT_DIRECTION.PHONE_TO_PC, phoneDeviceId: record.passiveId })
  const attempts = ConnectBuryingPoint.getInstance()
  attempts.setPcDeviceId(ConnectionStrategy.getInstance().moduleStatus.pcDeviceId)
  attempts.setPhoneIp(ip)
  await replaceDevice(replaced)
  return WebsocketManager.getInstance().connect_device2({
    connectionId,
    token: generatorToken(),
    mobileDeviceIp: ip,
    mobileDevice,
    connectFlag,
    deviceName: mobileDeviceName,
    quorAccount,
    ...options,
  })
}
