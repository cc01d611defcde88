/**
 * The connect attempt for a device that the connect service has found. The Bluetooth, WLAN and same-account modes share
 * it: the service brings the device onto a network that this computer reaches, and the connect procedure does the rest.
 */
import { errorText } from '@/base/common/error-text'
import { deepCopy } from '@/base/deep-copy'
import type { DeviceRecord, FoundDevice } from '@/protocol/common/device-record'
import { CONNECT_MODE, CONNECT_STATE, DeviceType } from '@/protocol/common/vocabulary'
import { ConnectBuryingPoint } from '../attempt/attempt-record'
import { reportFailure } from '../attempt/attempt-reports'
import { stopNetworkShare } from '../services/connect-service-notices'
import { ConnectionModal } from '../dialog/connection-modal'
import { ConnectionErrorCodeFO, ConnectionErrorFO } from '../attempt/connection-result'
import { ConnectionStore } from '../connection-store'
import { isOtherDeviceOverBle, MobileDeviceManager } from '../device/device-registry'
import { logFrom, statisticalLog } from '../log'
import { MobileDevice } from '../device/mobile-device'
import { replaceDevice } from '../device/replace-device'
import { createConnectionId, generatorToken } from '@/base/random'
import { WebsocketManager } from '../attempt/websocket-manager'
import { beginAttempt, isAttemptRunning, isUnasked, untilServiceIsFree } from './attempt'
import type { ServiceAnswer } from './connect-service'
import { ConnectionStrategy } from './connection-strategy'

export interface ConnectRequest {
  device: FoundDevice
  /** The connected device that has to go; null for none. If left out, the mode decides. */
  replaced?: MobileDevice | null
  /** The user didn't ask for this attempt, so it shows no dialog. */
  isSilenceConnect?: boolean
  autoConnect?: boolean
}

/** What differs between the modes. */
export interface LinkMode {
  connectFlag: CONNECT_MODE.BLE | CONNECT_MODE.WLAN
  /** The device's id in the list in which it was found. */
  deviceId: string
  /** Set for devices of the same account. They replace no connected device by themselves. */
  isPreConnect?: boolean
  /** Asks the service to link the device. The answer's data is the device's address. */
  link(connectionId: string): Promise<ServiceAnswer | undefined>
  /** Tells the service to stop trying. */
  cancel_request(): unknown
  /** Opens the page that belongs to the service's error. */
  showError(answer: ServiceAnswer & { error: number }, record: DeviceRecord, isSilenceConnect: boolean): unknown
  /** The message for when the service can't be reached: an error whose code has a text, or a string. */
  unreachable: unknown
}

const attempts = ConnectBuryingPoint.getInstance()
const { Success, OtherDeviceConnecting, SameTypeConnected, AlreadyCancelConnect } = ConnectionErrorCodeFO
const { ConnectServiceInvalidArg, ConnectServiceFailed, UnkonwError } = ConnectionErrorCodeFO
const log = logFrom('found-device', 'connect')

/** Returns the attempt's result. Failures are shown to the user here. */
export async function connectFoundDevice(mode: LinkMode, request: ConnectRequest): Promise<ConnectionErrorFO> {
  const { isSilenceConnect = false, autoConnect = false } = request
  const isAutomatic = isSilenceConnect && autoConnect
  const device = deepCopy(request.device)
  const deviceType = (device.deviceType || DeviceType.PHONE) as DeviceType
  log(`[start-connect-begintime]$${mode.deviceId}`)
  logTime(mode, 'start')

  if (isAttemptRunning() && (isAutomatic || !isUnasked())) return otherIsRunning()
  const ofSameType = mode.isPreConnect ? [] : connectedOfType(deviceType)
  if (ofSameType.length && isAutomatic) {
    log('already connected, cancel auto connect')
    return new ConnectionErrorFO(SameTypeConnected)
  }

  const record = { ...readyRecord(mode, device, deviceType), connectionId: createConnectionId(), autoConnect }
  const signal = beginAttempt({
    record,
    phoneDeviceId: mode.deviceId,
    isAutomatic,
    isForeground: mode.isPreConnect,
    connectingStyle: mode.isPreConnect ? 'CONNECTING' : 'REQUESTING',
    isSilenceConnect,
  })
  attempts.setPcDeviceId(ConnectionStrategy.getInstance().moduleStatus.pcDeviceId)
  // With two devices of the type, the connect procedure asks which one goes.
  const onlyOne = ofSameType.length === 1 ? ofSameType[0] : undefined
  // The attempt has begun, so no other device can take the place that becomes free.
  await replaceDevice(request.replaced === undefined ? onlyOne : request.replaced)
  await untilServiceIsFree()
  if (signal.aborted) return alreadyCancelled()
  let answer: ServiceAnswer | undefined
  logTime(mode, 'node0')
  try {
    answer = await mode.link(record.connectionId)
    logTime(mode, 'node1')
    if (signal.aborted) return alreadyCancelled()
  } catch (error) {
    if (signal.aborted) return alreadyCancelled()
    log(`request failed: ${errorText(error)}`)
    void ConnectionModal.show_phone_conncect_failed({ deviceType }, record, mode.unreachable, isSilenceConnect)
    return fail(record, UnkonwError)
  }
  if (answer?.connection_steps) attempts.setConnectSteps(answer.connection_steps)
  if (answer?.error === 0 && answer.data) return connectTo(String(answer.data), mode, record, device, isSilenceConnect)
  return refused(answer, mode, record, isSilenceConnect)
}

