// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $message } from '@/ui-kit/feedback/message'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { startPhone, type StandInPhone } from '../../../stand-ins/phone'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { DEVICE_TIMES, MobileDevice } from '../device/mobile-device'
import { provideTestChannels, TestChannel, type TestMirrorChannel } from '../testing/channels'

/**
 * The usual times of a device with two of them cut down, so that the tests needn't sit through
 * these waits.
 */
const times = { ...DEVICE_TIMES, firstFrames: 1, mirrorAuthority: 0 }

/**
 * These two mocks serve all the tests: one catches the texts of error toasts, the other the event
 * that the helper programs are ready for a device.
 */
const toast = vi.fn()
const KMCSReadied = vi.fn()
provideTestChannels({ deviceId: 'stand-in-phone-1' })
eventBus.on('helpers:device-ready', KMCSReadied)
vi.spyOn($message, 'error').mockImplementation(toast)

let phone: StandInPhone
// Clearing the mocks forgets their calls but keeps their implementations, so `$message.error`
// stays replaced from test to test.
beforeEach(async () => {
  phone = await startPhone()
  vi.clearAllMocks()
})
// The registry of devices outlives a test, so devices left in it would be found by the next one.
// They are closed before the phone is.
afterEach(() => {
  for (const device of MobileDeviceManager.getAllDevices()) device.closeConnection()
  void phone.close()
})

async function connect(connectFlag = CONNECT_MODE.WLAN, deviceType = DeviceType.PHONE) {
  const mobileDevice = new MobileDevice('abcd_1', times)
  mobileDevice.device = {
    deviceType,
    connectFlag,
    mobileDeviceId: 'stand-in-phone-1',
    ip: '127.0.0.1',
    pcIp: '10.0.0.2',
  }
  await mobileDevice.connectToWebSocketServer(phone.port)
  MobileDeviceManager.addMobileDevice(mobileDevice)
  return mobileDevice
}

/** The frames with this prefix that the phone got, without the prefix. */
const heard = (start: string) =>
  phone.frames.filter((frame) => frame.startsWith(start)).map((frame) => JSON.parse(frame.slice(start.length)))
/**
 * The "ready" frame marks the end of the start, so tests wait for it before they send frames of
 * their own.
 */
const ready = () => heard('SHADOW_LIKE:').filter(({ type }) => type === 'ready')

const COORDINATES = '当前手机与电脑已建立键鼠协同，需断开键鼠协同后才能开启手机投屏'
const DENIED = '投屏未授权,请在手机端完成授权'

// Each row holds the phone's answer, its type, whether coordination is on, the result sent back
// and the toast. A grant while coordination is on still ends in code 5, and a pad's denial brings
// no toast.
test.each([
  ['grants it', 1, DeviceType.PHONE, false, { code: 0, reason: '' }, ''],
  ['coordinates', 1, DeviceType.PHONE, true, { code: 5, reason: COORDINATES }, COORDINATES],
  ['denies it', 0, DeviceType.PHONE, false, { code: 2, reason: DENIED }, DENIED],
  ['is busy', 3, DeviceType.PHONE, false, { code: -1, reason: 'UNKNOWN' }, ''],
  ['is a pad that denies it', 0, DeviceType.PAD, false, { code: -1, reason: 'UNKNOWN' }, ''],
])('the connection centre hears about mirroring when the phone %s', async (_, auth, type, isOn, data, text) => {
  const busy = vi.fn()
  const stop = eventBus.on(EVENT_BUS_ENUM.QUOR_SCREEN_AUTH, busy)
  // The connection asks for permission by itself, before the request that is tested. Answer 3
  // neither opens mirroring nor raises a toast, so that first round leaves the later counts alone.
  phone.behaviour.mirrorAuthority = 3
  const mobileDevice = await connect(CONNECT_MODE.WLAN, type)
  const program = mobileDevice.quorScreenServer as TestMirrorChannel
  await vi.waitFor(() => expect(ready()).toHaveLength(1))
  // Drops the event that the first round caused.
  busy.mockClear()
  phone.behaviour.mirrorAuthority = auth
  mobileDevice.device.cooperationSwitchState = isOn

  phone.send('connectCenterMsg:{"name":"openQuorScreen","msgId":7}')

  // The name and msgId must come back unchanged beside the result.
  await vi.waitFor(() => expect(heard('connectCenterResult:')).toEqual([{ name: 'openQuorScreen', msgId: 7, data }]))
  expect(program.open).toHaveBeenCalledTimes(data.code === 0 ? 1 : 0)
  expect(toast.mock.calls).toEqual(text ? [[text]] : [])
  expect(busy.mock.calls).toEqual(auth === 3 ? [['stand-in-phone-1', 3]] : [])
  stop()
})

