/**
 * `UsbMode`: connects devices that are attached by cable. The main process brings the phone up over adb, and the connect
 * procedure reaches it through the forwarded ports.
 */
import { errorText } from '@/base/common/error-text'
import { isWeb } from '@/base/common/build'
import { NOTIFICATION_MESSAGE_ENUM, WINDOW_MESSAGE_ENUM } from '@/base/common/app-channels'
import { sleep } from '@/base/common/sleep'
import { eventBus } from '@/base/event-bus'
import { t, type TextKey } from '@/base/texts'
import { deepCopy } from '@/base/deep-copy'
import { invoke, lookUp, on, send } from '@/platform/channels'
import { ConnectionErrorCode, ErrorX } from '@/protocol/common/connection-error'
import type { AdbDeviceEntry, DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE, CONNECT_STATE, DeviceType } from '@/protocol/common/vocabulary'
import { getLoginAccount } from '../services/account'
import { reportFailure } from '../attempt/attempt-reports'
import { ConnectionModal } from '../dialog/connection-modal'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { deviceWord } from '../dialog/failure-prompts'
import { logFrom } from '../log'
import { MobileDevice } from '../device/mobile-device'
import { replaceDevice } from '../device/replace-device'
import { quorSeverHttpRequest } from '../services/mtp-service'
import { createConnectionId, generatorToken } from '@/base/random'
import { WebsocketManager } from '../attempt/websocket-manager'
import { beginAttempt, isConnecting, mustUserWait, untilFree } from './attempt'
import { tellConnectService } from './connect-service'
import { ScanToUSB } from './scan-to-usb'
import { getBluetoothAddressByADB, hasScreenLocked, isTheGivenIpTheSameWithADB } from './usb-questions'

/** In ms. */
export const USB_TIMES = {
  reconnecting: 1000,
}

const THIS_COMPUTER = '127.0.0.1'

/** For these failures the main process has already opened a page. */
const TOLD = new Set(['PHONE_NEED_TO_AUTHORIZE', 'NEED_UPDATE', 'NEED_UNLOCK'])
const isTold = (message: string) => TOLD.has(message) || message.startsWith('Not found;')
const REASONS: Partial<Record<string, TextKey>> = {
  NO_BROLANE: 'home.shou-ji-duan-tuo-lan-wei-an-zhuang',
  USER_CACEL_AUTH: 'home.dui-fang-yi-qu-xiao-lian-jie',
}

interface UsbOptions {
  /** The connected device whose place the attached one takes. */
  replaced?: MobileDevice | null
  /** The attached device's connection over the network. It only changes its link, and its user hears nothing of that. */
  moved?: MobileDevice
}

type Type = DeviceType.PHONE | DeviceType.PAD
const typeOf = ({ type }: AdbDeviceEntry): Type => (type === DeviceType.PAD ? DeviceType.PAD : DeviceType.PHONE)
const log = (operation: string, message: string) => logFrom('UsbMode', operation)(message)

export class UsbMode {
  private static readonly instance = new UsbMode()
  static getInstance = () => UsbMode.instance

  hasScreenLocked = hasScreenLocked
  /** @public */
  getBluetoothAddressByADB = getBluetoothAddressByADB
  /** @public */
  isTheGivenIpTheSameWithADB = isTheGivenIpTheSameWithADB

  /** Whether the main window has the focus; undefined until it first gets or loses it. */
  isBrolaneFront: boolean | undefined
  isShowUSBGuide: boolean | undefined
  /** The serials that were attached at the last look. */
  private readonly seen: Record<Type, string[]> = { [DeviceType.PHONE]: [], [DeviceType.PAD]: [] }

  /** By serial, since when only the user connects the device. */
  private readonly leftAlone = new Map<string, number>()

  constructor() {
    on(WINDOW_MESSAGE_ENUM.WINDOW_FOCUS, () => (this.isBrolaneFront = true))
    on(WINDOW_MESSAGE_ENUM.WINDOW_BLUR, () => (this.isBrolaneFront = false))
  }

  getIsBrolaneFront = () => this.isBrolaneFront

  // Connecting.

