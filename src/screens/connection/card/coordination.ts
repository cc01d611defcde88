/**
 * The device card's dialogue with the relay program: it turns coordination on and off, and raises and answers the
 * prompts on the way. A device can't be mirrored while it coordinates, so the start of mirroring goes through here too.
 */
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { Storage } from '@/base/common/storage'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { t } from '@/base/texts'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import type { MobileDevice } from '@/connection/device/mobile-device'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { deviceWord } from '@/connection/dialog/failure-prompts'
import { deviceInPlace, findNamedDevice } from '@/mirror/coordination/cooperation-state'
import {
  relayMsgHandler,
  RESULT_TIMEOUT,
  RESULT_TIMEOUT_MS,
  type BizActionResult,
} from '@/mirror/coordination/relay-handler'
import { RemoteControlServer } from '@/mirror/remote-control-server'
import { tellFailure } from '@/mirror/tell-failure'
import { ACTION_RESULT_DAILOG_TYPE as KIND, APP_ACTION_TYPE, APP_NAME } from '@/protocol/common/helper-programs'
import { DeviceType } from '@/protocol/common/vocabulary'
import { closeMirror } from './mirroring'
import { createPrompt, isPromptKind, PromptAnswer, type Prompt, type PromptKind } from './prompts'
import { reportCardClick, reportCoordinationClick, reportPromptAnswer, reportPromptShown } from './reports'

export interface OpenPrompt extends Prompt {
  kind: PromptKind
  /** The device that it is about. */
  mobileDevice: MobileDevice
}

export function useCoordination() {
  /** A start is under way, also while one of its prompts is open. */
  const coordinationOpening = ref(false)
  /** Shows the notice that remote control blocks coordination. */
  const isRemoteControlConnected = ref(false)
  const prompt = shallowRef<OpenPrompt>()
  /** The wait for the result that follows a prompt's answer. */
  let answerWait: AbortController | undefined
  /** A start goes on only when a third device coordinates, too. */
  let isThirdAwaited = false

  async function clickStartRelay(mobileDevice: MobileDevice | undefined) {
    const state = mobileDevice?.device.cooperationSwitchState
    if (coordinationOpening.value || !mobileDevice || state === undefined) return
    await (state ? turnOff(mobileDevice) : turnOn(mobileDevice))
  }

  async function turnOn(mobileDevice: MobileDevice) {
    coordinationOpening.value = true
    isRemoteControlConnected.value = await RemoteControlServer.getInstance().isPhoneConnected()
    if (isRemoteControlConnected.value) return endStart()
    reportCoordinationClick('turnOn', mobileDevice.device.deviceType)
    try {
      startActionResultHandler(await relayMsgHandler.clickRelayStartBtn(mobileDevice))
    } catch (error) {
      tellNoAnswer(mobileDevice, error)
      endStart()
    }
  }

  function startActionResultHandler(result: BizActionResult) {
    const kind = result.showWindow
    const mobileDevice = findNamedDevice(result.mobileDeviceId)
    if (result.keyMouseCooperationInService !== false || !isPromptKind(kind) || !mobileDevice) return endStart()
    const isAnswered = kind === KIND.DAILOG_QUOR_SCREEN_BIZ_CONFLICT && Storage.getItem('quorScreenConflict')
    if (isAnswered) void confirm(promptFor(kind, mobileDevice))
    else open(kind, mobileDevice)
  }

  /** The start that the third device was connected for goes on: it ends with its own result, which may come later. */
  function takeResultOfThird(result: BizActionResult) {
    if (!isThirdAwaited || !result.keyMouseCooperationInService) startActionResultHandler(result)
  }

  async function launchMirrorProcess(mobileDevice: MobileDevice) {
    reportCardClick('openMirror', mobileDevice.device.deviceType)
    const isAsked = mobileDevice.device.cooperationSwitchState && !Storage.getItem('keyMouseCooperationConflict')
    if (isAsked) open(KIND.DIALOG_KEY_MOUSE_COOPERATION_CONFLICT, mobileDevice)
    else await mirrorInstead(mobileDevice)
  }

  function open(kind: PromptKind, mobileDevice: MobileDevice) {
    prompt.value = promptFor(kind, mobileDevice)
    reportPromptShown(kind, mobileDevice.device.deviceType)
  }

  function endStart() {
    answerWait?.abort()
    coordinationOpening.value = false
    prompt.value = undefined
  }

  async function confirm(asked: OpenPrompt) {
    const { kind, mobileDevice, confirmMsg } = asked
    if (!mobileDevice.ws) return endStart()
    if (kind === KIND.DIALOG_KEY_MOUSE_COOPERATION_CONFLICT) {
      await mirrorInstead(mobileDevice)
      return endStart()
    }
    if (confirmMsg === PromptAnswer.ACKNOWLEDGED) {
      sendAnswer(asked, confirmMsg)
      return endStart()
    }
    if (kind === KIND.DAILOG_QUOR_SCREEN_BIZ_CONFLICT) await closeMirror(mobileDevice)
    await answerAndGoOn(asked, confirmMsg, endStart)
  }

  /** The prompt goes with its answer: the dialog for a third device opens in its place. */
  async function answerAndGoOn(asked: OpenPrompt, answer: PromptAnswer | undefined, onFailure: () => void) {
    answerWait?.abort()
    const wait = (answerWait = new AbortController())
    const nextResult = (signal: AbortSignal) => relayMsgHandler.bizActionResult(asked.mobileDevice, signal)
    const nextInTime = () => inTime(nextResult, wait.signal)
    prompt.value = undefined
    sendAnswer(asked, answer)
    const { promise: thirdIsHere, resolve: onJoined } = Promise.withResolvers<void>()
    isThirdAwaited = answer === PromptAnswer.CONNECT_THIRD
    const stopOffering = isThirdAwaited && offerThirdDevice(asked.mobileDevice, onJoined, () => cancel(asked))
    try {
      // Connecting a third device takes as long as its user needs. Only then the time counts.
      const result = stopOffering ? Promise.race([nextResult(wait.signal), thirdIsHere.then(nextInTime)]) : nextInTime()
      startActionResultHandler(await result)
    } catch (error) {
      // Another answer or result has taken over.
      if (wait.signal.aborted) return
      tellNoAnswer(asked.mobileDevice, error)
      onFailure()
    } finally {
      if (stopOffering) stopOffering()
      if (answerWait === wait) isThirdAwaited = false
    }
  }

  function cancel(asked: OpenPrompt) {
    sendAnswer(asked, asked.cancelMsg)
    endStart()
  }

  /** Makes the handler of one of the prompt's buttons. */
  const onButton = (button: 'cancel' | 'confirm' | 'middle', act: (asked: OpenPrompt) => unknown) => () => {
    if (!prompt.value) return
    reportPromptAnswer(prompt.value, button, prompt.value.mobileDevice.device.deviceType)
    void act(prompt.value)
  }

  const subscriptions = [
    eventBus.on(EVENT_BUS_ENUM.KMCS_BIZ_ACTION_RES, takeResultOfThird),
    eventBus.on(EVENT_BUS_ENUM.COORDINATION_STATE_CHANGE_ACTION, (deviceType) =>
      clickStartRelay(deviceInPlace(deviceType)),
    ),
  ]
  onScopeDispose(() => {
    answerWait?.abort()
    subscriptions.forEach((stop) => stop())
  })

  return {
    coordinationOpening,
    isRemoteControlConnected,
    prompt,
    clickStartRelay,
    launchMirrorProcess,
    coordinationConfirm: onButton('confirm', confirm),
    coordinationSubBtn: onButton('middle', (asked) =>
      answerAndGoOn(asked, asked.subBtnMsg, () => (coordinationOpening.value = false)),
    ),
    coordinationCancelBtn: onButton('cancel', cancel),
    coordinationIsShowTips(isSilenced: boolean) {
      if (prompt.value?.switchKey) Storage.setItem(prompt.value.switchKey, isSilenced)
    },
  }
}

