/** Handles the frames in which a phone manages the connection and reports its state. */
import { $message } from '@/ui-kit/feedback/message'
import { errorText } from '@/base/common/error-text'
import { sendTask } from '@/analytics/entry-points'
import { CONNECT_DATA_ANALYTICS_SINGLE_EVENT } from '@/analytics/events'
import { isJsonObject } from '@/base/common/json'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { MESSAGE_EVENT_TYPE, SCREEN_AUTHRITY_RES } from '@/protocol/common/frame-kinds'
import { DeviceType } from '@/protocol/common/vocabulary'
import type { WifiQuality } from '@/state/connection-actions'
import { setStartAutoConnectOnBoot } from '../device/auto-connect-switch'
import { ConnectionStore } from '../connection-store'
import { logFrom } from '../log'
import { requestPhone, type PhoneAction } from '../phone-actions/request-phone'
import { IWebsocketMsgHandler } from './message-handler'
import { LoggedBodyParser, MsgEventHandler, TextBodyParser, WholeFrameParser } from './parsers'
import { takeStartAnswer, type StartAnswer } from './start-answer'

/** How a request to mirror the phone ended. */
interface MirrorResult {
  /**
   * 0 stands for success and FAILED for an error or an unknown answer; refusals carry a value of
   * SCREEN_AUTHRITY_RES.
   */
  code: number
  reason: string
}

/** The phone's connection centre wants mirroring to begin or to end. */
interface ConnectCenterRequest {
  name: 'openQuorScreen' | 'closeQuorScreen'
  /**
   * Sent back untouched with the result, so its type doesn't matter here.
   */
  msgId: unknown
}

type StorageFigures = Pick<DeviceRecord, 'availableStorage' | 'totalStorage' | 'availableByte' | 'totalByte'>

const FAILED = -1
/**
 * This text and the next are used twice, as the toast on the computer and as the reason sent to
 * the phone.
 */
const COORDINATION_IS_ON = '当前手机与电脑已建立键鼠协同，需断开键鼠协同后才能开启手机投屏'
const NOT_AUTHORIZED = '投屏未授权,请在手机端完成授权'

/**
 * The handler methods are named by the kind of frame they take, and `init` names the parser for
 * that kind. A new kind needs both. State lives on the `mobileDevice`, apart from the callback
 * that links a mirroring request to the phone's later answer.
 */
export class ConnectWebsocketMessageHandler extends IWebsocketMsgHandler {
  /** Answers the connection centre, once. It waits for the phone's user, for however long that takes. */
  openQuorScreenCallback?: (result: MirrorResult) => void

