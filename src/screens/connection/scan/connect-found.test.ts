// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ConnectionStore } from '@/connection/connection-store'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { mainProcess, shownPage, startGround, tellPage, type Ground } from '@/connection/testing/ground'
import { LocalNetWorkMode } from '@/connection/modes/wlan-mode'
import { CONNECT_MODE, CONNECT_STATE } from '@/protocol/common/vocabulary'
import { $confirm, type ConfirmRequest } from '@/ui-kit/dialogs/confirm'
import type { StandInPhone } from '../../../../stand-ins/phone'
import { connectAttached, connectFound } from './connect-found'

let ground: Ground
/** What the user is asked, and answers. */
let question: ConfirmRequest | undefined
/**
 * The replaced $confirm.open calls back at once with this, so a test sets it before it connects.
 * Whatever isn't 'connect' counts as a refusal.
 */
let answer = ''

// Leaves two phones to be found, with T1 already connected over WLAN. Nothing was connected before
// it, so that first connectFound asks nothing and question stays undefined.
beforeEach(async () => {
  ground = await startGround()
  await ground.addPhone({ facts: { mobileDeviceId: 'T2', mobileDeviceName: 'Stand-in T2' } })
  Object.assign(ground.phones[1]!.facts.baseInfo, { phoneBleId: 'second' })
  await ground.service.phones.look()
  question = undefined
  vi.spyOn($confirm, 'open').mockImplementation((asked, callback) => {
    question = asked
    callback(answer)
  })
  await connectFound(found(0))
})
afterEach(() => ground.close())

/**
 * Builds the entry with wlan alone, so connectFound takes the WLAN way. The index is the phone's
 * place in the service's list: 0 is T1, 1 is T2.
 */
const found = (index: number) => {
  const device = ground.service.phones.foundDevices()[index]!
  return { id: device.id, wlan: device }
}
const connected = () =>
  MobileDeviceManager.getAllDevices().map(({ device }) => [device.mobileDeviceName, device.connectFlag])

test('another phone is connected only when the user lets the connected one go', async () => {
  answer = 'cancel'
  await connectFound(found(1))
  expect(question).toMatchObject({ title: 'Connect to "Stand-in T2"?', btnList: [{ text: 'Connect' }] })
  expect(connected()).toEqual([['Stand-in T1', CONNECT_MODE.WLAN]])
  answer = 'connect'
  await connectFound(found(1))
  // connectFound doesn't wait for the connection that follows the answer, so the result has to be
  // waited for here.
  await vi.waitFor(() => expect(connected()).toEqual([['Stand-in T2', CONNECT_MODE.WLAN]]))
})

test('a third phone takes the place of the one that the question names, and of no other', async () => {
  // Connecting directly passes by the question and replaces nobody, so T1 and T2 are connected
  // side by side, T1 first.
  await LocalNetWorkMode.getInstance().doWlanConnect({ device: found(1).wlan, replaced: null })
  const third = await ground.addPhone({ facts: { mobileDeviceId: 'T3', mobileDeviceName: 'Stand-in T3' } })
  third.facts.baseInfo.phoneBleId = 'third'
  await ground.service.phones.look()
  answer = 'connect'
  await connectFound(found(2))
  expect(question?.content).toContain('Stand-in T1')
  await vi.waitFor(() => expect(connected().map(([name]) => name)).toEqual(['Stand-in T2', 'Stand-in T3']))
})

/**
 * Answers for the main process as if this phone were at a cable. A reply's channel ends in the
 * params of its request, so they have to be repeated exactly.
 */
function plugIn({ port, host }: StandInPhone) {
  mainProcess.answers['deviceManager/port'] = () => port
  mainProcess.answers['deviceManager/attachedSince'] = () => 1
  mainProcess.handlers.CONNECT_USB_CALLBACK = ({ params }) => tellPage(`HAS_SCREEN_LOCKED-REPLY--${params}`, false)
  mainProcess.handlers.CONNECT_USB_CALLBACK_GET_IP_ADDRESS = ({ params }) =>
    tellPage(`GET_IP_ADDRESS-REPLY--${params}`, new TextEncoder().encode(`inet ${host}/24`))
}

test('a connected phone moves to its cable, and nobody is asked who has to go for it', async () => {
  await LocalNetWorkMode.getInstance().doWlanConnect({ device: found(1).wlan, replaced: null })
  plugIn(ground.phones[0]!)
  await connectAttached({ id: 'SERIAL', type: 'phone', model: 'Stand-in T1' })
  // moveToCable has dealt with the phone, so connectAttached returns before it looks for one to
  // replace.
  expect(question).toBeUndefined()
  expect(connected()).toEqual([
    ['Stand-in T2', CONNECT_MODE.WLAN],
    ['Stand-in T1', CONNECT_MODE.USB],
  ])
})

test("a phone at a cable takes the connected one's place, which leaves first", async () => {
  const [first, second] = ground.phones
  plugIn(second!)
  let besideIt: unknown
  // Notes who is connected at the moment the cable connection is begun. An empty list shows that
  // T1 had gone by then; had the handler not run, besideIt would still be undefined and the check
  // would fail.
  mainProcess.handlers['deviceManager/startConnect'] = () => void (besideIt = connected())
  answer = 'connect'
  await connectAttached({ id: 'SERIAL', type: 'phone', model: 'Stand-in T2' })
  await vi.waitFor(() => expect(connected()).toEqual([[expect.any(String), CONNECT_MODE.USB]]))
  expect(besideIt).toEqual([])
  expect(first!.frames).toContain('close')
})

test('the connected phone itself is only shown again, and nothing is begun while another one is on its way', async () => {
  await connectFound(found(0))
  expect(question).toBeUndefined()
  expect(shownPage()?.pageName).toBe('connectSuccess')

  // The device on its way is a pad and the chosen one a phone, so the notice uses the text for
  // different types.
  ConnectionStore.phoneReadytoConnect({ deviceType: 'pad' as never, mobileDeviceName: 'Pad' })
  ConnectionStore.connect_state(CONNECT_STATE.CONNECTING)
  await connectFound(found(1))
  expect(question).toMatchObject({ content: 'Connect this device after Pad is connected.', showCancel: false })
})
