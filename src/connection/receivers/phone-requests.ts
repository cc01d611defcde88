/** Connects phones that ask for it: by an NFC tap, by scanning this computer's QR code, or through another program. */
import { errorText } from '@/base/common/error-text'
import { send } from '@/platform/channels'
import { ConnectionMainEvent } from '@/protocol/common/main-channels'
import { ConnectionRendererEvent, type ConnectionRequest, type QrCodeRequest } from '@/protocol/common/page-channels'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { reportNfcConnectResult } from '../services/connect-service-notices'
import { ConnectBuryingPoint } from '../attempt/attempt-record'
import { ConnectionStore } from '../connection-store'
import type { CommonInfo } from '../dialog/connection-modal'
import { MobileDeviceManager } from '../device/device-registry'
import type { MobileDevice } from '../device/mobile-device'
import { logFrom } from '../log'
import { isAttemptRunning, isUnasked, mustUserWait } from '../modes/attempt'
import { maskAccount } from '../modes/ble-mode'
import { PreConnectMode } from '../modes/pre-connect-mode'
import { connectReachedDevice } from '../modes/reached-device'
import { replacedByScan } from '../modes/scan-choice'
import { createConnectionId } from '@/base/random'
import { receive } from './receive'

const log = logFrom('ConnectionIpcRendererEventHandler', 'phoneRequests')

const typeOf = (deviceType: string | undefined) => (deviceType === DeviceType.PAD ? DeviceType.PAD : DeviceType.PHONE)

export function receivePhoneRequests() {
  receive(ConnectionRendererEvent.ON_CONNECT_REQEUST, connectCallingPhone)
  receive(ConnectionRendererEvent.PHONE_QRCODE_REQEUST, connectScanningPhone)
  receive(ConnectionRendererEvent.CONNECT_DEVICE, connectById)
  receive(ConnectionRendererEvent.ON_PHONE_ACCEPT_CONNECTION, () => ConnectionStore.connectingStype('CONNECTING'))
  receive(ConnectionRendererEvent.ON_USB_CONNECT_REQEUST, (host) => log(`usb: ${host}`))
}

/** The result is reported to the connect service, which passed the request on. */
async function connectCallingPhone(request: ConnectionRequest) {
  const { connSeq, deviceId: passiveId, nameFromService: deviceName, quorAccount = '' } = request
  log(JSON.stringify(request))
  const deviceType = typeOf(request.deviceType)
  const isBusy = MobileDeviceManager.getMobileDevice({ deviceType }) || !MobileDeviceManager.hasRoom()
  if (isBusy || mustUserWait()) {
    log('alreay have device connected or in connecting')
    return reportNfcConnectResult(-3, connSeq)
  }
  if (isAttemptRunning() && !isUnasked()) return log('another attempt is running')

  const record = {
    connectionId: request.connectionId || createConnectionId(),
    deviceType,
    // The attempt record needs a mode: without one, the attempt would never be seen to end.
    connectFlag: request.connectFlag || CONNECT_MODE.WLAN,
    device_id: '',
    adb_serial_id: '',
    ip: request.hostnameFromService,
    mobileDeviceName: deviceName,
    quorAccount,
    passive: true,
    passiveId,
  }
  const modeDeviceData = {
    deviceName,
    account: quorAccount,
    isOpenIdSame: Boolean(request.isOpenIdSame),
    deviceType,
    passive: true,
    passiveId,
    ...(record.connectFlag === CONNECT_MODE.BLE && { id: passiveId }),
    ...(record.connectFlag === CONNECT_MODE.WLAN && { deviceId: passiveId }),
  }
  try {
    await connectReachedDevice(record, { modeDeviceData, passive: true, passiveExtraData: { passiveId } })
  } catch (result) {
    log(`${result}`)
    return reportNfcConnectResult(-2, connSeq)
  }
  await reportNfcConnectResult(0, connSeq)
}

async function connectScanningPhone(request: QrCodeRequest) {
  const { deviceName = '', phoneIp: [ip = ''] = [] } = request
  log(JSON.stringify(request))
  if (isUnderWay(request.connectionId)) return log('the phone has called already')
  const deviceType = typeOf(request.deviceType)
  const chosen = replacedByScan()
  const replaced = chosen === undefined ? usuallyReplaced(deviceType, ip) : chosen
  const isNeedAutoKMCS = isThirdDeviceWanted()
  const record = {
    connectionId: request.connectionId || createConnectionId(),
    deviceType,
    connectFlag: CONNECT_MODE.SCAN,
    device_id: '',
    adb_serial_id: '',
    ip,
    mobileDeviceName: deviceName,
    quorAccount: maskAccount(request.quorAccount),
  }
  // `connectReachedDevice` shows its own failures.
  await connectReachedDevice(record, { replaced, isNeedAutoKMCS }).catch((result) => log(`${result}`))
}

/** A slow phone calls again, and the cloud may have told of its scan before. */
function isUnderWay(connectionId: string | undefined): boolean {
  if (!connectionId) return false
  const ids = MobileDeviceManager.getAllDevices().map((connected) => connected.connectionId)
  return [...ids, ConnectBuryingPoint.getInstance().getConnectId()].includes(connectionId)
}

/** The dialog shows the code for a third device of a coordination, which is to begin by itself. */
function isThirdDeviceWanted(): boolean {
  const { show, data } = ConnectionStore.getconnectionModal()
  return show && Boolean((data.commonInfo as CommonInfo | undefined)?.isNeedAutoKMCS)
}

/** Where the user wasn't asked, a device of the same type goes. A phone that is connected already only scans once more. */
function usuallyReplaced(deviceType: DeviceType, ip: string): MobileDevice | undefined {
  const isConnected = MobileDeviceManager.getAllDevices().some(({ device }) => device.ip === ip)
  return isConnected ? undefined : MobileDeviceManager.getMobileDevice({ deviceType })
}

async function connectById({ eventId, deviceId }: { eventId: string; deviceId: string }) {
  let result: { code: number; reason?: string } = { code: 1000, reason: '未知错误' }
  try {
    result = await PreConnectMode.getInstance().connectDeviceByDeviceId(deviceId)
  } catch (error) {
    log(`${deviceId}: ${errorText(error)}`)
  }
  send(ConnectionMainEvent.CONNECT_DEVICE_REPLY, { eventId, code: result.code, reason: result.reason ?? '' })
}
