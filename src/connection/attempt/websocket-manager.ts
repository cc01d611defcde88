/**
 * `WebsocketManager`: the connect procedure, in which every way of connecting ends. It checks the phone, has its device
 * open the socket, registers it and shows the result. An attempt that was cancelled, or overtaken by the next, stops at
 * once wherever it is, and leaves nothing behind.
 */
import { eventBus } from '@/base/event-bus'
import { PORTS } from '@/base/common/ports'
import { errorText } from '@/base/common/error-text'
import { isWeb } from '@/base/common/build'
import { Storage } from '@/base/common/storage'
import { hybridBridgeAsync } from '@/base/bridge'
import { CONNECT_STEPS, type ConnectStep } from '@/protocol/common/connect-steps'
import { ConnectionErrorCode, ErrorX, newErrorX } from '@/protocol/common/connection-error'
import type { AdbDeviceEntry, DeviceRecord, FoundDevice } from '@/protocol/common/device-record'
import { APP_PROCESS_EVENT_NAME } from '@/protocol/common/helper-programs'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { CONNECT_MODE, CONNECT_STATE } from '@/protocol/common/vocabulary'
import { ConnectBuryingPoint } from './attempt-record'
import { recordStep, reportFailure, reportSuccess } from './attempt-reports'
import { stopNetworkShare } from '../services/connect-service-notices'
import { ConnectionModal } from '../dialog/connection-modal'
import { ConnectionErrorCodeFO, ConnectionErrorFO } from './connection-result'
import { ConnectionStore } from '../connection-store'
import { isOtherDeviceOverBle, MobileDeviceManager } from '../device/device-registry'
import { logFrom } from '../log'
import type { MobileDevice } from '../device/mobile-device'
import { sendMTPConnectInfo } from '../services/mtp-service'
import { getStorageItem } from '../page-storage'
import { makeRoom } from './make-room'
import { checkBaseInfo, checkVersion, isScreenLocked, NEED_UPDATE, type PhoneAddress } from './phone-check'

export interface ConnectDeviceOptions {
  connectionId: string
  /** Created for this attempt; holds the ready-to-connect record. */
  mobileDevice: MobileDevice
  token: string
  mobileDeviceIp: string
  /** The adb serial of a USB device. */
  deviceId?: string
  connectType?: 'pc' | 'web'
  connectFlag: CONNECT_MODE
  deviceName?: string
  quorAccount?: string
  /** The entry in the list in which the device was found. */
  modeDeviceData?: AdbDeviceEntry | FoundDevice
  isPreConnect?: boolean
  /** The phone asked to be connected. */
  passive?: boolean
  passiveExtraData?: { passiveId?: string }
  port?: number
  /** The user didn't ask for this attempt, so it shows no dialog; see `ConnectionModal`. */
  isSilenceConnect?: boolean
  /** A lost USB connection is resumed over the network, without a report. */
  switchUsbToScan?: boolean
}

/** In ms. */
export const CONNECT_TIMES = {
  /** Before the version is asked for again. */
  versionPause: 1000,
}
const VERSION_TRIES = 3

const PROCESS_ID = 'connect_process_id_'
const FIRST_MIRROR_PORT = String(PORTS.firstMirror)
const SECOND_MIRROR_PORT = String(PORTS.secondMirror)

/** One run of the procedure. */
interface Attempt {
  options: ConnectDeviceOptions
  mobileDevice: MobileDevice
  record: DeviceRecord
  address: PhoneAddress
  /** Aborted as soon as the attempt is cancelled or overtaken. */
  signal: AbortSignal
  connectProcessId: string
}

/** Carries the result for the callers together with the error that the user is shown. */
class AttemptFailure extends Error {
  readonly shown: ErrorX
  readonly result: ConnectionErrorFO

  constructor(shown: ErrorX, code: ConnectionErrorCodeFO, origin?: unknown) {
    super(shown.message)
    this.shown = shown
    this.result = new ConnectionErrorFO(code, origin)
  }
}

/** Logs the steps of an attempt. Its start and end are logged under another tag. */
const log = logFrom('websocketmanager', 'connect-device')
const logAttempt = logFrom('websocket-manager', 'connect_device')
const attempts = ConnectBuryingPoint.getInstance()
const runningProcessId = () => `${PROCESS_ID}${attempts.getStartTime()}`

export class WebsocketManager {
  private static readonly instance = new WebsocketManager()
  static getInstance = () => WebsocketManager.instance

  /** The address of the phone that was connected or selected last. @public */
  ip = '127.0.0.1'
  /** @public */
  token = ''
  baseUrl = ''
  wsUrl = ''
  /** @public */
  phoneVerCode: string | number | null = null
  connectProcessId = PROCESS_ID

