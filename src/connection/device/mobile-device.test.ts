// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $message } from '@/ui-kit/feedback/message'
import { NOTIFICATION_MESSAGE_ENUM } from '@/base/common/app-channels'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { connectShell } from '@/platform/channels'
import { decode, encode } from '@/platform/common/wire'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { startPhone, type StandInPhone } from '../../../stand-ins/phone'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from './device-registry'
import { DEVICE_TIMES, MobileDevice } from './mobile-device'
import { provideTestChannels } from '../testing/channels'

// Has to run before the first `new MobileDevice`, whose constructor needs the channels.
provideTestChannels()

/**
 * In ms, and short so that the tests are quick. Several heartbeats fit into one `silence`, and
 * `closing` is over within the 100 ms that a test below waits. `connect` copies the values, so a
 * change affects only devices made afterwards.
 */
const times = { ...DEVICE_TIMES, heartbeat: 20, silence: 80, firstFrames: 10, closing: 60, answer: 50 }

/** The messages that the page sent to the main process. */
let sent: { channel: string; args: unknown[] }[] = []
// Records what is posted to the main process instead of sending it, and answers each question with
// an empty object.
connectShell({
  post: (text) => sent.push(decode(text) as (typeof sent)[number]),
  receive: () => {},
  ask: () => encode({}),
})
const toast = vi.fn()
vi.spyOn($message, 'error').mockImplementation(toast)

let phone: StandInPhone
// A new phone for each test keeps changes to `behaviour` and `facts` from reaching the next one.
beforeEach(async () => {
  phone = await startPhone()
  sent = []
  toast.mockClear()
})
// Closing a device also takes it out of the registry, so the next test starts with an empty one.
afterEach(() => {
  for (const device of MobileDeviceManager.getAllDevices()) device.closeConnection()
  phone.close()
})

/**
 * The address must be in the record before the socket is opened, because the URL is built from it.
 * The device is registered only once the socket is open, so a refused connection never enters the
 * registry.
 */
async function connect(answer = times.answer) {
  const device = new MobileDevice('abcd_1', { ...times, answer })
  const { mobileDeviceId, mobileDeviceName } = phone.facts
  device.device = { deviceType: DeviceType.PHONE, connectFlag: CONNECT_MODE.WLAN, mobileDeviceId, mobileDeviceName }
  device.device.ip = '127.0.0.1'
  await device.connectToWebSocketServer(phone.port)
  MobileDeviceManager.addMobileDevice(device)
  return device
}

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
const isConnected = () => MobileDeviceManager.getAllDevices().length === 1
const isPrompted = () => sent.some(({ args }) => args[0] === 'disconnectprompt')

test('tells the phone of a new language', async () => {
  await connect()
  eventBus.emit('language-settled', { lang: 'ar_EG', isRtl: true })
  await expect.poll(() => phone.frames).toContain('SEND_LANG_CHANGE:{"lang":"ar_EG","isRtl":true}')
})

// More than five beats at 20 ms outlast the 80 ms of `silence`, after which the phone is asked at
// `/test`. Each success restarts the timer, so a second request shows that the check goes on.
test('beats, and keeps a phone that has gone quiet only while it can be reached', async () => {
  await connect()
  phone.behaviour.heartbeats = false
  const beats = () => phone.frames.filter((frame) => frame === '{"state":"normal"}').length
  await vi.waitFor(() => {
    expect(beats()).toBeGreaterThan(5)
    expect(phone.requests.filter(({ path }) => path === '/test').length).toBeGreaterThan(1)
  })
  expect(isConnected()).toBe(true)

  // Now the check fails, and the device closes the connection itself. Nobody asked for this end,
  // so the user is prompted.
  phone.behaviour.status['/test'] = 404
  await vi.waitFor(() => expect(isConnected()).toBe(false))
  await vi.waitFor(() => expect(phone.sockets.size).toBe(0))
  expect(isPrompted()).toBe(true)
})

// In the first case the phone's own close triggers the clean-up; in the second the `closing` timer
// does, after 60 ms.
test.each([
  ['the phone closes when it is told to', true],
  ['the phone takes no notice', false],
])('ends by request: %s', async (_, obeysClose) => {
  phone.behaviour.obeysClose = obeysClose
  const device = await connect()
  device.disconnect()
  // `disconnect` only sends the `close` frame, so the socket is still open right after it.
  expect(phone.sockets.size).toBe(1)
  await vi.waitFor(() => expect(phone.sockets.size).toBe(0))
  expect(phone.frames).toContain('close')
  expect(isConnected()).toBe(false)
  expect(toast).toHaveBeenCalledOnce()
  expect(isPrompted()).toBe(false)
})

test('tells of a broken connection in the notification window, and of a logged-out one not at all', async () => {
  await connect()
  phone.drop()
  await vi.waitFor(() => expect(isPrompted()).toBe(true))
  expect(sent.map(({ channel }) => channel)).toContain(NOTIFICATION_MESSAGE_ENUM.HIDE_NOTE_SYNC_NOTIFICATION)

  // Emptied so that the prompt of the broken connection isn't counted for the logout.
  sent = []
  const device = await connect()
  device.closeConnection(true)
  expect(isConnected()).toBe(false)
  expect(isPrompted()).toBe(false)
})

