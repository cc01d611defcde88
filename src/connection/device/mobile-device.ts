/**
 * `MobileDevice`: one phone or pad for the length of one connection. A way of connecting makes it, the connect procedure
 * opens its socket, and every end leads to the same clean-up. An ended device is not used again.
 */
import { markRaw } from 'vue'
import { errorText } from '@/base/common/error-text'
import { sendTask } from '@/analytics/entry-points'
import { CONNECT_DATA_ANALYTICS_SINGLE_EVENT } from '@/analytics/events'
import { isWeb } from '@/base/common/build'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { CONNECT_STEPS } from '@/protocol/common/connect-steps'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { MESSAGE_EVENT_TYPE } from '@/protocol/common/frame-kinds'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { CONNECT_MODE, CONNECT_STATE } from '@/protocol/common/vocabulary'
import type { WifiQuality } from '@/state/connection-actions'
import { ConnectBuryingPoint } from '../attempt/attempt-record'
import { setStartAutoConnectOnBoot } from './auto-connect-switch'
import { OsUtil } from '../services/computer'
import { stopNetworkShare } from '../services/connect-service-notices'
import { ConnectionStore } from '../connection-store'
import { isOtherDeviceOverBle, MobileDeviceManager } from './device-registry'
import { promptToClearTasks } from '../dialog/clean-up-prompt'
import { disconnectPrompt, showDisconnectNotify } from '../dialog/disconnect-prompt'
import { logFrom } from '../log'
import { makeDeviceChannels, type HelperChannel, type MirrorChannel } from './helper-channels'
import { askBaseInfo, testPhone } from './phone-server'
import { PhoneSocket } from './phone-socket'
import { throttleFun } from '@/base/rate-limits'
import { WebsocketMessageHandler } from './socket-events'
import {
  createApplicationInitData,
  followCoordination,
  initApplications,
  sendStartMessage,
  type AnnouncedApp,
} from './start-message'

/** In ms. */
export const DEVICE_TIMES = {
  /** A phone that never completes the socket would keep the attempt open, and every other phone out. */
  opening: 15_000,
  heartbeat: 5000,
  /** After this much silence the phone is asked whether it is still there. */
  silence: 30_000,
  /** The delay between opening the socket and sending the first frames. */
  firstFrames: 50,
  /** How long the phone has to close the connection when asked to, before the computer closes it. */
  closing: 2000,
  /** How long to wait for the file manager's answers. */
  answer: 4000,
  mirrorAuthority: 1000,
}

type Timer = ReturnType<typeof setTimeout>

export class MobileDevice {
  readonly connectionId: string
  device: DeviceRecord = { haveSendCloseFalg: false }
  ws: PhoneSocket | null = null
  heartBeatTimeoutHandlerTimer: Timer | null = null
  connectedStartTime = Date.now()
  private wasConnected = false
  /** The connection is being ended by a request of the user or the phone. */
  haveSentCloseFlag = false
  /** The account has logged out: its devices go without a prompt of their own. */
  isLogoutDisconnect?: boolean
  /** The attempt shows no dialogs. @public */
  isSilenceConnect = false
  /** Coordination is to be opened once the phone is ready for it. */
  isNeedAutoKMCS?: boolean
  readonly isMac = OsUtil.isMac()
  readonly websocketMessageHandler = new WebsocketMessageHandler(this)
  readonly quorScreenServer: MirrorChannel

  /** These callbacks resolve the file manager's pending requests. */
  fileManageAuthorityHandler?: (isGranted: boolean) => void
  fileManageSwitchHandler?: (answer: unknown) => void

  /** @public */
  appInfo: AnnouncedApp[] = []
  readonly applicationInitData: ReturnType<typeof createApplicationInitData>
  lastBackupStatus?: number
  cancelOnStateChanged?: () => void
  private readonly life = Promise.withResolvers<void>()
  /** Resolves when the connection has ended, and everybody has been told. */
  readonly ended = this.life.promise
  // Channels to this device's other helper programs. An empty one counts as one that has nothing to do.
  xdfsApplicationServer?: HelperChannel
  xdfsApplicationClient?: HelperChannel
  keyboardMouseCoordinationServer?: HelperChannel
  backupApplicationServer?: HelperChannel