  private readonly times: typeof CONNECT_TIMES

  constructor(times = CONNECT_TIMES) {
    this.times = times
  }

  get getBaseUrl(): string {
    return this.baseUrl
  }

  /** Points the requests of the settings pages at a connected phone. */
  setMobileServerIP(ip: string, port: number = ConnectionConstants.connectionServerPort) {
    this.ip = ip
    this.baseUrl = `http://${ip}:${port}`
    this.wsUrl = `ws://${ip}:${port}`
  }

  init(ip: string, token: string, port?: number) {
    this.setMobileServerIP(ip, port)
    this.token = token
  }

  setPhoneVerCode(code: string | number | null) {
    this.phoneVerCode = code || null
  }

  checkVersion(connectionId: string, isAutoConnect?: boolean): Promise<void> {
    return checkVersion(this, connectionId, isAutoConnect)
  }

  checkBaseInfo(mobileDevice: MobileDevice): Promise<DeviceRecord> {
    return checkBaseInfo(this, mobileDevice.device)
  }

  /** Resolves on success and rejects with the kind of failure. Shows the result to the user itself. */
  async connect_device2(options: ConnectDeviceOptions): Promise<ConnectionErrorFO> {
    const attempt = this.begin(options)
    try {
      const versionTries = isWeb ? 0 : await this.checkPhone(attempt)
      if (!options.isSilenceConnect) await makeRoom(attempt.record, attempt.signal)
      attempt.signal.throwIfAborted()
      await openSocket(attempt)
      return succeed(attempt, versionTries)
    } catch (error) {
      throw await fail(attempt, error)
    } finally {
      // Close the record whatever went wrong: an open one would block every later attempt.
      if (attempts.getSignal() === attempt.signal) {
        ConnectionStore.connect_state(CONNECT_STATE.FAILED)
        attempts.initData()
      }
    }
  }

  private begin(options: ConnectDeviceOptions): Attempt {
    const signal = options.switchUsbToScan
      ? attempts.startUnreported(options.connectionId)
      : recordedSignal(options.connectionId)
    if (!signal) {
      logFrom('connect_device')('connect nothingness ')
      throw new ConnectionErrorFO(ConnectionErrorCodeFO.AlreadyCancelConnect)
    }
    const { mobileDevice, mobileDeviceIp, token, port = ConnectionConstants.connectionServerPort } = options
    this.connectProcessId = runningProcessId()
    this.init(mobileDeviceIp, token, port)
    const { deviceName, quorAccount = '', passive = false, passiveExtraData = {}, connectType = 'pc' } = options
    logAttempt(`deviceName: ${deviceName}, quorAccount: ${quorAccount}, passive: ${passive}, port: ${port} `)
    logAttempt(`connectType: ${connectType}, passiveExtraData: ${JSON.stringify(passiveExtraData)}`)
    logAttempt(`baseUrl: ${this.baseUrl}, wsUrl: ${this.wsUrl}`)
    fillRecord(options, port)
    ConnectionStore.connectingStype('CONNECTING')
    ConnectionStore.connect_state(CONNECT_STATE.CONNECTING)
    Storage.setItem('connectFlag', options.connectFlag)
    return {
      options,
      mobileDevice,
      record: mobileDevice.device,
      // The attempt keeps its own copy, since the manager may be pointed at another phone meanwhile.
      address: { baseUrl: this.baseUrl, token, signal },
      signal,
      connectProcessId: this.connectProcessId,
    }
  }

  /** Returns how many tries the version check took. */
  private async checkPhone(attempt: Attempt): Promise<number> {
    probeAddress(attempt)
    const tries = await this.tryVersion(attempt)
    log('checkversion success')
    await checkBaseInfo(attempt.address, attempt.record)
    attempt.signal.throwIfAborted()
    log('checkBaseInfo success')
    return tries
  }

  private async tryVersion(attempt: Attempt): Promise<number> {
    const { address, options, record, signal } = attempt
    for (let count = 1; ; count++) {
      if (count > 1) await pause(this.times.versionPause, signal)
      try {
        await checkVersion(address, options.connectionId, record.autoConnect)
        signal.throwIfAborted()
        recordStep(attempt, CONNECT_STEPS.GET_VERSION, 'OK')
        return count
      } catch (error) {
        signal.throwIfAborted()
        await stopWhenHopeless(attempt, error)
        if (count === VERSION_TRIES) throw versionFailure(attempt, error)
        log(`checkVersion failed , count =${count}  continue`)
      }
    }
  }
}

