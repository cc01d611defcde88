// @vitest-environment node
/** Phones that are plugged in are connected once, and those that were connected over the network move to the cable. */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { startPhone, type StandInPhone } from '../../../stand-ins/phone'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { DEVICE_TIMES, MobileDevice } from '../device/mobile-device'
import { ConnectionModal } from '../dialog/connection-modal'
import { MODAL_PAGE } from '../dialog/modal-pages'
import { provideTestChannels } from '../testing/channels'
import { bringDevicesBack } from '../modes/returning'
import { ScanToUSB } from '../modes/scan-to-usb'
import { UsbMode } from '../modes/usb-mode'
import {
  cancelAttempt,
  endDevices,
  plugIn,
  pullOut,
  startDevices,
  startPage,
  tellAttached,
  tellPage,
  told,
  toldOn,
} from '../testing/computer'

// The page is started once for all tests here, while the phone and the tablet are started anew for
// each.
startPage()

/** What the mirroring programs are told. */
const mirrored = vi.fn()
provideTestChannels({ sendMsg: mirrored, processAlive: true })

let phone: StandInPhone
let pad: StandInPhone
beforeEach(async () => {
  ;[phone, pad] = await startDevices()
  // The mock is shared by all tests, and several compare its complete list of calls.
  mirrored.mockClear()
})
afterEach(() => endDevices([phone, pad]))

/**
 * Sets up a network connection directly, without an attempt or a dialog. The device joins the
 * registry only once its socket is connected. The returned object lets a test check later whether
 * the same connection is still in use.
 */
async function connectOverNetwork(to: StandInPhone, connectFlag = CONNECT_MODE.WLAN) {
  const { mobileDeviceId, mobileDeviceName } = to.facts
  const mobileDevice = new MobileDevice(mobileDeviceId)
  const deviceType = to.facts.deviceType as DeviceType
  mobileDevice.device = { deviceType, connectFlag, mobileDeviceId, mobileDeviceName, ip: to.host }
  await mobileDevice.connectToWebSocketServer(to.port)
  MobileDeviceManager.addMobileDevice(mobileDevice)
  return mobileDevice
}

const connected = () => MobileDeviceManager.getAllDevices().map(({ device }) => [device.deviceType, device.connectFlag])
/**
 * Counts how often a connection over a cable has been started, including starts that came to
 * nothing. A count that stays the same shows that nothing was tried again.
 */
const bringUps = () => toldOn('deviceManager/startConnect').length
const isPrompted = () => toldOn('NOTIFICATION_RECEIVE_MESSAGE').some(([name]) => name === 'disconnectprompt')
/**
 * For things that must not happen: `waitFor` would pass at once, before they had a chance to.
 */
const settle = (ms = 60) => new Promise((resolve) => setTimeout(resolve, ms))
/** More than a connection over the cable takes. */
const CONNECTING_MS = 500

test('connects a phone and a tablet as they are plugged in, each once', async () => {
  plugIn(phone)
  await vi.waitFor(() => expect(connected()).toEqual([['phone', 'USB']]))
  plugIn(pad)
  await vi.waitFor(() =>
    expect(connected()).toEqual([
      ['phone', 'USB'],
      ['pad', 'USB'],
    ]),
  )
  // Both devices are reported as attached once more, which must not start a third connection.
  tellAttached()
  await settle()
  expect([phone.sockets.size, pad.sockets.size, bringUps()]).toEqual([1, 1, 2])

  pullOut(phone)
  await vi.waitFor(() => expect(connected()).toEqual([['pad', 'USB']]))
})

test('a phone and a tablet without a Bluetooth identity both come back when their connections break together', async () => {
  onTestFinished(bringDevicesBack())
  for (const device of [phone, pad]) {
    device.facts.baseInfo.phoneBleId = ''
    plugIn(device)
    await vi.waitFor(() => expect(device.sockets.size).toBe(1))
  }
  await settle()
  for (const device of [phone, pad]) device.drop()
  // Waits until both are gone; otherwise the next check could pass on the old connections.
  await vi.waitFor(() => expect(connected()).toEqual([]))
  await vi.waitFor(() => expect(connected()).toHaveLength(2))
})