  /** Brings the phone up over adb and connects it. It shows its failures itself. */
  async usb_connect_device(entry: AdbDeviceEntry, options?: UsbOptions) {
    log('usb_connect_device', `[start-connect-begintime]$${entry.id}`)
    this.allowAgain(entry)
    const wasBusy = mustUserWait()
    const isLocked = await hasScreenLocked(entry.id)
    const isOther = ConnectionStore.get_phoneReadytoConnect()?.adb_serial_id !== entry.id
    // Another device was quicker, and the user couldn't know.
    if (!wasBusy && mustUserWait() && isOther) return this.connectInTurn(entry, () => !isConnected(entry), options)
    await this.connectUnlocked(entry, isLocked, options)
  }

  private async connectUnlocked(entry: AdbDeviceEntry, isLocked: boolean, options: UsbOptions = {}) {
    if (isLocked) {
      eventBus.emit('attached-device-locked', entry)
      // It stays in the network until it is unlocked.
      if (options.moved) return
      await replaceDevice(options.replaced)
      return ConnectionModal.show_usb_lock_screen_guide_modal({ deviceType: typeOf(entry) }, entry)
    }
    if (isWeb || isBusy('usb_connect_device')) return
    await bringUp(entry, options)
    // Its user may have locked it again meanwhile.
    if (!isConnected(entry) && (await hasScreenLocked(entry.id))) eventBus.emit('attached-device-locked', entry)
  }

  /** Connects a phone that the connect service has brought up. */
  async usb_connect_to_phone(entry: AdbDeviceEntry, options: Pick<UsbOptions, 'moved'> = {}) {
    log('usb_connect_to_phone', `[start-connect-begintime]$${entry.id}`)
    if (isWeb || isBusy('usb_connect_to_phone')) return
    const isSilent = Boolean(options.moved)
    const record = readyRecord(entry, entry.ip || THIS_COMPUTER, options)
    const signal = beginAttempt({ record, isSilenceConnect: isSilent })
    await makeWay(options)
    if (signal.aborted) return log('usb_connect_to_phone', 'connect nothingness')
    await connectOverUsb(entry, { record, token: generatorToken(), signal, isSilent })
  }

  async reconnectUSB(entry: AdbDeviceEntry) {
    await sleep(USB_TIMES.reconnecting)
    if (isConnected(entry)) return
    if (this.isDeivceInAdbDeviceList(entry.id)) return this.usb_connect_device(entry)
    logFrom('usb-mode', 'reconnectUSB')('reconnect not found device')
  }

  /**
   * Connects an attached device that nobody has chosen: it waits while another one is on its way. Nothing happens when it
   * has been pulled out or sent away meanwhile, or isn't wanted any more.
   */
  async connectInTurn(entry: AdbDeviceEntry, isWanted: () => boolean, options?: UsbOptions) {
    for (;;) {
      await untilFree()
      const isLocked = await hasScreenLocked(entry.id)
      if (!this.isExpected(entry) || !isWanted()) return
      if (!isConnecting()) return this.connectUnlocked(entry, isLocked, options)
    }
  }

  /** The connect service looks for a phone at the cable that adb doesn't see. */
  usbFastConnect = () => tellConnectService('usbFastConnect', [], { app: '' })

  // The USB buttons.

  async clickUSBConnect(deviceType: Type) {
    const attached = ConnectionStore.get_adb_devices_list(deviceType)
    const isFree = !MobileDeviceManager.getMobileDevice({ deviceType }) && !mustUserWait()
    if (isFree && attached.length === 1) return this.usb_connect_device(attached[0]!)
    void ConnectionModal.show_usb_guide_modal({ deviceType })
    if (isFree && !ConnectionStore.get_adb_devices_list().length) await this.usbFastConnect()
  }

  async clickUSBConnectWithoutDT() {
    const [first, ...others] = ConnectionStore.get_adb_devices_list()
    if (!first) return this.usbFastConnect()
    if (others.length) return ConnectionModal.showMultiConnectModal({ type: 'usb' })
    const isFree = !MobileDeviceManager.getMobileDevice({ deviceType: typeOf(first) }) && !mustUserWait()
    if (isFree) await this.usb_connect_device(first)
  }