  protected override init() {
    this.handle(
      new LoggedBodyParser(MESSAGE_EVENT_TYPE.RES_AUTHRITY, 'res_auth_handler'),
      new TextBodyParser(MESSAGE_EVENT_TYPE.QUOR_SHARE),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.SHADOW_LIKE),
      new WholeFrameParser(MESSAGE_EVENT_TYPE.HEART_MSG, 'heart_msg_handler'),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.WS_ACTIVE_CLOSE),
      new WholeFrameParser(MESSAGE_EVENT_TYPE.SMART_VISION, 'smart_vision_handler'),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.FILE_MANAGER),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.FREQUENCY),
      new TextBodyParser(MESSAGE_EVENT_TYPE.DEVICE_BLE_ID, 'device_ble_id_handler'),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.CONNECT_CENTER_MSG),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.UPDATE_STORAGE),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.FILE_MANAGER_SWITCH),
      new LoggedBodyParser(MESSAGE_EVENT_TYPE.WIFI_QUALITY, 'res_auth_handler'),
      new LoggedBodyParser(MESSAGE_EVENT_TYPE.UPDATE_AUDIO_APP, 'res_auth_handler'),
      new LoggedBodyParser(MESSAGE_EVENT_TYPE.NEED_CLEAR_TASK, 'need_clear_task_handler'),
      new LoggedBodyParser(MESSAGE_EVENT_TYPE.APP_TASK_EXIT_KILL_PAGE, 'need_clear_task_handler'),
    )
  }

  // The connection.

  [MESSAGE_EVENT_TYPE.QUOR_SHARE]() {}

  [MESSAGE_EVENT_TYPE.SHADOW_LIKE](answer: StartAnswer) {
    return takeStartAnswer(this.mobileDevice, answer)
  }

  [MESSAGE_EVENT_TYPE.HEART_MSG]() {
    // Starts the countdown afresh, but only if one is running: a late heartbeat must not set up a
    // timer that nobody wanted.
    if (this.mobileDevice.heartBeatTimeoutHandlerTimer) this.mobileDevice.initHeartBeatTimeoutHandlerTimer()
  }

  /**
   * The phone ended the connection on request. Both flags are set before closing, because the
   * disconnect prompt reads the one on the record to choose the toast over the notification
   * window.
   */
  [MESSAGE_EVENT_TYPE.WS_ACTIVE_CLOSE]() {
    const { mobileDevice } = this
    setStartAutoConnectOnBoot(false, mobileDevice.device.deviceType)
    mobileDevice.haveSentCloseFlag = true
    mobileDevice.device.haveSendCloseFalg = true
    mobileDevice.closeConnection()
  }

  [MESSAGE_EVENT_TYPE.SMART_VISION](action: PhoneAction) {
    return requestPhone.messageHandler(this.mobileDevice, action)
  }

  // Mirroring.

  /** Every connection asks at once whether the phone may be mirrored, and so does the phone's connection centre. */
  [MESSAGE_EVENT_TYPE.RES_AUTHRITY](answer: { auth?: number | string } | null) {
    const { deviceType, mobileDeviceId = '' } = this.mobileDevice.device
    // A missing answer must become NaN, which matches no case; Number(null) would be 0 and count
    // as a denial. An answer of "1" as a string works like the number.
    const auth = Number(answer?.auth ?? Number.NaN)
    if (auth === SCREEN_AUTHRITY_RES.AUTHORIZED) return this.openMirroring()
    // A pad's refusal causes neither toast nor event. It falls through to the last line, where a
    // waiting request is told UNKNOWN.
    if (deviceType !== DeviceType.PAD) {
      if (auth === SCREEN_AUTHRITY_RES.UNAUTHORIZED || auth === SCREEN_AUTHRITY_RES.AUTHORITY_FAILED) {
        // Both kinds of denial are reported alike, so an answer of 0 reaches the connection centre
        // as code 2.
        return this.refuseMirroring(SCREEN_AUTHRITY_RES.AUTHORITY_FAILED, NOT_AUTHORIZED)
      }
      if (answer?.auth) eventBus.emit(EVENT_BUS_ENUM.QUOR_SCREEN_AUTH, mobileDeviceId, answer.auth)
    }
    // No callback is set when the connection itself had asked, and then nobody is told.
    this.openQuorScreenCallback?.({ code: FAILED, reason: 'UNKNOWN' })
  }

  /**
   * Mirroring and coordination exclude each other. The switch is read now, when the answer
   * arrives, since the user may have changed it after the request.
   */
  private async openMirroring() {
    const { mobileDevice } = this
    if (mobileDevice.device.cooperationSwitchState) {
      log('RES_AUTHRITY', 'cooperationSwitchState: true')
      return this.refuseMirroring(SCREEN_AUTHRITY_RES.MUTUAL_COLLABORATION, COORDINATION_IS_ON)
    }
    try {
      await mobileDevice.quorScreenServer.open(mobileDevice)
      // Comes after the await, so the phone hears of success only once the program has opened.
      this.openQuorScreenCallback?.({ code: 0, reason: '' })
    } catch (error) {
      const reason = errorText(error)
      log('RES_AUTHRITY', reason)
      this.openQuorScreenCallback?.({ code: FAILED, reason })
      const params = { fail_type: '3', fail_reason: reason }
      sendTask({ eventId: CONNECT_DATA_ANALYTICS_SINGLE_EVENT.SEVER_START_FAILED, params })
    }
  }

  private refuseMirroring(code: SCREEN_AUTHRITY_RES, reason: string) {
    $message.error(reason)
    this.openQuorScreenCallback?.({ code, reason })
  }

  /**
   * Each reply repeats the request's name and msgId. Requests with another name are ignored
   * without a reply.
   */
  [MESSAGE_EVENT_TYPE.CONNECT_CENTER_MSG]({ name, msgId }: ConnectCenterRequest) {
    const reply = (data: MirrorResult) => this.mobileDevice.replyMsgToConnectCenter({ name, msgId, data })
    if (name === 'openQuorScreen') this.askToMirror(reply)
    else if (name === 'closeQuorScreen') return this.closeMirroring(reply)
  }

  /**
   * Mirroring that already runs is confirmed at once. Otherwise the reply waits in the callback
   * until a RES_AUTHRITY frame arrives.
   */
  private askToMirror(reply: (result: MirrorResult) => void) {
    if (this.mobileDevice.quorScreenServer.processAlive) return reply({ code: 0, reason: '投屏已开启' })
    this.mobileDevice.quorScreenCheckAuthority()
    this.openQuorScreenCallback = (result) => {
      // Cleared before replying, so that a later permission answer, which may belong to no
      // request, can't send a second reply.
      this.openQuorScreenCallback = undefined
      reply(result)
    }
  }

  private async closeMirroring(reply: (result: MirrorResult) => void) {
    const { quorScreenServer, device } = this.mobileDevice
    // The program may be showing another phone, so a running process isn't enough. In that case
    // this phone is told that mirroring is closed, and the other one keeps it.
    const isMirrored = quorScreenServer.processAlive && quorScreenServer.deviceId === device.mobileDeviceId
    if (!isMirrored) return reply({ code: 0, reason: '投屏已关闭' })
    try {
      await quorScreenServer.close(device.mobileDeviceId ?? '')
      reply({ code: 0, reason: '' })
    } catch (error) {
      reply({ code: FAILED, reason: errorText(error) })
    }
  }

  // The phone's state, and its answers to our requests.

  [MESSAGE_EVENT_TYPE.FILE_MANAGER]({ auth }: { auth?: unknown }) {
    // Only 1 or "1" grants access; a missing value becomes NaN and counts as a refusal. Without a
    // handler the frame has no effect.
    this.mobileDevice.fileManageAuthorityHandler?.(Number(auth) === 1)
  }

  [MESSAGE_EVENT_TYPE.FILE_MANAGER_SWITCH](answer: unknown) {
    this.mobileDevice.fileManageSwitchHandler?.(answer)
  }

  [MESSAGE_EVENT_TYPE.UPDATE_STORAGE](figures: unknown) {
    if (!isJsonObject(figures)) return
    const { device } = this.mobileDevice
    const { availableStorage, totalStorage, availableByte, totalByte }: StorageFigures = figures
    // Empty or zero values keep the old figure, except for availableByte, which becomes 0. After a
    // total of "256" and 8 bytes, a frame with totalStorage 0 and availableStorage "8" leaves
    // "256", 8, "8" and 0.
    Object.assign(device, {
      availableStorage: availableStorage || device.availableStorage,
      totalStorage: totalStorage || device.totalStorage,
      totalByte: totalByte || device.totalByte,
      availableByte: availableByte || 0,
    } satisfies StorageFigures)
    // The record was changed in place above; this call brings the new figures to the store.
    ConnectionStore.updateDevice(device)
    log('UPDATE_STORAGE', 'finish')
  }

  [MESSAGE_EVENT_TYPE.WIFI_QUALITY](quality: unknown) {
    const { mobileDevice } = this
    if (!isJsonObject(quality)) return
    // The id comes after the spread, so the connected device's own id replaces whatever the phone
    // sent.
    mobileDevice.wifi_qualityHandler({ ...quality, id: mobileDevice.device.mobileDeviceId } as WifiQuality)
  }

  [MESSAGE_EVENT_TYPE.UPDATE_AUDIO_APP]() {
    this.mobileDevice.updateAudioAppHandler()
  }

  [MESSAGE_EVENT_TYPE.NEED_CLEAR_TASK](data: unknown) {
    log('NEED_CLEAR_TASK', `[MESSAGE_EVENT_TYPE.NEED_CLEAR_TASK]: ${JSON.stringify(data)}`)
    // The device_id goes along because the frame's data needn't say which device it is about.
    this.mobileDevice.needClearTaskHandler(data, this.mobileDevice.device.device_id)
  }

  [MESSAGE_EVENT_TYPE.APP_TASK_EXIT_KILL_PAGE](data: unknown) {
    log('APP_TASK_EXIT_KILL_PAGE', `[MESSAGE_EVENT_TYPE.APP_TASK_EXIT_KILL_PAGE]: ${JSON.stringify(data)}`)
    this.mobileDevice.needExitKillTaskHandler(data, this.mobileDevice.device.device_id)
  }
}

/**
 * Taking the operation from the keys of MESSAGE_EVENT_TYPE makes a misspelt one a type error.
 */
function log(operation: keyof typeof MESSAGE_EVENT_TYPE, message: string) {
  logFrom('connect-websocket-message-handler', operation)(message)
}