test('is connected when its cable was out for a moment while it was on its way', async () => {
  phone.behaviour.status['/ws/heart-beat'] = 0
  plugIn(phone)
  // The request for `/base-info` shows that the first attempt is under way but not finished, which
  // is the moment to pull the cable.
  await vi.waitFor(() => expect(phone.requests.map(({ path }) => path)).toContain('/base-info'))
  phone.behaviour.status = {}
  pullOut(phone)
  plugIn(phone)
  await vi.waitFor(() => expect(connected()).toEqual([['phone', 'USB']]))
  // One start for each time that the cable went in. The second is needed, as the first belongs to
  // a cable that was pulled.
  expect(bringUps()).toBe(2)
})

// Both ways start without waiting for each other. The cable must win, and the phone must end up
// with a single socket.
test('is connected once when it scans the code at the moment in which it is plugged in', async () => {
  plugIn(phone)
  tellPage(ConnectionRendererEvent.PHONE_QRCODE_REQEUST, { phoneIp: [phone.host], deviceType: 'phone' })
  await vi.waitFor(() => expect(connected()).toEqual([['phone', 'USB']]))
  await vi.waitFor(() => expect(phone.sockets.size).toBe(1))
})

// The devices are given as functions because the table is built when the file loads, before
// `beforeEach` has assigned `phone` and `pad`.
test.each([
  ['a phone', () => phone, CONNECT_MODE.WLAN, false],
  ['a tablet that scanned the code', () => pad, CONNECT_MODE.SCAN, false],
  ['one of two devices', () => pad, CONNECT_MODE.WLAN, true],
])('%s moves from the network to the cable without a word to the user', async (_, get, connectFlag, isBesideOther) => {
  const moving = get()
  if (isBesideOther) {
    plugIn(phone)
    await vi.waitFor(() => expect(connected()).toHaveLength(1))
  }
  const before = await connectOverNetwork(moving, connectFlag)
  // Forgets the start for the other device, so that `bringUps` counts the move alone.
  told.length = 0

  plugIn(moving)
  tellAttached()

  await vi.waitFor(() => expect(mirrored.mock.calls.some(([name]) => name === 'ReConnected')).toBe(true))
  const after = MobileDeviceManager.getMobileDevice({ deviceType: moving.facts.deviceType })!.device
  // The new connection remembers the address and the flag of the old one, which is what it needs
  // to go back to the network when the cable is pulled.
  expect(after).toMatchObject({
    connectFlag: CONNECT_MODE.USB,
    currentUsbIsSwitchByScanFlag: true,
    scanDeviceInfo: { ip: moving.host, connectFlag },
  })
  // The phone is told why its network connection closes.
  expect(moving.frames).toContain('close:scan_to_usb')
  // The mirroring programs get one message only, with the port after the one that the device is
  // connected at.
  expect(mirrored.mock.calls).toEqual([
    ['ReConnected', { ip: '127.0.0.1', port: after.port! + 1, connectedFlag: 'USB' }],
  ])
  expect([isPrompted(), bringUps(), before.device.inSwitchingScanToUsb]).toEqual([false, 1, false])
  // The old socket may close a little later than the new one opens, but only one may stay.
  await vi.waitFor(() => expect(moving.sockets.size).toBe(1))
})

// The service's entry already holds an address at which the phone can be reached, so the phone
// moves without a start through adb: `bringUps` stays 0.
test('the connect service, too, tells of a phone that has come to the cable', async () => {
  await connectOverNetwork(phone)
  const entry = { id: 'STANDIN0001', type: 'phone', brand: 'quor', ip: phone.host }
  tellPage(ConnectionRendererEvent.UPDATE_USB_DEVICE_LIST, entry)
  const reconnected = ['ReConnected', { ip: phone.host, port: phone.port + 1, connectedFlag: 'USB' }]
  await vi.waitFor(() => expect(mirrored.mock.calls).toEqual([reconnected]))
  expect([connected(), bringUps(), isPrompted()]).toEqual([[['phone', 'USB']], 0, false])
})

