/**
 * `requestPhone`: asks a connected phone or tablet to make something for a note (a photo, a text, a doodle), and takes
 * the documents that it sends of its own accord.
 */
import { errorText } from '@/base/common/error-text'
import { MobileDeviceManager } from '../device/device-registry'
import { logFrom } from '../log'
import type { MobileDevice } from '../device/mobile-device'
import { operations } from './results'
import { TRACE_REASON, WS_ACTION, WS_CODE, type ACTION_CODE, type ActionResult } from './vocabulary'

export interface ActionRequest {
  action: WS_ACTION
  requestCode: ACTION_CODE
  deviceType: string
  isSave?: boolean
  isContinue?: boolean
}

export interface ActionOptions {
  /** In ms. Without it there is no time limit. */
  timeout?: number
  /** False when only an answer is awaited. */
  isNeedSend?: boolean
  isWaitRes?: boolean
}

/** The phone's answer to an action, or an action that it starts itself. */
export interface PhoneAction {
  cmd: string
  resultCode?: number | string
  data?: unknown
}

interface Pending {
  context: { requestCode: ACTION_CODE }
  actionHandler(outcome: Promise<ActionResult>): void
}

interface DeviceQueue {
  mobileDeviceId: string | undefined
  actionQueue: Map<string, Pending>
}

/** A queue outlives its connection a little, for answers that are on their way. */
const QUEUE_LEFT_MS = 50

/** By device type. */
const actionQueueManager = new Map<string | undefined, DeviceQueue>()

export const requestPhone = {
  /** Resolves with what the phone made, or with its user's cancel. Rejects with an `ActionResult` too. */
  triggerAction(request: ActionRequest, options: ActionOptions = {}): Promise<ActionResult> {
    const { action, requestCode, deviceType } = request
    const { timeout, isNeedSend = true, isWaitRes = true } = options
    log('triggerAction', `${action} ${requestCode} ${deviceType}`)
    const mobileDevice = MobileDeviceManager.getMobileDevice({ deviceType })
    if (!mobileDevice) {
      log('triggerAction', 'no device')
      const reason = TRACE_REASON.CONNECTION_LOST
      return Promise.reject({ action, code: WS_CODE.NO_CONNECT, msg: '该设备未连接', data: null, reason })
    }
    const answer = isWaitRes
      ? expectAnswer(mobileDevice, request, timeout)
      : Promise.resolve({ action, code: WS_CODE.SUCCESS, msg: '', data: null })
    if (isNeedSend) mobileDevice.sendMessage(requestFrame(request))
    return answer
  },

  messageHandler(mobileDevice: MobileDevice, answer: PhoneAction) {
    log('messageHandler', JSON.stringify(answer))
    const { cmd, resultCode, data } = answer
    if (cmd === WS_ACTION.TAKE_PUSH_DOC) return passiveActionHandler(mobileDevice, answer)
    const { deviceType, mobileDeviceId } = mobileDevice.device
    const queue = actionQueueManager.get(deviceType)
    if (!queue || queue.mobileDeviceId !== mobileDeviceId) {
      return log('messageHandler', 'cannot find mobile device action queue')
    }
    const pending = queue.actionQueue.get(cmd)
    if (!pending) return log('messageHandler', 'cannot find action config')

    const result = { action: cmd, msg: '', data: null }
    if (Number(resultCode) === WS_CODE.CANCEL_SUCC) {
      const reason = TRACE_REASON.VOL_CANCELLATION
      return pending.actionHandler(Promise.resolve({ ...result, code: WS_CODE.CANCEL_SUCC, reason }))
    }
    if (Number(resultCode) !== WS_CODE.SUCCESS) {
      const code = typeof resultCode === 'number' ? resultCode : WS_CODE.ERROR
      return pending.actionHandler(Promise.reject({ ...result, code }))
    }
    const operation = operations[cmd]
    if (!operation) return log('messageHandler', 'cannot find action handler')
    pending.actionHandler(operation(data as never, mobileDevice.device))
  },

  /** Forgets the pending requests of a device that has gone. Only their own time-outs can still settle them. */
  clearDeviceActionQueue(deviceType: string, mobileDeviceId: string | undefined) {
    setTimeout(() => {
      if (actionQueueManager.get(deviceType)?.mobileDeviceId === mobileDeviceId) actionQueueManager.delete(deviceType)
    }, QUEUE_LEFT_MS)
  },
}

function requestFrame({ action, requestCode, isSave, isContinue }: ActionRequest): string {
  if (action === WS_ACTION.IS_SUPPORT) return action
  return action + JSON.stringify({ type: action, requestCode, isSave, isContinue })
}

/** A request replaces an earlier one for the same action. A request to another device replaces all earlier ones. */
function expectAnswer(
  { device }: MobileDevice,
  { action, requestCode, deviceType }: ActionRequest,
  timeout?: number,
): Promise<ActionResult> {
  const { mobileDeviceId } = device
  let queue = actionQueueManager.get(deviceType)
  if (!queue || queue.mobileDeviceId !== mobileDeviceId) {
    queue = { mobileDeviceId, actionQueue: new Map() }
    actionQueueManager.set(deviceType, queue)
  }
  const { actionQueue } = queue
  return new Promise((resolve, reject) => {
    const late = { action, code: WS_CODE.TIME_OUT, msg: '响应超时', data: null }
    const timer = timeout === undefined || Number.isNaN(timeout) ? undefined : setTimeout(reject, timeout, late)
    const pending: Pending = {
      context: { requestCode },
      actionHandler(outcome) {
        clearTimeout(timer)
        if (actionQueue.get(action) === pending) actionQueue.delete(action)
        outcome.then(resolve, reject)
      },
    }
    actionQueue.set(action, pending)
  })
}

/** The fields that the reply to a pushed document repeats. The document itself is neither stored nor opened. */
const testOpenDoc = ({ postBackData }: ActionResult) => ({ ...postBackData })

/** Receives a document that the phone pushes, and acknowledges it. */
async function passiveActionHandler(mobileDevice: MobileDevice, { cmd, data }: PhoneAction) {
  const reply = (result: ActionResult, requestMsg: string) => {
    const body = { type: cmd, ...testOpenDoc(result), requestCode: result.code, requestMsg }
    mobileDevice.sendMessage(cmd + JSON.stringify(body))
  }
  try {
    reply(await operations[cmd]!(data as never, mobileDevice.device), '')
  } catch (error) {
    const failure = error as ActionResult
    log('passiveActionHandler', `${failure.msg} ${errorText(failure.data)}`)
    reply(failure, failure.msg)
  }
}

function log(operation: string, message: string) {
  logFrom('websocket-to-phone', operation)(message)
}