  private readonly times: typeof DEVICE_TIMES
  private openingTimer?: Timer
  private firstFramesTimer?: Timer
  private closingTimer?: Timer
  /** Rejects the wait for the socket to open. */
  private refuse?: (reason: string) => void
  private readonly unanswered = new Set<() => void>()

  /** Asks the phone whether it may be mirrored; it may be asked once a second. */
  readonly quorScreenCheckAuthority: () => void

  constructor(connectionId: string, times = DEVICE_TIMES) {
    // Vue's proxies would keep sockets and timers from working.
    markRaw(this)
    this.connectionId = connectionId
    this.times = times
    const channels = makeDeviceChannels(this)
    this.quorScreenServer = channels.quorScreenServer
    this.keyboardMouseCoordinationServer = channels.keyboardMouseCoordinationServer
    this.xdfsApplicationServer = channels.xdfsApplicationServer
    this.xdfsApplicationClient = channels.xdfsApplicationClient
    this.applicationInitData = createApplicationInitData(this.isMac, channels.xdfsPath)
    this.quorScreenCheckAuthority = throttleFun(() => this.screenCheckAuthority(), { wait: times.mirrorAuthority })
  }

  // The socket.

  /** Resolves when the phone's socket is open, or rejects with a string that says how it failed. */
  connectToWebSocketServer(port: number = ConnectionConstants.connectionServerPort): Promise<true> {
    return new Promise((resolve, reject) => {
      const ws = this.createSocket(port)
      this.ws = ws
      if (!ws) return reject('ws is null ')
      this.refuse = reject
      this.openingTimer = setTimeout(() => ws.onerror?.(), this.times.opening)
      ws.onopen = () => {
        clearTimeout(this.openingTimer)
        if (ConnectionStore.get_connect_state() === CONNECT_STATE.CANCEL) {
          reject('already cancel')
          return this.dropSocket()
        }
        this.connectedStartTime = Date.now()
        this.wasConnected = true
        this.startHeartBeat()
        resolve(true)
        this.refuse = undefined
        this.initHeartBeatTimeoutHandlerTimer()
        this.device.port = port
        ConnectBuryingPoint.getInstance().setConnectSteps(CONNECT_STEPS.CONNECT_WS, 'OK')
        this.device.connectState = CONNECT_STATE.SUCCESS
        this.firstFramesTimer = setTimeout(() => this.greet(), this.times.firstFrames)
      }
      ws.onerror = () => {
        this.websocketMessageHandler.onerrorHandler()
        // Only while this device is still connecting: later the record may belong to another device's attempt.
        if (this.refuse) ConnectBuryingPoint.getInstance().setConnectSteps(CONNECT_STEPS.CONNECT_WS, 'FAILED')
        reject('ws error')
        this.closeConnection()
      }
      ws.onclose = () => this.clearHandle()
      ws.onmessage = (text) => this.websocketMessageHandler.onmessageHandler(text)
    })
  }

  private createSocket(port: number): PhoneSocket | null {
    try {
      return new PhoneSocket(`ws://${this.device.ip}:${port}/ws/heart-beat`)
    } catch (error) {
      log('connectToWebSocketServer', errorText(error))
      ConnectBuryingPoint.getInstance().setConnectSteps(CONNECT_STEPS.CONNECT_WS, 'FAILED')
      return null
    }
  }

  setConnectionOncloseCB(listener: () => void) {
    this.ws?.listeners.close.push(listener)
  }

  /** @public */
  setConnectionOnErrorCB(listener: () => void) {
    this.ws?.listeners.error.push(listener)
  }

  /** Sends the first frames, shortly after the socket has opened. */
  private greet() {
    this.websocketMessageHandler.onopenHandler()
    this.quorScreenServer.attach()
    this.quorScreenCheckAuthority()
    if (!this.isMac) void this.initApplications()
    this.backupApplicationServer?.open().catch((error) => {
      const params = { fail_type: '6', fail_reason: errorText(error) }
      sendTask({ eventId: CONNECT_DATA_ANALYTICS_SINGLE_EVENT.SEVER_START_FAILED, params })
    })
    eventBus.emit(EVENT_BUS_ENUM.DEVICE_CONNECT, this.device)
  }