  // Attached devices.

  getAdbDeviceById(serial: string): AdbDeviceEntry | null {
    return ConnectionStore.get_adb_devices_list().find(({ id }) => id === serial) ?? null
  }

  isDeivceInAdbDeviceList = (serial: string) => this.getAdbDeviceById(serial) !== null

  /** The device's connection, or the attempt at one, was ended by request. That holds until it is plugged in anew. */
  leaveAlone(serial: string | undefined) {
    if (serial) this.leftAlone.set(serial, Date.now())
  }

  /** The user has chosen the device, perhaps once more. */
  allowAgain({ id }: AdbDeviceEntry) {
    this.leftAlone.delete(id)
  }

  /** Whether the device is still attached, and may be connected. */
  isExpected = (entry: AdbDeviceEntry) =>
    Boolean(lookUp('deviceManager/attachedSince', entry.id)) && !this.isLeftAlone(entry)

  isLeftAlone({ id }: AdbDeviceEntry): boolean {
    const since = this.leftAlone.get(id)
    return since !== undefined && (lookUp('deviceManager/attachedSince', id) ?? 0) <= since
  }

  /** The one device that is new since the last check; undefined when there are several. */
  selectLastDevice(list: AdbDeviceEntry[], type: Type): AdbDeviceEntry | undefined {
    const added = list.filter(({ id }) => !this.seen[type].includes(id))
    this.seen[type] = list.map(({ id }) => id)
    return added.length === 1 ? added[0] : undefined
  }

  clearPreDevice() {
    this.seen[DeviceType.PHONE] = []
    this.seen[DeviceType.PAD] = []
  }

  /** @public */
  adbVersion() {
    send('deviceManager/adbVersion')
  }

  // The prompt beside the program's windows, and the guide in the dialog.

  /** Asks whether the device is to be connected. The answer comes on the channel USB_CONNECT_TO_PHONE. */
  showUSBConnectPopup(entry: AdbDeviceEntry) {
    closePromptOfService()
    this.closeUSBConnectGuide()
    if (isWeb) return
    send(NOTIFICATION_MESSAGE_ENUM.HIDE_PHONE_SYNC_NOTIFICATION)
    send(NOTIFICATION_MESSAGE_ENUM.HIDE_PHONE_LINK_NOTIFICATION)
    send(NOTIFICATION_MESSAGE_ENUM.HIDE_DISCONNECT_PROMPT_NOTIFICATION)
    send(NOTIFICATION_MESSAGE_ENUM.HIDE_NOTE_SYNC_NOTIFICATION)
    send(NOTIFICATION_MESSAGE_ENUM.NOTIFICATION_RECEIVE_MESSAGE, 'disconnectprompt', {
      title: t('home.connect-attached-question', deviceWord(typeOf(entry))),
      confirmBtn: t('home.connect'),
      isUSBPopup: true,
      deviceId: entry.id,
      deviceType: entry.type,
      deviceName: entry.model || '',
      device: entry,
    })
  }

  closeUSBConnectPopup() {
    if (!isWeb) send(NOTIFICATION_MESSAGE_ENUM.HIDE_DISCONNECT_PROMPT_NOTIFICATION)
  }

  closeUSBConnectGuide() {
    eventBus.emit('closeUSBConnectPopup')
  }

  changeUSBGuideStatus(isShown: boolean) {
    if (isShown) {
      closePromptOfService()
      this.closeUSBConnectPopup()
    }
    this.isShowUSBGuide = isShown
  }

  getUSBGuideStatus = () => this.isShowUSBGuide
}

const isConnected = ({ id }: AdbDeviceEntry) =>
  MobileDeviceManager.getAllDevices().some(({ device }) => device.adb_serial_id === id)

function isBusy(operation: string): boolean {
  if (!mustUserWait()) return false
  log(operation, '[ConnectType] alreay have phone in connecting ')
  return true
}

/** The attempt has begun, so no other device can take the place that becomes free. */
async function makeWay({ replaced, moved }: UsbOptions) {
  if (!moved) return replaceDevice(replaced)
  moved.device.inSwitchingScanToUsb = true
  await ScanToUSB.getInstance().disconnectDeviceBySilence(moved, true)
}