/** The signal of the recorded attempt, unless a newer attempt has replaced this one. */
function recordedSignal(connectionId: string): AbortSignal | undefined {
  const recordedId = attempts.getConnectId()
  return recordedId && recordedId !== connectionId ? undefined : attempts.getSignal()
}

function fillRecord(options: ConnectDeviceOptions, port: number) {
  const { mobileDevice, connectFlag, modeDeviceData, isPreConnect = false } = options
  mobileDevice.haveSentCloseFlag = false
  mobileDevice.isSilenceConnect = options.isSilenceConnect ?? false
  const record = Object.assign(mobileDevice.device, {
    connectFlag,
    adb_serial_id: options.deviceId ?? '',
    ip: options.mobileDeviceIp,
    mobileDeviceName: options.deviceName,
    quorAccount: options.quorAccount ?? '',
    passive: options.passive ?? false,
    port,
    haveSendCloseFalg: false,
    isPreConnect,
    connectState: CONNECT_STATE.CONNECTING,
  } satisfies DeviceRecord)
  if (connectFlag === CONNECT_MODE.USB) record.adb = modeDeviceData as AdbDeviceEntry
  else if (isPreConnect) Object.assign(record, { pre: modeDeviceData, isOpenIdSame: true })
  else if (connectFlag !== CONNECT_MODE.SCAN) {
    const entry = modeDeviceData as FoundDevice | undefined
    record[connectFlag === CONNECT_MODE.BLE ? 'ble' : 'wlan'] = entry
    record.isOpenIdSame = entry?.isOpenIdSame
  }
}

/** The other connected device may be mirrored at the same time. One that returns keeps its port, if that is free. */
function freeMirrorPort({ mobileDeviceId, mirrorScreenPort = FIRST_MIRROR_PORT }: DeviceRecord): string {
  const others = MobileDeviceManager.getAllDevices().filter(({ device }) => device.mobileDeviceId !== mobileDeviceId)
  const isFree = (port: string) => others.every(({ device }) => device.mirrorScreenPort !== port)
  return [mirrorScreenPort, FIRST_MIRROR_PORT].find(isFree) ?? SECOND_MIRROR_PORT
}

/** Notes for the report whether the phone's address answers. Nothing waits for it. */
function probeAddress(attempt: Attempt) {
  const { mobileDeviceIp: ip, port = ConnectionConstants.connectionServerPort } = attempt.options
  const note = (name: string, step: ConnectStep) => (answer: { res: 'OK' | 'FAILED' }) => {
    log(`${name} res ${JSON.stringify(answer)}`)
    recordStep(attempt, step, answer.res)
  }
  const notAsked = (error: unknown) => log(`probe: ${errorText(error)}`)
  hybridBridgeAsync('getPing', { ip }).then(note('ping', CONNECT_STEPS.PING_IP)).catch(notAsked)
  hybridBridgeAsync('getTtelnetIpPort', { ip, port })
    .then(note('telnetIpPort', CONNECT_STEPS.TELNET_IP_PORT))
    .catch(notAsked)
}

/** Stops retrying on answers that won't change. */
async function stopWhenHopeless(attempt: Attempt, error: unknown) {
  if (error === NEED_UPDATE) {
    recordStep(attempt, CONNECT_STEPS.NEED_UPGRADE, 'OK')
    const shown = new ErrorX(ConnectionErrorCode.needUpdate, 'check version need update')
    throw new AttemptFailure(shown, ConnectionErrorCodeFO.NeedUpdate, NEED_UPDATE)
  }
  if (!isScreenLocked(error)) return
  recordStep(attempt, CONNECT_STEPS.PHONE_LOCK, 'OK')
  await attempt.mobileDevice.quorScreenServer
    .close(attempt.record.mobileDeviceId ?? '')
    .catch((failure) => log(`mirroring not closed: ${errorText(failure)}`))
  const shown = new ErrorX(ConnectionErrorCode.screenLocked, error.msg)
  throw new AttemptFailure(shown, ConnectionErrorCodeFO.CheckVersionFailed, error)
}

function versionFailure(attempt: Attempt, error: unknown): AttemptFailure {
  log(`checkVersion failed , count =${VERSION_TRIES}  throw error`)
  recordStep(attempt, CONNECT_STEPS.GET_VERSION, 'FAILED')
  attempt.mobileDevice.quorScreenServer.sendMsg(APP_PROCESS_EVENT_NAME.ON_DISCONNECT)
  const shown = new ErrorX(ConnectionErrorCode.versionFailed, 'check version failed')
  return new AttemptFailure(shown, ConnectionErrorCodeFO.CheckVersionFailed, error)
}