/** Logs how long a device of the same account took to connect. */
function logTime({ isPreConnect, deviceId }: LinkMode, point: string) {
  if (isPreConnect) statisticalLog('os_connectionspeed', deviceId, point)
}

function otherIsRunning() {
  log('alreay have phone in connecting ')
  return new ConnectionErrorFO(OtherDeviceConnecting)
}

function alreadyCancelled() {
  log('connect nothingness')
  return new ConnectionErrorFO(AlreadyCancelConnect)
}

const connectedOfType = (deviceType: DeviceType) =>
  MobileDeviceManager.getAllDevices().filter(({ device }) => device.deviceType === deviceType)

function readyRecord({ connectFlag, deviceId, isPreConnect }: LinkMode, device: FoundDevice, deviceType: DeviceType) {
  const entry = isPreConnect ? { pre: device } : connectFlag === CONNECT_MODE.BLE ? { ble: device } : { wlan: device }
  return {
    deviceType,
    connectFlag,
    device_id: isPreConnect ? deviceId : '',
    adb_serial_id: '',
    ip: '',
    mobileDeviceName: device.deviceName ?? '',
    quorAccount: device.account ?? '',
    ...(isPreConnect && { isPreConnect }),
    ...entry,
  } satisfies DeviceRecord
}

async function connectTo(
  mobileDeviceIp: string,
  mode: LinkMode,
  record: DeviceRecord & { connectionId: string },
  device: FoundDevice,
  isSilenceConnect: boolean,
): Promise<ConnectionErrorFO> {
  attempts.setPhoneIp(mobileDeviceIp)
  // The attempt stays open until the user cancels it.
  if (!mode.isPreConnect && ConnectionStore.get_currentPhone()) {
    log('get ip but reject ,  currentPhone not null ')
    return new ConnectionErrorFO(Success)
  }
  const { connectionId } = record
  const mobileDevice = new MobileDevice(connectionId)
  mobileDevice.device = deepCopy(record)
  logTime(mode, 'node2')
  try {
    const result = await WebsocketManager.getInstance().connect_device2({
      connectionId,
      token: generatorToken(),
      mobileDeviceIp,
      connectFlag: mode.connectFlag,
      deviceName: record.mobileDeviceName,
      quorAccount: record.quorAccount,
      mobileDevice,
      modeDeviceData: device,
      isPreConnect: mode.isPreConnect,
      isSilenceConnect,
    })
    logTime(mode, 'node3')
    return result
  } catch (failure) {
    log(`connect_device failed ${failure}`)
    // If the next attempt has begun, the service would cancel that one instead.
    if (!isAttemptRunning()) mode.cancel_request()
    return failure instanceof ConnectionErrorFO ? failure : new ConnectionErrorFO(UnkonwError, errorText(failure))
  }
}

function refused(
  answer: ServiceAnswer | undefined,
  mode: LinkMode,
  record: DeviceRecord,
  isSilenceConnect: boolean,
): ConnectionErrorFO {
  log(`answer: ${JSON.stringify(answer)}`)
  if (!answer?.error) {
    // It can't be read, or names no address.
    void ConnectionModal.show_phone_conncect_failed({ deviceType: record.deviceType }, record, '', isSilenceConnect)
    return fail(record, answer ? ConnectServiceInvalidArg : UnkonwError, answer)
  }
  if (mode.connectFlag === CONNECT_MODE.BLE && !isOtherDeviceOverBle()) {
    void stopNetworkShare(mode.deviceId ? [mode.deviceId] : [])
  }
  mode.showError({ ...answer, error: answer.error }, record, isSilenceConnect)
  return fail(record, ConnectServiceFailed, answer)
}

function fail(record: DeviceRecord, code: ConnectionErrorCodeFO, origin?: unknown): ConnectionErrorFO {
  ConnectionStore.connect_state(CONNECT_STATE.FAILED)
  reportFailure(record, record)
  return new ConnectionErrorFO(code, origin)
}

/** The result as the Bluetooth and WLAN modes return it: false when the attempt was refused, cancelled or overtaken. */
export function isCarriedOut({ code }: ConnectionErrorFO): boolean {
  return code !== OtherDeviceConnecting && code !== SameTypeConnected && code !== AlreadyCancelConnect
}