test('of two phones in the network, only the one that has come to the cable moves', async () => {
  // Same port and same type as the first phone, so only the address and the ids can tell the two
  // apart.
  const other = await startPhone({ host: '127.0.0.22', port: phone.port, facts: { mobileDeviceId: 'other' } })
  const first = await connectOverNetwork(phone)
  await connectOverNetwork(other)
  tellPage(ConnectionRendererEvent.UPDATE_USB_DEVICE_LIST, {
    id: 'OTHER',
    type: 'phone',
    brand: 'quor',
    ip: other.host,
  })
  await vi.waitFor(() => expect(mirrored).toHaveBeenCalled())
  const devices = MobileDeviceManager.getAllDevices()
  expect(devices.map(({ device }) => [device.ip, device.connectFlag])).toEqual([
    [phone.host, 'WLAN'],
    [other.host, 'USB'],
  ])
  // The first phone keeps the very same connection object, and the second remembers its own
  // network identity, not that of the first.
  expect([devices[0], devices[1]!.device.scanDeviceInfo?.mobileDeviceId]).toEqual([first, 'other'])
  await other.close()
})

test('two phones in the network that are plugged in together both move to their cables', async () => {
  // With a serial number of its own, adb can list this phone beside the first one.
  const properties = { ...phone.facts.properties, 'ro.serialno': 'OTHER' }
  const facts = { mobileDeviceId: 'other', properties }
  const other = await startPhone({ host: '127.0.0.22', port: phone.port, facts })
  await connectOverNetwork(phone)
  await connectOverNetwork(other)
  plugIn(phone)
  plugIn(other)
  await vi.waitFor(() => expect(mirrored.mock.calls.filter(([name]) => name === 'ReConnected')).toHaveLength(2))
  expect(connected()).toEqual([
    ['phone', 'USB'],
    ['phone', 'USB'],
  ])
  // `afterEach` ends only `phone` and `pad`, so a further phone must be unplugged and closed by
  // its test.
  pullOut(other)
  await other.close()
})

test('a locked phone keeps its connection until it is unlocked', async () => {
  const before = await connectOverNetwork(phone)
  phone.behaviour.screenLocked = true
  plugIn(phone)
  tellAttached()
  await settle(CONNECTING_MS)
  // Compares with the original object: the network connection must be untouched, not replaced by a
  // similar one.
  expect(MobileDeviceManager.getAllDevices()).toEqual([before])
  expect(ConnectionModal.isOpened()).toBe(false)
  phone.behaviour.screenLocked = false
  await vi.waitFor(() => expect(connected()).toEqual([['phone', 'USB']]))
  // Nothing was started while the screen was locked, although the phone was reported twice.
  expect(bringUps()).toBe(1)
})

const isGuideShown = () => {
  const { show, pageName } = ConnectionStore.getconnectionModal()
  return show && pageName === MODAL_PAGE.CONNECT_USB_LOCK_SCREEN_GUIDE.name
}

// The wait for the unlocking must not depend on the guide being visible, since the tablet's
// connection uses the same dialog.
test("a locked phone is connected once it is unlocked, though a tablet's pages have taken its guide's place", async () => {
  phone.behaviour.screenLocked = true
  plugIn(phone)
  await vi.waitFor(() => expect(isGuideShown()).toBe(true))
  plugIn(pad)
  await vi.waitFor(() => expect(connected()).toEqual([['pad', 'USB']]))
  phone.behaviour.screenLocked = false
  await vi.waitFor(() => expect(connected()).toHaveLength(2))
})

test('a locked phone that has lost the network is connected by its cable once it is unlocked', async () => {
  const before = await connectOverNetwork(phone)
  phone.behaviour.screenLocked = true
  plugIn(phone)
  await settle()
  // `closeConnection` stands for a connection that got lost, unlike `disconnect`. The phone is
  // therefore still wanted, and the wait at its cable goes on.
  before.closeConnection()
  phone.behaviour.screenLocked = false
  await vi.waitFor(() => expect(connected()).toEqual([['phone', 'USB']]))
})