  startHeartBeat(isLogged = true) {
    if (isLogged) log('startHeartBeat', this.ws ? 'start' : 'ws is null')
    this.ws?.beat(MESSAGE_EVENT_TYPE.HEART_MSG, this.times.heartbeat)
  }

  /** Restarts the timer that notices a silent phone. */
  initHeartBeatTimeoutHandlerTimer() {
    this.stopSilenceTimer()
    this.heartBeatTimeoutHandlerTimer = setTimeout(() => this.checkSilentPhone(), this.times.silence)
  }

  private stopSilenceTimer() {
    clearTimeout(this.heartBeatTimeoutHandlerTimer ?? undefined)
    this.heartBeatTimeoutHandlerTimer = null
  }

  private async checkSilentPhone() {
    log('heartBeatTimeout', `no heartbeat for ${this.times.silence} ms`)
    const { ws } = this
    try {
      await this.testPhoneNetStatus()
      if (this.ws === ws && ws) this.initHeartBeatTimeoutHandlerTimer()
    } catch (error) {
      log('heartBeatTimeout', errorText(error))
      if (this.ws === ws) this.closeConnection()
    }
  }

  testPhoneNetStatus = () => testPhone(this.device)

  // Sending to the phone.

  sendMessage(text: string) {
    log('sendMessage', this.ws ? text : 'ws is null')
    this.ws?.send(text)
  }

  replyMsgToConnectCenter(reply: { name: string; msgId: unknown; data: { code: number; reason: string } }) {
    this.sendMessage(`connectCenterResult:${JSON.stringify(reply)}`)
  }

  screenCheckAuthority() {
    this.quorScreenServer.countRequest()
    this.sendMessage('req_authrity')
  }

  sendAccountInfo(text: string) {
    this.sendMessage(`PC_ACCOUNT_CHANGE:${text}`)
  }

  updateStorage() {
    this.sendMessage(MESSAGE_EVENT_TYPE.UPDATE_STORAGE)
  }

  /** Whether the phone lets its files be managed. */
  fileManageCheckAuthority(): Promise<boolean> {
    return this.ask(MESSAGE_EVENT_TYPE.FILE_MANAGER, (answer) => (this.fileManageAuthorityHandler = answer))
  }

  fileManageSwitch(): Promise<unknown> {
    return this.ask(MESSAGE_EVENT_TYPE.FILE_MANAGER_SWITCH, (answer) => (this.fileManageSwitchHandler = answer))
  }

  private ask<T>(frame: string, expect: (answer: (value: T) => void) => void): Promise<T> {
    return new Promise((resolve, reject) => {
      const finish = () => {
        clearTimeout(timer)
        this.unanswered.delete(giveUp)
      }
      const giveUp = () => {
        finish()
        reject('TIME_OUT')
      }
      const timer = setTimeout(giveUp, this.times.answer)
      this.unanswered.add(giveUp)
      expect((value) => {
        finish()
        resolve(value)
      })
      this.sendMessage(frame)
    })
  }

  /** Reads the phone's storage figures anew. */
  async updateBaseInfo(): Promise<DeviceRecord> {
    const { totalStorage, availableStorage } = await askBaseInfo(this.device)
    return Object.assign(this.device, { totalStorage, availableStorage })
  }

  // Helper programs and prompts.

  initApplications = () => initApplications(this)
  sendToMoblieDeviceInit = () => sendStartMessage(this)
  onStateChanged = () => followCoordination(this)
  showDisconnectNotify = showDisconnectNotify
  wifi_qualityHandler = (quality: WifiQuality) => ConnectionStore.setWifiQuality(quality)
  updateAudioAppHandler = () => eventBus.emit(EVENT_BUS_ENUM.UPDATE_AUDIO_APP)
  needClearTaskHandler = (_data: unknown, deviceId?: string) => promptToClearTasks('need_clear_task_prompt', deviceId)
  needExitKillTaskHandler = (_data: unknown, deviceId?: string) =>
    promptToClearTasks('need_exit_kill_task_prompt', deviceId)

