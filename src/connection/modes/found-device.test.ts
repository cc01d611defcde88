// @vitest-environment node
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { CONNECT_MODE, CONNECT_STATE, DeviceType } from '@/protocol/common/vocabulary'
import { serviceAnswers, type ServiceAnswer } from '../../../stand-ins/connect-service/answers'
import { ConnectBuryingPoint } from '../attempt/attempt-record'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { connectSilently } from './auto-connect-manager'
import { BLEmode } from './ble-mode'
import { shownPage, startGround, type Ground } from '../testing/ground'
import { LocalNetWorkMode } from './wlan-mode'

const wlan = LocalNetWorkMode.getInstance()
const ble = BLEmode.getInstance()
const attempts = ConnectBuryingPoint.getInstance()

const PHONE = { id: '61314232', deviceId: '61314232', deviceName: 'Stand-in T1', account: 'ann', deviceType: 'phone' }

let ground: Ground
beforeEach(async () => {
  ground = await startGround()
})
afterEach(() => ground.close())

const asked = (event: string) => ground.service.requests.filter((request) => request.event === event)
const connected = () => MobileDeviceManager.getAllDevices().map(({ device }) => device)

test.each([
  ['WLAN', CONNECT_MODE.WLAN, 'connectSSDP', wlan.doWlanConnect.bind(wlan), 1],
  ['Bluetooth', CONNECT_MODE.BLE, 'connect', ble.doBleConnect.bind(ble), 2],
])('connects a phone that was found over %s', async (_, connectFlag, event, connect, argCount) => {
  ground.service.phones.asksUser = true
  const attempt = connect({ device: PHONE })
  await vi.waitFor(() => expect(shownPage()?.pageName).toBe('connecting'))
  expect(attempts.getConnectType()).toBe(connectFlag)
  expect(await connect({ device: PHONE }), 'a second attempt').toBe(false)

  await vi.waitFor(() => expect(ground.service.phones.answer({ error: 0 })).toBe(true))

  expect(await attempt).toBe(true)
  expect(shownPage()?.pageName).toBe('connectSuccess')
  expect(connected()).toMatchObject([{ connectFlag, ip: '127.0.0.1', bleId: PHONE.id, isOpenIdSame: undefined }])
  expect(asked(event)).toMatchObject([{ app: 'brolane', port: 1 }])
  expect(asked(event)[0]!.args).toHaveLength(argCount)
})

test('another device of the type takes the place of the connected one, but never by itself', async () => {
  const other = await ground.addPhone({ facts: { mobileDeviceId: 'stand-in-phone-2', mobileDeviceName: 'Other' } })
  Object.assign(other.facts.baseInfo, { phoneBleId: 'zzzz' })
  await wlan.doWlanConnect({ device: PHONE })

  const device = { deviceId: '7a7a7a7a', deviceName: 'Other' }
  expect(await wlan.doWlanConnect({ device, isSilenceConnect: true, autoConnect: true })).toBe(false)
  expect(connected()).toMatchObject([{ mobileDeviceId: 'stand-in-phone-1' }])

  const both = [wlan.doWlanConnect({ device }), wlan.doWlanConnect({ device })]
  expect(await Promise.all(both)).toEqual([true, false])
  await vi.waitFor(() => expect(connected()).toMatchObject([{ mobileDeviceId: 'stand-in-phone-2' }]))
})

test('the device that the user has named goes, also when it has lost its connection and come back since', async () => {
  const other = await ground.addPhone({ facts: { mobileDeviceId: 'stand-in-phone-2' } })
  Object.assign(other.facts.baseInfo, { phoneBleId: 'zzzz' })
  await wlan.doWlanConnect({ device: PHONE })
  const replaced = MobileDeviceManager.getConnectMobileDevice()!
  replaced.closeConnection()
  await wlan.doWlanConnect({ device: PHONE })

  await wlan.doWlanConnect({ device: { deviceId: '7a7a7a7a' }, replaced })
  expect(connected()).toMatchObject([{ mobileDeviceId: 'stand-in-phone-2' }])
})

test("a phone that the user connects doesn't wait for long when the service won't say that it let go of another", async () => {
  ground.service.tell('preconnect_connect', 'silence')
  ground.service.tell('preconnect_cancel', 'silence')
  void connectSilently({ id: 'other', deviceType: 'phone', isConnected: true })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const attempt = wlan.doWlanConnect({ device: PHONE })
  await vi.advanceTimersByTimeAsync(5000)
  vi.useRealTimers()
  expect(await attempt).toBe(true)
  expect(connected()).toHaveLength(1)
})