async function openSocket({ mobileDevice, record, signal }: Attempt) {
  log('start connectToWebSocketServer')
  // The socket may take long to fail; the end of the attempt doesn't wait for it.
  const cancel = () => mobileDevice.cancelConnect()
  signal.addEventListener('abort', cancel)
  try {
    await mobileDevice.connectToWebSocketServer(record.port)
    signal.throwIfAborted()
  } catch (reason) {
    signal.throwIfAborted()
    throw new AttemptFailure(
      newErrorX(ConnectionErrorCode.ws10380Failed, reason),
      ConnectionErrorCodeFO.ConnectToWSError,
      reason,
    )
  } finally {
    signal.removeEventListener('abort', cancel)
  }
}

/** All of this is synchronous, so that no other attempt can come between. */
function succeed({ options, mobileDevice, record }: Attempt, versionTries: number): ConnectionErrorFO {
  log('sconnectToWebSocketServer success')
  record.lastSuccessTime = Date.now()
  record.mirrorScreenPort = freeMirrorPort(record)
  void sendMTPConnectInfo('connectSuccess', record.adb_serial_id, record.connectFlag)
  ConnectionStore.connect_state(CONNECT_STATE.SUCCESS)
  record.connectState = CONNECT_STATE.SUCCESS
  MobileDeviceManager.addMobileDevice(mobileDevice)
  void ConnectionModal.show_phone_connect_success({ deviceType: record.deviceType }, record, options.isSilenceConnect)
  if (record.connectFlag === CONNECT_MODE.SCAN) Storage.setItem('qrcodeAlreadyConnected', true)
  if (record.autoConnect && options.isSilenceConnect) returnToNote(record)
  reportSuccess(record, versionTries)
  return new ConnectionErrorFO(ConnectionErrorCodeFO.Success)
}

/** If the user left another screen to connect this very device, go back to that screen. */
function returnToNote(record: DeviceRecord) {
  const left = getStorageItem<{ mobileDeviceId?: string; backRouter?: string }>(sessionStorage, 'backNoteInfo')
  if (left && left.backRouter && left.mobileDeviceId === record.mobileDeviceId)
    eventBus.emit('go-to-route', left.backRouter)
}

/** Cleans up, tells the user unless the attempt was cancelled, and returns the result. */
async function fail(attempt: Attempt, error: unknown): Promise<ConnectionErrorFO> {
  const { options, mobileDevice, record, signal, connectProcessId } = attempt
  logAttempt(` ${errorText(error)}`)
  const shown = error instanceof AttemptFailure ? error.shown : error
  const result =
    error instanceof AttemptFailure ? error.result : new ConnectionErrorFO(ConnectionErrorCodeFO.UnkonwError)
  if (result.code === ConnectionErrorCodeFO.UnkonwError) result.message = errorText(error)

  const isOver = signal.aborted
  mobileDevice.closeConnection()
  if (isOver) {
    if (attempts.getSignal()) {
      logAttempt(`connectProcessIdTemp: ${connectProcessId}, connectProcessId: ${runningProcessId()} `)
    } else {
      log('already cancel connect')
      // The caller that ends an attempt normally resets this state. Left as it is, it would block every later attempt.
      if (ConnectionStore.get_connect_state() === CONNECT_STATE.CONNECTING) {
        ConnectionStore.connect_state(CONNECT_STATE.UNCONNECT)
      }
    }
    return error instanceof AttemptFailure ? result : new ConnectionErrorFO(ConnectionErrorCodeFO.AlreadyCancelConnect)
  }
  ConnectionStore.connect_state(CONNECT_STATE.FAILED)
  record.connectState = CONNECT_STATE.FAILED
  const ready = ConnectionStore.get_phoneReadytoConnect()
  void ConnectionModal.show_phone_conncect_failed(
    { deviceType: ready?.deviceType },
    ready,
    shown,
    options.isSilenceConnect,
  )
  reportFailure(record, ready)
  const isOutdated = shown instanceof ErrorX && shown.code === ConnectionErrorCode.needUpdate
  if (!isWeb && record.connectFlag === CONNECT_MODE.BLE && !isOutdated && !isOtherDeviceOverBle()) {
    logAttempt('stopNetworkShare start')
    void stopNetworkShare(record.ble?.id ? [record.ble.id] : [])
  }
  return result
}

/** Rejects early when the attempt is aborted. */
function pause(ms: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const stop = () => {
      clearTimeout(timer)
      reject(signal.reason)
    }
    const timer = setTimeout(() => {
      signal.removeEventListener('abort', stop)
      resolve()
    }, ms)
    signal.addEventListener('abort', stop, { once: true })
  })
}