test.each([false, true])(
  'a phone that is locked on its way to the cable comes later, from the network: %s',
  async (moves) => {
    if (moves) await connectOverNetwork(phone)
    phone.behaviour.versionAnswer = '0007'
    // A getter, so that the phone gets locked at the very moment in which this answer is read, in
    // the middle of the attempt. It is configurable because it is replaced by a plain value
    // further down.
    Object.defineProperty(phone.behaviour, 'activityError', {
      configurable: true,
      get() {
        phone.behaviour.screenLocked = true
        return 'NEED_UNLOCK'
      },
    })
    plugIn(phone)
    await vi.waitFor(() => expect(phone.behaviour.screenLocked).toBe(true))
    await settle()
    // The attempt has been started once and given up. A phone that came from the network has lost
    // that connection as well by now.
    expect([connected(), bringUps()]).toEqual([[], 1])
    // Must come before the unlocking, or the next read would lock the phone again.
    Object.defineProperty(phone.behaviour, 'activityError', { value: '' })
    Object.assign(phone.behaviour, { screenLocked: false, versionAnswer: '0000' })
    await vi.waitFor(() => expect(connected()).toEqual([['phone', 'USB']]))
  },
)

test('a locked phone at its cable keeps no other one from connecting', async () => {
  const properties = { ...phone.facts.properties, 'ro.serialno': 'OTHER' }
  const facts = { mobileDeviceId: 'other', properties }
  const other = await startPhone({ host: '127.0.0.22', port: phone.port, facts, behaviour: { screenLocked: true } })
  phone.behaviour.screenLocked = true
  plugIn(phone)
  plugIn(other)
  await settle()
  other.behaviour.screenLocked = false
  ConnectionModal.close()
  // The entry names a type, not the variable: this is `other`, which is a phone too. The first
  // phone stays locked to the end.
  await vi.waitFor(() => expect(connected()).toEqual([['phone', 'USB']]))
  pullOut(other)
  await other.close()
})

test('a tablet that connects while the phone moves to its cable is mirrored at another port', async () => {
  const before = await connectOverNetwork(phone)
  before.device.mirrorScreenPort = '19198'
  // A copy, because `DEVICE_TIMES` is changed in place and later tests use the same object.
  const usual = { ...DEVICE_TIMES }
  onTestFinished(() => void Object.assign(DEVICE_TIMES, usual))
  Object.assign(DEVICE_TIMES, { closing: 100, silence: 5000 })
  // The phone ignores the request to close, so its old connection lingers while the tablet
  // connects. Port 19198 must count as taken during that time, although the phone is between two
  // connections.
  phone.behaviour.obeysClose = false
  pad.behaviour.delay = 100
  plugIn(phone)
  await vi.waitFor(() => expect(phone.frames).toContain('close:scan_to_usb'))
  plugIn(pad)
  await vi.waitFor(() => expect(connected()).toHaveLength(2))
  const ports = MobileDeviceManager.getAllDevices().map(({ device }) => device.mirrorScreenPort)
  expect(ports).toEqual(['19198', '29198'])
})

test('a locked phone that was disconnected stays so when another one is plugged in', async () => {
  const before = await connectOverNetwork(phone)
  phone.behaviour.screenLocked = true
  plugIn(phone)
  await settle()
  // This is a deliberate end, so the wait for the unlocking must end with it. Plugging in the
  // tablet reports the attached devices again, which must not revive the phone either.
  before.disconnect()
  await before.ended
  phone.behaviour.screenLocked = false
  await settle()
  plugIn(pad)
  await vi.waitFor(() => expect(connected()).toEqual([['pad', 'USB']]))
  // Long enough for a whole connection over the cable, so a late one would be noticed.
  await settle(CONNECTING_MS)
  expect(connected()).toHaveLength(1)
})

test("a phone that can't be connected by cable goes back to the network, and is left there", async () => {
  await connectOverNetwork(phone)
  phone.behaviour.activityError = 'Error'
  plugIn(phone)
  // The way back is recorded as `SCAN`, even though the phone was first connected as `WLAN`.
  await vi.waitFor(() => expect(connected()).toEqual([['phone', 'SCAN']]))
  // The cable is still in and is reported again. The count of 1 below shows that the failed move
  // is not repeated, which would otherwise take the phone back and forth.
  tellAttached()
  await settle(CONNECTING_MS)
  expect([connected(), bringUps()]).toEqual([[['phone', 'SCAN']], 1])
})

