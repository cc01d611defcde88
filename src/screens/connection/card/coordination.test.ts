/*
 * Drives `useCoordination` against a fake hub: `connectDevice` supplies the devices, `hub.say`
 * plays the relay's messages, and `hub.told` lists what was sent under a name. Before each test a
 * phone and a pad are connected to a new card. The tests then press the card's handlers and
 * compare its state with the answers sent. Time is faked, so nothing that waits moves on until
 * `pass` runs.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { connectDevice, hub, RELAY } from '@/mirror/testing/hub'
import { Storage } from '@/base/common/storage'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { t } from '@/base/texts'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import type { MobileDevice } from '@/connection/device/mobile-device'
import { RemoteControlServer } from '@/mirror/remote-control-server'
import { ACTION_RESULT_DAILOG_TYPE as KIND } from '@/protocol/common/helper-programs'
import { DeviceType } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { useCoordination } from './coordination'

let scope: EffectScope
let card: ReturnType<typeof useCoordination>
/** Connected after the phone, so that it is never "the first device". */
let pad: MobileDevice
let phone: MobileDevice

vi.useFakeTimers()
beforeEach(() => {
  Storage.clear()
  scope = effectScope()
  // The composable registers its cleanup with `onScopeDispose`, which needs an active scope.
  // Outside a component, this scope takes that part.
  card = scope.run(useCoordination)!
  phone = connectDevice()
  pad = connectDevice(DeviceType.PAD)
})
afterEach(async () => {
  // Stopping the scope aborts a pending wait and drops the bus subscriptions. Otherwise this card
  // would still react to events of the next test.
  scope.stop()
  await hub.reset()
})

/**
 * Even with 0 ms this lets pending promise steps run, which is why it follows nearly every action.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const answers = () => hub.told('on_dailog_show_and_select')
/**
 * The pair is whether a start is under way and which prompt is open; `[true, undefined]` means
 * waiting without a prompt.
 */
const state = () => [card.coordinationOpening.value, card.prompt.value?.kind]

async function relayAnswers(result: object, mobileDeviceId = 'app-pad') {
  hub.say(RELAY, 'bizActionResult', { mobileDeviceId, mobileDeviceInfo: { mobileDeviceId }, ...result })
  await pass()
}

async function start(result?: object) {
  // Not awaited, because the promise settles only with the relay's result or at the time limit,
  // and both come later in the test.
  void card.clickStartRelay(pad)
  await pass()
  eventBus.emit('helpers:device-ready', pad)
  if (result) await relayAnswers(result)
}

/**
 * The state must be exactly `false`: the card opens a prompt for no other value.
 */
const startInto = (showWindow: string) => start({ keyMouseCooperationInService: false, showWindow })

// "constructor" is a name that every plain object inherits, so it checks that prompt kinds are
// looked up among own keys only. The last case names a real prompt but leaves the state undefined,
// which isn't `false`, so no prompt opens.
test.each([
  ['in service', { keyMouseCooperationInService: true }, true],
  ['refused', { keyMouseCooperationInService: false }, false],
  ['an unknown prompt', { keyMouseCooperationInService: false, showWindow: 'constructor' }, false],
  ['without its state', { showWindow: KIND.DIALOG_FIREWALL_GUIDE }, false],
])('a result that is %s ends the start without a prompt', async (_case, result, isOn) => {
  await start(result)
  expect([...state(), useCommonStore().currentShowPad?.cooperationSwitchState]).toEqual([false, undefined, isOn])
})

// The last column tells whether the button leaves the card waiting for a further result. "iknow"
// and "cancel" end the start at once, so no failure is shown after ten seconds; the other two run
// into the time limit and show one.
test.each([
  [KIND.DIALOG_FIREWALL_GUIDE, 'coordinationConfirm', 'iknow', false],
  [KIND.DAILOG_QUOR_SCREEN_BIZ_CONFLICT, 'coordinationCancelBtn', 'cancel', false],
  [KIND.DAILOG_QUOR_SCREEN_BIZ_CONFLICT, 'coordinationConfirm', 'startupKeymouseCooperation', true],
  [KIND.DAILOG_PHONE_PAD_PC_SYNC_KEYMOUSECOOPERATION, 'coordinationSubBtn', 'only_current_device', true],
] as const)('%s: %s answers "%s", and no wait outlasts ten seconds', async (dailogName, button, userSelect, waits) => {
  await startInto(dailogName)
  expect(state()).toEqual([true, dailogName])
  card[button]()
  await pass()
  expect([answers(), card.coordinationOpening.value]).toEqual([
    [{ mobileDeviceId: 'app-pad', dailogName, userSelect }],
    waits,
  ])
  await pass(10_000)
  expect([card.coordinationOpening.value, hub.toasts]).toEqual([false, waits ? [t('home.coordination-no-answer')] : []])
})