test('the connection centre closes only the mirroring of its own phone', async () => {
  const program = (await connect()).quorScreenServer as TestMirrorChannel
  await vi.waitFor(() => expect(ready()).toHaveLength(1))
  // The program is running, but for another phone. The request is answered as already closed and
  // that phone's mirroring goes on.
  Object.assign(program, { processAlive: true, deviceId: 'another' })
  phone.send('connectCenterMsg:{"name":"closeQuorScreen","msgId":1}')
  await vi.waitFor(() => expect(heard('connectCenterResult:')).toMatchObject([{ data: { reason: '投屏已关闭' } }]))
  expect(program.close).not.toHaveBeenCalled()

  program.deviceId = 'stand-in-phone-1'
  // Lets the close fail once, to show that the phone still gets an answer, with the error's text
  // as its reason.
  program.close.mockRejectedValueOnce(new Error('stuck'))
  phone.send('connectCenterMsg:{"name":"closeQuorScreen","msgId":2}')
  await vi.waitFor(() => expect(heard('connectCenterResult:')).toHaveLength(2))
  expect(heard('connectCenterResult:')[1]).toMatchObject({ msgId: 2, data: { code: -1, reason: 'stuck' } })
})

// Over WLAN the ports are fixed numbers; over USB they are offsets from the port of the
// connection. With phone.port 40000, the offsets 2, 3 and 3 give 40002, 40003 and 40003.
test.each([
  [CONNECT_MODE.WLAN, [5678, 8903, 8903]],
  [CONNECT_MODE.USB, [2, 3, 3]],
])('over %s the helper programs hear where the apps of the phone are', async (connectFlag, ports) => {
  const mobileDevice = new MobileDevice('abcd_1', times)
  const [relay, files] = [new TestChannel(), new TestChannel()]
  files.invoke.mockRejectedValue(new Error('timeout'))
  // Put in place before connecting, because the start already talks to these programs.
  Object.assign(mobileDevice, { keyboardMouseCoordinationServer: relay, xdfsApplicationServer: files })
  mobileDevice.device = { deviceType: DeviceType.PHONE, connectFlag, ip: '127.0.0.1' }
  await mobileDevice.connectToWebSocketServer(phone.port)
  MobileDeviceManager.addMobileDevice(mobileDevice)

  await vi.waitFor(() => expect(KMCSReadied).toHaveBeenCalledWith(mobileDevice))

  const expected = connectFlag === CONNECT_MODE.USB ? ports.map((offset) => phone.port + offset) : ports
  expect(relay.invoke).toHaveBeenCalledWith('on_mobile_device_connected', {
    mobileDeviceInfo: {
      mobileDeviceId: 'app-stand-in-phone-1',
      mobileDeviceName: 'Stand-in T1',
      ip: '127.0.0.1',
      mobileDeviceIp: '127.0.0.1',
    },
    pc_current_biz_info: { quorScreen: { isRunning: true } },
    connectedOtherMobileDevice: [],
    appInfo: expected.map((port) => expect.objectContaining({ port, isSupported: true })),
  })
  // The file program refused its call, so its part of the state is false; the start goes on and
  // reports the others all the same.
  const state = { relay: true, xdfsServer: false, xdfsClient: true }
  await vi.waitFor(() => expect(ready()).toEqual([{ type: 'ready', data: { state } }]))
  expect(ConnectionStore.getCurrentShowPhone()).toMatchObject({
    appMobileDeviceId: 'app-stand-in-phone-1',
    cooperationSwitchState: false,
  })
})

test('a phone that takes no part in coordination gets no further word, and its card shows none', async () => {
  phone.behaviour.coordination = false
  const mobileDevice = await connect()
  mobileDevice.device.cooperationSwitchState = false
  mobileDevice.isNeedAutoKMCS = true
  // No "ready" frame comes in this case, so the flag falling back to false is the sign that the
  // start is over.
  await vi.waitFor(() => expect(mobileDevice.isNeedAutoKMCS).toBe(false))
  expect(ConnectionStore.getCurrentShowPhone()?.cooperationSwitchState).toBeUndefined()
  expect(ready()).toEqual([])
})

test('takes the figures of the phone, and nothing from broken ones', async () => {
  const { device } = await connect()
  await vi.waitFor(() => expect(ready()).toHaveLength(1))
  phone.send('UPDATE_STORAGE:{"availableStorage":"9","totalStorage":"256","availableByte":5,"totalByte":8}')
  phone.send('UPDATE_STORAGE:{"availableStorage":"7"')
  // The id in the frame is a wrong one on purpose: the frequency must still be stored under the id
  // of the connected device.
  phone.send('wifi_quality:{"quality":"bad","frequency":5180,"id":"another"}')
  phone.send(`wifi_quality:${'x'.repeat(5_000_000)}`)
  for (const kind of ['SHADOW_LIKE:', 'res_authrity', 'connectCenterMsg:', 'FILE_MANAGER:']) phone.send(`${kind}null`)
  phone.send('{"cmd":"takePushDoc"}')
  // Zero doesn't replace the total of "256", and the missing totalByte keeps its 8, while the
  // missing availableByte becomes 0.
  phone.send('UPDATE_STORAGE:{"totalStorage":0,"availableStorage":"8"}')
  // Frames arrive in the order they were sent, so once this figure is seen the broken ones before
  // it have arrived too, and the connection has outlived them.
  await vi.waitFor(() => expect(device.availableStorage).toBe('8'))
  expect(ConnectionStore.getCurrentShowPhone()).toMatchObject({ totalStorage: '256', availableByte: 0, totalByte: 8 })
  expect(useCommonStore().wifi_quality).toBe('bad')
  expect(useCommonStore().wifi_frequency).toEqual({ 'stand-in-phone-1': 5180 })
})
