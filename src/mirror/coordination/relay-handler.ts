/**
 * `relayMsgHandler`: turns the user's requests (coordination and the shared clipboard, on or off) into actions for the
 * relay program, waits for its results, and carries the layout to it and back.
 */
import { errorText } from '@/base/common/error-text'
import { getJsonParse } from '@/base/common/json'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { ConnectionStore } from '@/connection/connection-store'
import type { MobileDevice } from '@/connection/device/mobile-device'
import { logFrom } from '@/connection/log'
import {
  APP_ACTION_TYPE,
  APP_NAME,
  APP_PROCESS_EVENT_NAME as MESSAGE,
  type ACTION_RESULT_DAILOG_TYPE,
} from '@/protocol/common/helper-programs'
import { findNamedDevice } from './cooperation-state'
import { parseLayout, type Layout } from './layout'
import { KMCSValidResCode } from './layout-rules'
import { KMCS } from './layout-store'
import { keyboardMouseCoordinationServer } from './relay-channel'

export const RESULT_TIMEOUT_MS = 10_000
const AUTO_START_MS = 800

export const RESULT_TIMEOUT = 'biz action result timeout'
const DEVICE_GONE = 'device disconnected'

/** The ids in it are those of the phone's app. */
export interface BizActionResult {
  mobileDeviceId?: string
  keyMouseCooperationInService?: boolean
  /** The prompt that the relay wants shown: an `ACTION_RESULT_DAILOG_TYPE`, if we know it. */
  showWindow?: string
  mobileDeviceInfo?: { mobileDeviceId?: string }
}

export interface DialogAnswer {
  mobileDeviceId: string
  dailogName: ACTION_RESULT_DAILOG_TYPE
  userSelect: string
}

type SwitchType = APP_NAME.ANYWHERE_CONTROL | APP_NAME.SUPER_CLIPBOARD

interface BizAction {
  actionType: APP_ACTION_TYPE
  switchType: SwitchType
}

interface PendingRequest extends BizAction {
  resolveCallback(result: BizActionResult): void
  rejectCallback(reason: Error): void
}

/** By the device's `mobileDeviceId`. A request stays here after its time-out, until a result or a newer one comes. */
const bizActionResultHandlers = new Map<string, PendingRequest>()
const lives = new WeakMap<MobileDevice, AbortController>()
let isUserActive = false

const log = logFrom('relayMsgHandler')
const keyOf = ({ device }: MobileDevice) => device.mobileDeviceId ?? ''

/** Aborted when the device goes: nothing waits for it any longer. */
function lifeOf(mobileDevice: MobileDevice): AbortController {
  if (!lives.has(mobileDevice)) lives.set(mobileDevice, new AbortController())
  return lives.get(mobileDevice)!
}