test('a phone whose cable was in for a moment only goes back to the network', async () => {
  await connectOverNetwork(phone)
  // Slow answers leave time to pull the cable after the phone has been asked something, but before
  // the move is complete.
  phone.behaviour.delay = 100
  plugIn(phone)
  await vi.waitFor(() => expect(phone.requests).not.toEqual([]))
  pullOut(phone)
  await vi.waitFor(() => expect(connected()).toEqual([['phone', 'SCAN']]))
  // The user isn't told of a disconnection, as the phone is back by itself.
  expect(isPrompted()).toBe(false)
})

test('a phone whose cable had a loose contact while it moved there goes back to the network in the end', async () => {
  const { stop } = followPulledOut()
  onTestFinished(stop)
  await connectOverNetwork(phone)
  phone.behaviour.delay = 250
  // The first question about the lock screen is answered only after the cable is in again and a
  // second start has been made, so two attempts overlap. Later questions get the usual answer.
  const question = vi.spyOn(UsbMode.getInstance(), 'hasScreenLocked').mockImplementationOnce(async () => {
    phone.behaviour.delay = 0
    plugIn(phone)
    await vi.waitFor(() => expect(bringUps()).toBe(2))
    return false
  })
  onTestFinished(() => void question.mockRestore())
  plugIn(phone)
  await vi.waitFor(() => expect(bringUps()).toBe(1))
  pullOut(phone)
  await vi.waitFor(() => expect(connected()).toEqual([['phone', 'USB']]))
  await settle(CONNECTING_MS)
  // Without this question the attempts would not have overlapped, and the test would prove
  // nothing.
  expect(question).toHaveBeenCalled()
  pullOut(phone)
  // The network details from before the first attempt must have survived both, or there would be
  // nothing to go back to.
  await vi.waitFor(() => expect(connected()).toEqual([['phone', 'SCAN']]))
})

test('another phone than the connected one is connected beside it', async () => {
  await connectOverNetwork(phone)
  // The different `mobileDeviceId` makes this a second phone, so the first is neither moved nor
  // replaced, though both have the same type.
  const other = await startPhone({ host: '127.0.0.22', port: phone.port, facts: { mobileDeviceId: 'other' } })
  plugIn(other)
  await vi.waitFor(() =>
    expect(connected()).toEqual([
      ['phone', 'WLAN'],
      ['phone', 'USB'],
    ]),
  )
  pullOut(other)
  await other.close()
})

test('what was disconnected stays so while its cable is in, whatever happens to other cables', async () => {
  plugIn(phone)
  await vi.waitFor(() => expect(connected()).toHaveLength(1))
  plugIn(pad)
  await vi.waitFor(() => expect(connected()).toHaveLength(2))
  MobileDeviceManager.getConnectMobileDevice()!.disconnect()
  await vi.waitFor(() => expect(connected()).toEqual([['pad', 'USB']]))
  // Pulling the tablet's cable changes the list of attached devices, in which the phone still
  // stands. That must not count as the phone being plugged in.
  pullOut(pad)
  await settle(CONNECTING_MS)
  expect(connected()).toEqual([])

  // Only pulling its own cable and plugging it in again makes the phone wanted once more.
  pullOut(phone)
  plugIn(phone)
  await vi.waitFor(() => expect(connected()).toEqual([['phone', 'USB']]))
})

test('of a phone and a tablet that are plugged in together, only one joins a connected phone', async () => {
  await connectOverNetwork(phone)
  const other = await startPhone({ host: '127.0.0.22', port: phone.port, facts: { mobileDeviceId: 'other' } })
  plugIn(other)
  plugIn(pad)
  // Either of the two may win. The second check, after a pause, makes sure that the other one
  // doesn't follow as a third.
  await vi.waitFor(() => expect(connected()).toHaveLength(2))
  await settle(CONNECTING_MS)
  expect(connected()).toHaveLength(2)
  pullOut(other)
  await other.close()
})