  /**
   * Devices that go because of a logout share one notice, and get no prompt each. Of a phone that was never connected
   * the connection dialog tells.
   */
  disconnectPrompt() {
    if (this.wasConnected && !this.isLogoutDisconnect) disconnectPrompt(this.device, this.lastBackupStatus)
    this.isLogoutDisconnect = undefined
  }

  // Disconnecting.

  /** Ends the connection by request. With the flag it is being moved from the network to USB. */
  disconnect(isScanToUsb = false) {
    this.haveSentCloseFlag = true
    this.device.haveSendCloseFalg = true
    this.sendCloseMessgaeToServer(isScanToUsb)
  }

  sendCloseMessgaeToServer(isScanToUsb = false) {
    if (!this.ws) return
    this.sendMessage(isScanToUsb ? 'close:scan_to_usb' : 'close')
    setStartAutoConnectOnBoot(false, this.device.deviceType)
    clearTimeout(this.closingTimer)
    this.closingTimer = setTimeout(() => {
      log('sendCloseMessgaeToServer', 'the phone has not closed the connection, so the computer does')
      this.closeConnection()
    }, this.times.closing)
  }

  /** Cancels the connection attempt. */
  cancelConnect() {
    ConnectionStore.connect_state(CONNECT_STATE.UNCONNECT)
    this.closeConnection()
  }

  closeConnection(isLogoutDisconnect?: boolean) {
    if (!this.ws) return
    this.isLogoutDisconnect = isLogoutDisconnect
    this.clearHandle()
  }

  /** Cleans up after a connection. It runs once per socket, because it drops the socket first. */
  clearHandle() {
    const { device } = this
    log('clearHandle', `start ${device.deviceType}`)
    this.lastBackupStatus = ConnectionStore.getBackupInfo(device.deviceType).status
    if (!this.ws) return log('clearHandle', `${device.deviceType} is cleaned up already`)
    this.dropSocket()
    this.cancelOnStateChanged?.()
    this.cancelOnStateChanged = undefined
    device.connectState = CONNECT_STATE.UNCONNECT
    MobileDeviceManager.removeMobileDevice(this)
    this.ClearConnectStatus()
    this.reportDuration()
    this.websocketMessageHandler.oncloseHandler()
    this.life.resolve()
  }

  /** Drops the socket, and stops every timer and request that waits for it. */
  private dropSocket() {
    if (this.ws) {
      this.ws.onopen = this.ws.onclose = this.ws.onerror = this.ws.onmessage = undefined
      this.ws.close()
    }
    this.ws = null
    this.refuse?.('ws close')
    this.refuse = undefined
    this.stopSilenceTimer()
    clearTimeout(this.openingTimer)
    clearTimeout(this.firstFramesTimer)
    clearTimeout(this.closingTimer)
    for (const giveUp of this.unanswered) giveUp()
  }

  ClearConnectStatus() {
    const { connectFlag, deviceType, ble } = this.device
    log('ClearConnectStatus', `${deviceType} ${connectFlag}`)
    this.device.connectState = CONNECT_STATE.UNCONNECT
    if (isWeb) ConnectionStore.setIsScreenShare(false)
    if (connectFlag === CONNECT_MODE.BLE && !isOtherDeviceOverBle()) {
      void stopNetworkShare(ble?.id ? [ble.id] : [])
    }
  }

  private reportDuration() {
    const params = {
      reason: this.haveSentCloseFlag ? '1' : '2',
      product: this.device.product ?? '',
      duration: String(Math.floor((Date.now() - this.connectedStartTime) / 1000)),
      if_abnormal: this.haveSentCloseFlag ? '0' : '1',
      connect_unique_id: this.connectionId || '',
    }
    sendTask({ eventId: CONNECT_DATA_ANALYTICS_SINGLE_EVENT.CONNECT_DURATION, params })
  }
}

function log(operation: string, message: string) {
  logFrom('MobileDevice', operation)(message)
}

declare module '@/base/event-bus' {
  interface BusEvents {
    [EVENT_BUS_ENUM.DEVICE_CONNECT]: (device: DeviceRecord) => void
    [EVENT_BUS_ENUM.DEVICE_DISCONNECT]: (device: DeviceRecord) => void
  }
}