export const relayMsgHandler = {
  setIsUserActive(value: unknown) {
    isUserActive = Boolean(value)
  },

  createBizActionResultHandler(
    mobileDeviceId: string,
    action: BizAction,
    resolveCallback: PendingRequest['resolveCallback'],
    rejectCallback: PendingRequest['rejectCallback'],
  ) {
    if (mobileDeviceId) bizActionResultHandlers.set(mobileDeviceId, { ...action, resolveCallback, rejectCallback })
    else log('no request without a mobileDeviceId')
  },

  /** Repeats the handshake with the phone; `KMCSReadied` sends the action when that is done. */
  async clickRelayStartBtn(
    mobileDevice: MobileDevice,
    actionType = APP_ACTION_TYPE.OPEN,
    switchType: SwitchType = APP_NAME.ANYWHERE_CONTROL,
  ): Promise<BizActionResult> {
    const { keyboardMouseCoordinationServer: relay, xdfsApplicationServer, xdfsApplicationClient } = mobileDevice
    const channels = [relay, xdfsApplicationServer, xdfsApplicationClient]
    if (channels.every((channel) => channel?.runningStatus === 'STARTED')) mobileDevice.sendToMoblieDeviceInit()
    else await mobileDevice.initApplications()
    const { signal } = lifeOf(mobileDevice)
    signal.throwIfAborted()

    const earlier = bizActionResultHandlers.get(keyOf(mobileDevice))
    if (earlier?.actionType === actionType && earlier.switchType === switchType) {
      earlier.rejectCallback(new Error('cancel the same action'))
    }
    const { promise, resolve, reject } = Promise.withResolvers<BizActionResult>()
    const timer = setTimeout(() => reject(new Error(RESULT_TIMEOUT)), RESULT_TIMEOUT_MS)
    const giveUp = () => reject(signal.reason)
    signal.addEventListener('abort', giveUp)
    relayMsgHandler.createBizActionResultHandler(keyOf(mobileDevice), { actionType, switchType }, resolve, reject)
    return promise.finally(() => {
      clearTimeout(timer)
      signal.removeEventListener('abort', giveUp)
    })
  },

  KMCSReadied(mobileDevice: MobileDevice) {
    if (!mobileDevice.device.appMobileDeviceId) return log('KMCSReadied: no appMobileDeviceId')
    const pending = bizActionResultHandlers.get(keyOf(mobileDevice))
    if (pending) relayMsgHandler.sendBizAction(mobileDevice, pending.actionType, pending.switchType).catch(logFailure)
    else if (mobileDevice.isNeedAutoKMCS) startByItself(mobileDevice)
  },

  phoneBizAppConnected(payload: string) {
    log(`phoneBizAppConnected: ${payload}`)
    const mobileDevice = findNamedDevice((getJsonParse(payload) as BizActionResult).mobileDeviceInfo?.mobileDeviceId)
    if (!mobileDevice || !isUserActive) return
    isUserActive = false
    openCoordination(mobileDevice).catch(logFailure)
  },

  sendBizAction(mobileDevice: MobileDevice, action: APP_ACTION_TYPE, switchType: SwitchType, signal?: AbortSignal) {
    mobileDevice.keyboardMouseCoordinationServer?.sendMsg(MESSAGE.bIZ_ACTION, {
      mobileDeviceId: mobileDevice.device.appMobileDeviceId ?? '',
      [switchType === APP_NAME.SUPER_CLIPBOARD ? 'clipboard' : 'keyMouseCooperation']: { action },
    })
    return relayMsgHandler.bizActionResult(mobileDevice, signal)
  },

  /** The device's next result. It has no time limit, but rejects when the device goes or the caller aborts. */
  async bizActionResult(mobileDevice: MobileDevice, signal?: AbortSignal): Promise<BizActionResult> {
    const end = AbortSignal.any([lifeOf(mobileDevice).signal, ...(signal ? [signal] : [])])
    end.throwIfAborted()
    const { promise, resolve, reject } = Promise.withResolvers<BizActionResult>()
    const giveUp = () => reject(end.reason)
    end.addEventListener('abort', giveUp)
    const stop = mobileDevice.keyboardMouseCoordinationServer?.on(MESSAGE.bIZ_ACTION_RESULT, (payload) => {
      const result = getJsonParse(payload) as BizActionResult
      // The one channel carries the results of all devices.
      if (result.mobileDeviceId !== mobileDevice.device.appMobileDeviceId) return
      bizActionResultHandlers.get(keyOf(mobileDevice))?.resolveCallback(result)
      bizActionResultHandlers.delete(keyOf(mobileDevice))
      resolve(result)
    })
    return promise.finally(() => {
      stop?.()
      end.removeEventListener('abort', giveUp)
    })
  },

  /** Null without a connected device. Rejects as `clickRelayStartBtn` does. */
  superClipboardSwitch(value: number): Promise<BizActionResult> | null {
    const mobileDevice = findNamedDevice(ConnectionStore.getCurrentDevice()?.mobileDeviceId)
    if (!mobileDevice) return null
    const action = value === 0 ? APP_ACTION_TYPE.CLOSE : APP_ACTION_TYPE.OPEN
    return relayMsgHandler.clickRelayStartBtn(mobileDevice, action, APP_NAME.SUPER_CLIPBOARD)
  },

  dailogShowSelect(mobileDevice: MobileDevice, answer: DialogAnswer) {
    mobileDevice.keyboardMouseCoordinationServer?.sendMsg(MESSAGE.ON_DAILOG_SHOW_AND_SELECT, answer)
  },

  mobileDeviceDisconnected(mobileDevice: MobileDevice, gone: { mobileDeviceId: string }) {
    mobileDevice.keyboardMouseCoordinationServer?.sendMsg(MESSAGE.ON_MOBILE_DEVICE_DISCONNECTED, gone)
    bizActionResultHandlers.delete(keyOf(mobileDevice))
    lifeOf(mobileDevice).abort(new Error(DEVICE_GONE))
  },

  /** Sends the layout to the relay; in place of an invalid one a fresh layout is stored and sent. */
  positionChange(layout: Layout) {
    const isValid = KMCS.kmcsIsValid(false, layout) === KMCSValidResCode.SUCC_CODE
    const sent = isValid ? layout : KMCS.resetData()
    if (isValid) KMCS.updateLocationSetTime(sent)
    else KMCS.setData(sent)
    keyboardMouseCoordinationServer.getInstance().sendMsg(MESSAGE.ON_POSITION_INFO_CHANGED, sent)
  },

  /** Makes the callback the only receiver of the relay's layout reports. */
  receivePosition({ keyboardMouseCoordinationServer: relay }: MobileDevice, callback: (report: Layout) => void) {
    relay?.removeAllListeners(MESSAGE.ON_POSITION_INFO_CHANGED)
    relay?.on(MESSAGE.ON_POSITION_INFO_CHANGED, (payload) => {
      const report = parseLayout(payload)
      if (report) callback(report)
      else log(`not a layout: ${payload}`)
    })
  },
}

const openCoordination = (mobileDevice: MobileDevice) =>
  relayMsgHandler.sendBizAction(mobileDevice, APP_ACTION_TYPE.OPEN, APP_NAME.ANYWHERE_CONTROL)

/** The device was connected as the third one of a coordination. */
function startByItself(mobileDevice: MobileDevice) {
  const timer = setTimeout(() => {
    if (!mobileDevice.isNeedAutoKMCS) return
    mobileDevice.isNeedAutoKMCS = false
    openCoordination(mobileDevice).then(
      (result) => eventBus.emit(EVENT_BUS_ENUM.KMCS_BIZ_ACTION_RES, result),
      logFailure,
    )
  }, AUTO_START_MS)
  lifeOf(mobileDevice).signal.addEventListener('abort', () => clearTimeout(timer))
}

function logFailure(error: unknown) {
  log(errorText(error))
}

declare module '@/base/event-bus' {
  interface BusEvents {
    /** The result of a coordination that was started without a click. */
    [EVENT_BUS_ENUM.KMCS_BIZ_ACTION_RES]: (result: BizActionResult) => void
  }
}