function promptFor(kind: PromptKind, mobileDevice: MobileDevice): OpenPrompt {
  return { ...createPrompt(kind, mobileDevice.device.deviceType), kind, mobileDevice }
}

function sendAnswer({ kind, mobileDevice }: OpenPrompt, userSelect: PromptAnswer | undefined) {
  if (!userSelect || !mobileDevice.ws) return
  const mobileDeviceId = mobileDevice.device.appMobileDeviceId ?? ''
  relayMsgHandler.dailogShowSelect(mobileDevice, { mobileDeviceId, dailogName: kind, userSelect })
}

async function turnOff(mobileDevice: MobileDevice) {
  reportCoordinationClick('turnOff', mobileDevice.device.deviceType)
  const close = (signal: AbortSignal) =>
    relayMsgHandler.sendBizAction(mobileDevice, APP_ACTION_TYPE.CLOSE, APP_NAME.ANYWHERE_CONTROL, signal)
  await inTime(close).catch((error) => tellNoAnswer(mobileDevice, error))
}

async function mirrorInstead(mobileDevice: MobileDevice) {
  if (mobileDevice.device.cooperationSwitchState) await turnOff(mobileDevice)
  mobileDevice.quorScreenCheckAuthority()
}

/** Shows the QR code for it. The dialog closes with a further device, or without one. */
function offerThirdDevice({ device }: MobileDevice, onJoined: () => void, onGivenUp: () => void): () => void {
  const deviceType = device.deviceType === DeviceType.PAD ? DeviceType.PHONE : DeviceType.PAD
  const title = t('home.please-use-device-qrcode', deviceWord(deviceType))
  const before = MobileDeviceManager.getConnectDeviceList()
  void ConnectionModal.showQRcodeScanModal({ deviceType, isNeedAutoKMCS: true }, title)
  return watch(ConnectionModal.isOpened, (isOpen) => {
    if (isOpen) return
    const hasCome = MobileDeviceManager.getConnectDeviceList().some((each) => !before.includes(each))
    if (hasCome) onJoined()
    else onGivenUp()
  })
}

/** Aborts the wait when the relay stays silent for as long as a start may take. */
async function inTime<T>(wait: (signal: AbortSignal) => Promise<T>, ...others: AbortSignal[]): Promise<T> {
  const limit = new AbortController()
  const timer = setTimeout(() => limit.abort(new Error(RESULT_TIMEOUT)), RESULT_TIMEOUT_MS)
  return wait(AbortSignal.any([limit.signal, ...others])).finally(() => clearTimeout(timer))
}

/** A device that has gone has a notice of its own. */
function tellNoAnswer(mobileDevice: MobileDevice, error: unknown) {
  if (mobileDevice.ws) tellFailure('home.coordination-no-answer', error)
}