// The refused handshake ends in `onerror` before `wasConnected` is set, and without that flag
// `disconnectPrompt` stays silent.
test('says nothing of the end of a phone that never was connected', async () => {
  phone.behaviour.status['/ws/heart-beat'] = 403
  await expect(connect()).rejects.toBe('ws error')
  expect(isPrompted()).toBe(false)
})

// The old connection ends during the wait, through the `DEVICE_CONNECT` of the new one or its own
// `closing` timer. Removal compares the object and not the id, so the new entry stays. Its name
// gets no `(1)`, which is added only when the first listed device has another id.
test('the end of an old connection leaves the new one of the same phone alone', async () => {
  phone.behaviour.obeysClose = false
  const old = await connect()
  old.disconnect()
  const next = await connect()
  await wait(100)
  expect(MobileDeviceManager.getAllDevices()).toEqual([next])
  expect(ConnectionStore.getCurrentShowPhone()?.mobileDeviceName).toBe('Stand-in T1')
})

test('a phone that connects once more keeps only its new connection, without a word to the user', async () => {
  await connect()
  // Lets the first connection raise its own `DEVICE_CONNECT`. When the second raises its event,
  // the registry closes the entries with the same id that stand before it, with the flag that
  // suppresses the prompt.
  await wait(2 * times.firstFrames)
  const next = await connect()
  await vi.waitFor(() => expect(phone.sockets.size).toBe(1))
  expect(MobileDeviceManager.getAllDevices()).toEqual([next])
  expect([toast.mock.calls, isPrompted()]).toEqual([[], false])
})

test.each([
  ['the computer', (device: MobileDevice) => device.closeConnection()],
  ['the phone', () => phone.send('close')],
])('a connection that %s ends before its first frames raises no late event', async (_, end) => {
  // Long enough for the end to come before `greet`. The wait of 150 ms outlasts it, so a timer
  // that was not cleared would show up as a `DEVICE_CONNECT`.
  times.firstFrames = 100
  const events: string[] = []
  const stops = [EVENT_BUS_ENUM.DEVICE_CONNECT, EVENT_BUS_ENUM.DEVICE_DISCONNECT].map((name) =>
    eventBus.on(name as EVENT_BUS_ENUM.DEVICE_CONNECT, () => events.push(name)),
  )
  end(await connect())
  await wait(150)
  expect(isConnected()).toBe(false)
  expect(events).toEqual([EVENT_BUS_ENUM.DEVICE_DISCONNECT])
  for (const stop of stops) stop()
  // The object is shared by the tests, so later ones need the short delay back.
  times.firstFrames = 10
})

// `dropSocket` clears the `onclose` handler before it closes the socket. The listener is kept in
// the socket's own list instead, and so still hears of the end.
test('a close listener hears the end that the computer makes, too', async () => {
  const device = await connect()
  const heard = vi.fn()
  device.setConnectionOncloseCB(heard)
  device.closeConnection()
  await expect.poll(() => heard).toHaveBeenCalledOnce()
})

test('reads the storage figures anew, and keeps the old ones when the phone refuses', async () => {
  const device = await connect()
  Object.assign(phone.facts.storage, { totalStorage: '512', availableStorage: '7' })
  expect(await device.updateBaseInfo()).toMatchObject({ totalStorage: '512', availableStorage: '7' })
  // The request rejects before `updateBaseInfo` assigns anything, so the record keeps its `7`.
  phone.behaviour.status['/base-info'] = 500
  await expect(device.updateBaseInfo()).rejects.toThrow('500')
  expect(device.device.availableStorage).toBe('7')
})

// The truncated JSON, the huge frame and the thousand small ones go out before the question. Its
// answer follows them on the same socket, so it shows that the device still works after them. The
// long answer time leaves room for handling them all.
test('neither a flood of frames nor rubbish ends a connection', async () => {
  const device = await connect(20_000)
  await wait(30)
  phone.send('UPDATE_STORAGE:{"total":')
  phone.send('{"cmd":"takePhoto"')
  phone.send(`wifi_quality:${'x'.repeat(5_000_000)}`)
  for (let count = 0; count < 1000; count++) phone.send(`FREQUENCY:{"name":"$(${count})\\"'`)
  await expect(device.fileManageCheckAuthority()).resolves.toBe(true)
  expect(isConnected()).toBe(true)
})

test("the file manager's questions end when the phone doesn't answer, or has gone", async () => {
  const device = await connect()
  await wait(30)
  phone.behaviour.silent = true
  await expect(device.fileManageCheckAuthority()).rejects.toBe('TIME_OUT')
  // The first question ran into its 50 ms limit. This one is still open when the connection
  // closes, and `dropSocket` gives up on it at once with the same reason.
  const question = device.fileManageSwitch()
  device.closeConnection()
  await expect(question).rejects.toBe('TIME_OUT')
})