/** Connects the device over the network, and moves it to the cable. */
async function moveToCable(moving: StandInPhone) {
  await connectOverNetwork(moving)
  plugIn(moving)
  const { deviceType } = moving.facts
  // Looked up afresh on each try, since the move replaces the device object. `scanDeviceInfo` is
  // missing on the network connection, so its presence shows that the move has happened.
  const byCable = () => MobileDeviceManager.getMobileDevice({ deviceType })?.device
  await vi.waitFor(() => expect(byCable()?.scanDeviceInfo).toBeDefined())
}

/** What becomes of each device whose cable is pulled. */
function followPulledOut() {
  // Holds one promise for each disconnected device, in the order of the events; it resolves to
  // whether the device came back. The event bus is shared, so a test must call `stop`, or later
  // tests would bring devices back too.
  const outcomes: Promise<boolean>[] = []
  const stop = eventBus.on(EVENT_BUS_ENUM.DEVICE_DISCONNECT, (left) =>
    outcomes.push(ScanToUSB.getInstance().ReConnectByScanInfo(left)),
  )
  return { outcomes, stop }
}

test('two devices that lose their cables at one moment go back to the network, each as itself', async () => {
  await moveToCable(phone)
  await moveToCable(pad)
  const { outcomes, stop } = followPulledOut()
  pullOut(phone)
  pullOut(pad)
  await vi.waitFor(() => expect(outcomes).toHaveLength(2))
  expect(await Promise.all(outcomes)).toEqual([true, true])
  stop()
  expect(connected()).toEqual([
    ['phone', 'SCAN'],
    ['pad', 'SCAN'],
  ])
  const devices = MobileDeviceManager.getAllDevices()
  // Two returns that run at the same time must not share a connection id or a mirroring port.
  expect(new Set(devices.map(({ connectionId }) => connectionId)).size).toBe(2)
  expect(new Set(devices.map(({ device }) => device.mirrorScreenPort)).size).toBe(2)
})

test.each(['has lost its cable', 'is moving to its cable'])(
  'a phone that %s stays away when the user cancels its connection after it has scanned the code',
  async (reason) => {
    onTestFinished(bringDevicesBack())
    const { outcomes, stop } = followPulledOut()
    onTestFinished(stop)
    const isPulledOut = reason === 'has lost its cable'
    if (isPulledOut) await moveToCable(phone)
    else await connectOverNetwork(phone)
    phone.behaviour.delay = 250
    // Emptied so that the wait below sees only requests of the new attempt, not those of the
    // connection before it.
    phone.requests.length = 0
    if (isPulledOut) pullOut(phone)
    else plugIn(phone)
    await vi.waitFor(() => expect(phone.requests).not.toEqual([]))
    const { mobileDeviceName: deviceName } = phone.facts
    // The scanned code asks for the same phone while its return or move is still running, so the
    // cancel has to end both.
    tellPage(ConnectionRendererEvent.PHONE_QRCODE_REQEUST, { phoneIp: [phone.host], deviceName })
    eventBus.emit('device-given-up', ConnectionStore.get_phoneReadytoConnect()!)
    cancelAttempt()
    // Two seconds, well beyond the delay of 250 ms per answer, so that an attempt which survived
    // the cancel would show.
    await settle(4 * CONNECTING_MS)
    expect(connected()).toEqual([])
    // When the phone was only on its way to the cable, there may be no outcomes at all, which is
    // fine too.
    expect(await Promise.all(outcomes)).not.toContain(true)
  },
)

test('a phone whose cable is pulled while a tablet is being connected comes back after it', async () => {
  await moveToCable(phone)
  const { outcomes, stop } = followPulledOut()
  pad.behaviour.delay = 50
  tellPage(ConnectionRendererEvent.PHONE_QRCODE_REQEUST, { phoneIp: [pad.host], deviceType: 'pad' })
  pullOut(phone)
  await vi.waitFor(() => expect(outcomes).toHaveLength(1))
  // Neither is connected at this moment: the phone has lost its cable, and the tablet is still on
  // its way. The phone's return must wait for that attempt, not cancel it or give up.
  expect(connected()).toEqual([])
  expect(await outcomes[0]).toBe(true)
  stop()
  expect(connected()).toEqual([
    ['phone', 'SCAN'],
    ['pad', 'SCAN'],
  ])
})