const readyRecord = (entry: AdbDeviceEntry, ip: string, { moved }: UsbOptions) =>
  ({
    bleId: moved?.device.bleId,
    // The mirroring program keeps the port with which it was started.
    mirrorScreenPort: moved?.device.mirrorScreenPort,
    connectionId: createConnectionId(),
    deviceType: typeOf(entry),
    connectFlag: CONNECT_MODE.USB,
    device_id: entry.id,
    adb_serial_id: entry.id,
    ip,
    mobileDeviceName: entry.model || '',
    quorAccount: '',
  }) satisfies DeviceRecord

type ReadyRecord = ReturnType<typeof readyRecord>

async function bringUp(entry: AdbDeviceEntry, options: UsbOptions) {
  const isSilent = Boolean(options.moved)
  const record = readyRecord(entry, THIS_COMPUTER, options)
  const signal = beginAttempt({ record, isSilenceConnect: isSilent })
  const token = generatorToken()
  const { connectionId } = record
  await makeWay(options)
  if (signal.aborted) return log('usb_connect_device', 'connect nothingness')
  try {
    await invoke('deviceManager/startConnect', { device: entry, token, account: getLoginAccount(), connectionId })
  } catch (failure) {
    if (!signal.aborted) return showBringUpFailure(failure, record, isSilent)
  }
  if (signal.aborted) return log('usb_connect_device', 'connect nothingness')
  await connectOverUsb(entry, { record, token, signal, isSilent })
}

interface UsbAttempt {
  record: ReadyRecord
  token: string
  signal: AbortSignal
  isSilent: boolean
}

async function connectOverUsb(entry: AdbDeviceEntry, { record, token, signal, isSilent }: UsbAttempt) {
  const { connectionId } = record
  const mobileDevice = new MobileDevice(connectionId)
  mobileDevice.device = deepCopy(record)
  try {
    await WebsocketManager.getInstance().connect_device2({
      connectionId,
      token,
      mobileDeviceIp: record.ip,
      connectFlag: CONNECT_MODE.USB,
      deviceName: record.mobileDeviceName,
      mobileDevice,
      modeDeviceData: deepCopy(entry),
      port: lookUp('deviceManager/port', entry.id),
      deviceId: entry.id,
      isSilenceConnect: isSilent,
    })
    send(NOTIFICATION_MESSAGE_ENUM.NOTIFICATION_RECEIVE_MESSAGE, 'hideDisconnectprompt', {})
  } catch (error) {
    log('connectOverUsb', errorText(error))
    // The procedure has shown its own failures, and an overtaken attempt shows nothing.
    if (signal.aborted) return
    ConnectionStore.connect_state(CONNECT_STATE.FAILED)
    reportFailure(record, record)
  }
}

function showBringUpFailure(failure: unknown, record: ReadyRecord, isSilent: boolean) {
  const { message = '', code } = failure as { message?: string; code?: string }
  log('usb_connect_device', `bring-up failed: ${message}`)
  reportFailure(record, record)
  if (!isTold(message)) {
    void ConnectionModal.show_phone_conncect_failed({ deviceType: record.deviceType }, record, reason(), isSilent)
  }
  ConnectionStore.connect_state(CONNECT_STATE.UNCONNECT)

  function reason() {
    const text = REASONS[message]
    if (text) return t(text)
    const known = message === 'VERSION_CATCH_ERROR' ? ConnectionErrorCode.versionFailed : code
    return known ? new ErrorX(known, message) : ''
  }
}

/** The connect service has a prompt of its own, for when this program doesn't run. */
export function closePromptOfService() {
  quorSeverHttpRequest('closeUSBConnectPopup').catch((error) => log('closeUSBConnectPopup', errorText(error)))
}

declare module '@/base/event-bus' {
  interface BusEvents {
    /** The USB guide and the lock-screen guide close. */
    closeUSBConnectPopup: () => void
    /** A device can't be connected by its cable before its user has unlocked it. */
    'attached-device-locked': (entry: AdbDeviceEntry) => void
  }
}