const FAILED = 'connectFailed'
const again = { pageName: FAILED, failedReason: 'Connect again', failedCode: '' }

test.each<[keyof typeof serviceAnswers, object | undefined, object | undefined]>([
  ['refused', { pageName: 'connectRefused' }, { pageName: 'connectRefused' }],
  ['failed', { pageName: 'connectRefused' }, again],
  ['no-address', { pageName: 'connectRefused' }, { pageName: FAILED, failedCode: 'RI' }],
  ['offline', { pageName: 'connectRefused' }, { pageName: FAILED }],
  ['cancelled', { pageName: FAILED }, { pageName: FAILED }],
  ['not-found', { pageName: FAILED, failedReason: '' }, { pageName: FAILED, failedCode: 'NF' }],
  ['no-hotspot', { pageName: FAILED, failedCode: '' }, { pageName: FAILED, failedCode: 'AP' }],
  ['no-data', { pageName: FAILED }, { pageName: FAILED }],
  ['rubbish', { pageName: FAILED }, { pageName: FAILED }],
  ['null', { pageName: FAILED }, { pageName: FAILED }],
  ['gone', { pageName: FAILED, failedReason: '', failedCode: '' }, { pageName: FAILED, failedCode: 'PC' }],
])('tells what the answer "%s" means, and lets the next attempt start', async (name, overWlan, overBle) => {
  const answer: ServiceAnswer = serviceAnswers[name]
  ground.service.tell('connectSSDP', answer)
  ground.service.tell('connect', answer)
  for (const [connect, page] of [
    [wlan.doWlanConnect, overWlan],
    [ble.doBleConnect, overBle],
  ] as const) {
    expect(await connect.call(wlan as never, { device: PHONE })).toBe(true)
    expect(shownPage()).toMatchObject(page!)
    expect(ConnectionStore.get_connect_state()).toBe(CONNECT_STATE.FAILED)
    expect(attempts.getConnectType()).toBe('')
  }
  expect(connected()).toEqual([])
})

test('a silent attempt fails without a page', async () => {
  ground.service.tell('connectSSDP', serviceAnswers.cancelled)
  await wlan.doWlanConnect({ device: PHONE, isSilenceConnect: true })
  expect([shownPage(), ConnectionStore.get_connect_state()]).toEqual([undefined, CONNECT_STATE.FAILED])
})

test.each<[string, () => ServiceAnswer]>([
  ['an address', () => ({ error: 0, data: '127.0.0.1' })],
  ['a refusal', () => serviceAnswers.refused],
  ['the end of the request', () => serviceAnswers.cancelled],
  ['a broken connection', () => 'gone'],
])('%s that comes after the attempt was overtaken changes nothing', async (_, answer) => {
  ground.service.tell('connectSSDP', answer())
  ground.service.delay = 150
  const overtaken = wlan.doWlanConnect({ device: PHONE })
  await vi.waitFor(() => expect(asked('connectSSDP')).toHaveLength(1))

  // The user cancels and begins anew, within the same millisecond.
  attempts.initData()
  attempts.setConnectType(CONNECT_MODE.BLE)
  ConnectionStore.connect_state(CONNECT_STATE.CONNECTING)
  const page = shownPage()

  expect(await overtaken).toBe(false)
  expect(attempts.getConnectType()).toBe(CONNECT_MODE.BLE)
  expect(ConnectionStore.get_connect_state()).toBe(CONNECT_STATE.CONNECTING)
  expect(shownPage()).toEqual(page)
  expect(connected()).toEqual([])
  expect(asked('cancelSSDPConnect')).toEqual([])
})

test('releases the shared network after a failure, unless the other device is in it', async () => {
  ground.service.tell('connect', serviceAnswers['no-link'])
  await ble.doBleConnect({ device: PHONE })
  await vi.waitFor(() => expect(asked('stopNetworkShare')).toMatchObject([{ args: [PHONE.id] }]))

  const pad = await ground.addPhone({ facts: { deviceType: 'pad' } })
  await ble.doBleConnect({ device: { id: '63334434', deviceName: 'Pad', deviceType: DeviceType.PAD } })
  expect(pad.sockets.size).toBe(1)
  ground.service.tell('connect', serviceAnswers['no-link'])
  await ble.doBleConnect({ device: PHONE })
  expect(asked('stopNetworkShare')).toHaveLength(1)
})