test('the wait for a third device ends only with the device, or with the dialog that was to bring it', async () => {
  await startInto(KIND.DAILOG_PHONE_PAD_PC_SYNC_KEYMOUSECOOPERATION)
  // The pad asked, so the other type is the phone: the main button offers to connect a phone, the
  // second one to go on with the pad alone.
  expect(card.prompt.value).toMatchObject({ confirmtext: '连接手机', subBtntext: '仅与平板协同' })
  card.coordinationConfirm()
  await pass()
  expect([...state(), ConnectionModal.isOpened()]).toEqual([true, undefined, true])
  // No device has joined since the dialog opened, so closing it counts as giving up and sends the
  // prompt's cancel answer.
  ConnectionModal.close()
  await pass()
  expect([...state(), answers().at(-1)]).toMatchObject([false, undefined, { userSelect: 'cancel' }])

  await startInto(KIND.DAILOG_PHONE_PAD_PC_SYNC_KEYMOUSECOOPERATION)
  card.coordinationConfirm()
  // Six times the usual limit passes and the start is still open, because the clock starts only
  // once the third device has joined.
  await pass(60_000)
  expect(useCommonStore().connectionModal.data.commonInfo).toEqual({ deviceType: 'phone', isNeedAutoKMCS: true })
  expect(card.coordinationOpening.value).toBe(true)
  pad.closeConnection()
  await pass()
  expect(state()).toEqual([false, undefined])
})

// While a third device is awaited, its success alone must not end the start; the start ends with
// the result of the device that asked. Both orders must therefore leave both switches on.
test.each([
  ['the device that asked', ['app-pad', 'app-phone']],
  ['the third device', ['app-phone', 'app-pad']],
])('with three devices both coordinate, though the relay reports %s first', async (_, order) => {
  await startInto(KIND.DAILOG_PHONE_PAD_PC_SYNC_KEYMOUSECOOPERATION)
  card.coordinationConfirm()
  await pass()
  phone.isNeedAutoKMCS = true
  eventBus.emit('helpers:device-ready', phone)
  await pass(1000)
  for (const id of order) await relayAnswers({ keyMouseCooperationInService: true }, id)
  const { currentShowPhone, currentShowPad } = useCommonStore()
  expect([currentShowPhone?.cooperationSwitchState, currentShowPad?.cooperationSwitchState]).toEqual([true, true])
  expect(state()).toEqual([false, undefined])
})

test('the settings page turns off the phone that coordinates, not the first one', async () => {
  // The phone from `beforeEach` was connected first but doesn't coordinate. Taking the first phone
  // would therefore send no "close" for "app-second", the id that the relay is addressed with.
  const ids = { device_id: 'second', mobileDeviceId: 'second', appMobileDeviceId: 'app-second' }
  connectDevice(DeviceType.PHONE, { ...ids, cooperationSwitchState: true })
  eventBus.emit(EVENT_BUS_ENUM.COORDINATION_STATE_CHANGE_ACTION, DeviceType.PHONE)
  await pass()
  expect(hub.told('bizAction')).toEqual([{ mobileDeviceId: 'app-second', keyMouseCooperation: { action: 'close' } }])
})

test('a prompt that was ticked and cancelled is answered by itself next time, for its own device', async () => {
  await startInto(KIND.DAILOG_QUOR_SCREEN_BIZ_CONFLICT)
  // The tick is stored at once, so it counts although the prompt is then cancelled. The next start
  // finds it and sends the confirming answer without opening the prompt.
  card.coordinationIsShowTips(true)
  card.coordinationCancelBtn()
  await startInto(KIND.DAILOG_QUOR_SCREEN_BIZ_CONFLICT)
  expect(state()).toEqual([true, undefined])
  expect(answers().at(-1)).toMatchObject({ mobileDeviceId: 'app-pad', userSelect: 'startupKeymouseCooperation' })
})

test('a silent relay and remote control each leave the button usable, and say why', async () => {
  await start()
  await pass(10_000)
  expect([...state(), hub.toasts]).toEqual([false, undefined, [t('home.coordination-no-answer')]])

  // Holds for one check only. The start ends before it asks the relay anything, so the click can
  // be awaited here.
  vi.spyOn(RemoteControlServer.getInstance(), 'isPhoneConnected').mockResolvedValueOnce(true)
  await card.clickStartRelay(phone)
  expect([card.coordinationOpening.value, card.isRemoteControlConnected.value]).toEqual([false, true])
})

test('mirroring asks first, and asks the phone only when the coordination has ended', async () => {
  phone.device.cooperationSwitchState = true
  await card.launchMirrorProcess(phone)
  // This prompt is raised by the card itself and has no cancel answer, so the relay is told
  // nothing and coordination stays on.
  card.coordinationCancelBtn()
  await card.launchMirrorProcess(phone)
  card.coordinationConfirm()
  await pass()
  expect([answers(), hub.told('bizAction')]).toMatchObject([[], [{ keyMouseCooperation: { action: 'close' } }]])
  // The "close" is sent but not yet confirmed. Asking the phone now would start mirroring while it
  // still coordinates.
  expect(phone.ws!.send).not.toHaveBeenCalled()
  await relayAnswers({ keyMouseCooperationInService: false }, 'app-phone')
  expect(phone.ws!.send).toHaveBeenCalledWith('req_authrity')
  expect(state()).toEqual([false, undefined])
})
