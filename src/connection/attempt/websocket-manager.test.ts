// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { CONNECT_STEPS } from '@/protocol/common/connect-steps'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE, CONNECT_STATE, DeviceType } from '@/protocol/common/vocabulary'
import { startPhone, type StandInPhone } from '../../../stand-ins/phone'
import type { PhoneBehaviour } from '../../../stand-ins/phone/state'
import { ConnectBuryingPoint } from './attempt-record'
import { ConnectionModal } from '../dialog/connection-modal'
import { ConnectionErrorCodeFO, type ConnectionErrorFO } from './connection-result'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { DEVICE_TIMES, MobileDevice } from '../device/mobile-device'
import { createConnectionId } from '@/base/random'
import { eventBus } from '@/base/event-bus'
import { WebsocketManager, type ConnectDeviceOptions } from './websocket-manager'
import { $confirm } from '@/ui-kit/dialogs/confirm'
import { provideTestChannels } from '../testing/channels'

provideTestChannels()

const manager = new WebsocketManager({ versionPause: 100 })
const attempts = ConnectBuryingPoint.getInstance()
/**
 * A copy with two shorter entries, so the shared `DEVICE_TIMES` keep their values.
 */
const times = { ...DEVICE_TIMES, firstFrames: 5, closing: 60 }

let phone: StandInPhone
// A fresh phone for each test, so changes to its `behaviour` and `facts` end with the test.
beforeEach(async () => {
  phone = await startPhone()
})
afterEach(async () => {
  // Devices go first, while their phone still runs. One left in the registry would take up room in
  // the next test and could bring up the question about a replacement.
  for (const device of MobileDeviceManager.getAllDevices()) device.closeConnection()
  attempts.initData()
  ConnectionModal.close()
  phone.close()
})

/** Connects like every connection mode: starts the attempt's record, then runs the procedure. */
async function connect(to = phone, options: Partial<ConnectDeviceOptions> = {}): Promise<ConnectionErrorFO> {
  const connectionId = createConnectionId()
  const connectFlag = options.connectFlag ?? CONNECT_MODE.WLAN
  const ready: DeviceRecord = { deviceType: to.facts.deviceType as DeviceType, connectFlag }
  // Must come before the setters, as it empties the record. It also ends an attempt that is still
  // under way, which the tests on overtaking rely on.
  attempts.initData()
  attempts.setConnectId(connectionId)
  attempts.setConnectType(connectFlag)
  ConnectionStore.phoneReadytoConnect(ready)
  ConnectionStore.connect_state(CONNECT_STATE.CONNECTING)
  const mobileDevice = new MobileDevice(connectionId, times)
  // A copy, so what the procedure writes to the device doesn't change the `ready` object handed to
  // the store.
  mobileDevice.device = { ...ready }
  const { port } = to
  try {
    // Without `await` a rejection would pass by the `catch` below.
    return await manager.connect_device2({
      connectionId,
      mobileDevice,
      token: 'abc123',
      mobileDeviceIp: '127.0.0.1',
      connectFlag,
      port,
      ...options,
    })
  } catch (result) {
    // A failed attempt rejects with the same kind of result, so tests can read `code` either way.
    return result as ConnectionErrorFO
  }
}

const asked = (path: string) => phone.requests.filter((request) => request.path === path).length
const shownPage = () => {
  const { show, pageName, data } = ConnectionStore.getconnectionModal()
  return show ? { pageName, failedCode: data.failedCode } : undefined
}

test('connects a phone, introduces itself in order, and lets it go', async () => {
  const result = await connect()

  expect(result.code).toBe(ConnectionErrorCodeFO.Success)
  expect(phone.requests.map(({ path }) => path)).toEqual(['/version', '/base-info'])
  // The second request is the base-info check, the one that carries the token.
  expect(phone.requests[1]!.token).toBe('abc123')
  expect(ConnectionStore.getCurrentShowPhone()).toMatchObject({
    mobileDeviceId: 'stand-in-phone-1',
    mobileDeviceName: 'Stand-in T1',
    bleId: '61314232',
    connectState: CONNECT_STATE.SUCCESS,
    mirrorScreenPort: '19198',
  })
  expect(shownPage()?.pageName).toBe('connectSuccess')
  expect(attempts.getConnectType()).toBe('')

  // The frames are sent over the open socket and may still be on their way when the attempt has
  // resolved.
  await vi.waitFor(() => expect(phone.frames).toHaveLength(5))
  // The first 11 characters are enough to tell the frames apart; the rest holds changing values.
  expect(phone.frames.map((frame) => frame.slice(0, 11))).toEqual([
    '{"state":"n',
    'PC_CONFIG:{',
    'req_authrit',
    'SHADOW_LIKE',
    'SHADOW_LIKE',
  ])

  MobileDeviceManager.getConnectMobileDevice()!.disconnect()
  // The phone sees its socket close first; the store is then awaited separately, as it may let go
  // of the phone later.
  await vi.waitFor(() => expect(phone.sockets.size).toBe(0))
  await vi.waitFor(() => expect(ConnectionStore.getCurrentShowPhone()).toBeNull())
})

test('the two checks also run alone, against the phone that the manager is pointed at', async () => {
  manager.init('127.0.0.1', 'abc123', phone.port)
  attempts.setConnectType(CONNECT_MODE.WLAN)
  // A null here must end as '0' in the record, by way of `takeBaseInfo`.
  Object.assign(phone.facts.baseInfo, { naviState: null })
  await manager.checkVersion('abcd_1')
  const record = await manager.checkBaseInfo(new MobileDevice('abcd_1'))
  expect(record).toMatchObject({ mobileDeviceId: 'stand-in-phone-1', naviState: '0' })
  expect(attempts.getConnectSteps()).toContain(CONNECT_STEPS.GET_BASEINFO.code)
})

const offered = vi.fn()
eventBus.on('phone-apps-outdated', offered)

// Each row gives the phone's behaviour, its facts, the result's code, the code shown in the dialog
// and the number of version requests. A locked phone ('0007') is asked once and its own code is
// shown; a busy one ('0006') is asked three times and shown as 'VC'.
test.each([
  ['is locked', { versionAnswer: '0007' }, {}, 9201, '0007', 1],
  ['stays busy', { versionAnswer: '0006' }, {}, 9201, 'VC', 3],
  ['has an old app', {}, { appVersion: 20028, baseVersion: 2000 }, 9005, 'UP', 1],
  ['has no route for its facts', { status: { '/base-info': 404 } }, {}, 9999, 'BI', 1],
  ['refuses the socket', { status: { '/ws/heart-beat': 403 } }, {}, 9301, 'WS', 1],
])('tells what went wrong when the phone %s', async (_, behaviour, facts, code, shownCode, versionTries) => {
  Object.assign(phone.behaviour, behaviour)
  Object.assign(phone.facts, facts)

  const result = await connect()

  expect(result.code).toBe(code)
  expect(asked('/version')).toBe(versionTries)
  expect(shownPage()).toEqual({ pageName: 'connectFailed', failedCode: shownCode })
  expect(ConnectionStore.get_connect_state()).toBe(CONNECT_STATE.FAILED)
  expect(MobileDeviceManager.getAllDevices()).toEqual([])
  expect(attempts.getConnectType(), 'the next attempt may start').toBe('')
  if (shownCode === 'UP') {
    // The port in the address ties the call to this phone, as the listener stays registered for
    // the whole file.
    expect(offered).toHaveBeenCalledWith(['pellgrave.apk', 'tessfin.apk'], `http://127.0.0.1:${phone.port}`)
  }
})

test('a failure that can not even be shown lets the next attempt start', async () => {
  phone.behaviour.versionAnswer = '0007'
  // Throws for a single call; after that the spy runs the real method again.
  vi.spyOn(ConnectionModal, 'show_phone_conncect_failed').mockImplementationOnce(() => {
    throw new Error('no dialog')
  })
  await connect()
  expect(attempts.getConnectType()).toBe('')
  expect(ConnectionStore.get_connect_state()).toBe(CONNECT_STATE.FAILED)
})

/** The stages at which an attempt can hang, and how the test sees that it has got there. */
const stages: [string, Partial<PhoneBehaviour>, () => boolean][] = [
  ['the version is asked for', { delay: 60_000 }, () => attempts.getStartTime() < Date.now() - 100],
  ['the phone is busy', { versionAnswer: '0006' }, () => asked('/version') > 0],
  ['the socket opens', { status: { '/ws/heart-beat': 0 } }, () => asked('/base-info') === 1],
]

test.each(stages)('gives an attempt up at once while %s', async (_, behaviour, hasCome) => {
  Object.assign(phone.behaviour, behaviour)
  const attempt = connect()
  // The attempt must have reached its stage first, or it would be given up too early to test that
  // stage.
  await vi.waitFor(() => expect(hasCome()).toBe(true))

  // Emptying the record is all it takes to give up the attempt.
  attempts.initData()

  // If the attempt hangs, the race yields 'still waits' after 20 seconds, which has no `code` and
  // fails the next check.
  const result = await Promise.race([attempt, new Promise((resolve) => setTimeout(resolve, 20_000, 'still waits'))])
  expect(result).toMatchObject({ code: ConnectionErrorCodeFO.AlreadyCancelConnect })
  expect(shownPage()).toBeUndefined()
  expect(MobileDeviceManager.getAllDevices()).toEqual([])
})

test.each(stages)('an attempt overtaken while %s changes nothing', async (_, behaviour, hasCome) => {
  Object.assign(phone.behaviour, behaviour)
  const overtaken = connect()
  await vi.waitFor(() => expect(hasCome()).toBe(true))
  const pad = await startPhone({ facts: { deviceType: 'pad' } })

  // `connect` empties the record before its first `await`, so the older attempt is over as soon as
  // this call returns.
  const next = connect(pad)

  expect((await overtaken).code).toBe(ConnectionErrorCodeFO.AlreadyCancelConnect)
  expect((await next).code).toBe(ConnectionErrorCodeFO.Success)
  expect(ConnectionStore.get_connect_state()).toBe(CONNECT_STATE.SUCCESS)
  expect(shownPage()?.pageName).toBe('connectSuccess')
  // Only the pad may be left: the overtaken attempt must neither register its own device nor
  // remove the newer one.
  expect(MobileDeviceManager.getAllDevices().map(({ device }) => device.deviceType)).toEqual(['pad'])
  pad.close()
})

test('nothing happens for an attempt that is over before the procedure begins', async () => {
  const mobileDevice = new MobileDevice('abcd_1')
  const options = { connectionId: 'abcd_1', mobileDevice, token: '', mobileDeviceIp: '127.0.0.1', port: phone.port }
  // Goes round `connect`, which would open a record. The first call finds no attempt under way,
  // the second finds one with another id, 'efgh_2' in place of 'abcd_1'.
  const begin = () => manager.connect_device2({ ...options, connectFlag: CONNECT_MODE.WLAN })
  await expect(begin()).rejects.toMatchObject({ code: 9004 })

  attempts.setConnectId('efgh_2')
  attempts.setConnectType(CONNECT_MODE.WLAN)
  await expect(begin()).rejects.toMatchObject({ code: 9004 })
  expect(attempts.getConnectType(), 'the next attempt goes on').toBe(CONNECT_MODE.WLAN)
  expect(phone.requests).toEqual([])
})

test('a pad beside a phone gets its own mirror port, and a name of its own', async () => {
  // Both devices bear the same name on purpose, so the second one gets "(1)" added to it.
  const pad = await startPhone({ facts: { deviceType: 'pad', mobileDeviceName: phone.facts.mobileDeviceName } })
  await connect()
  await connect(pad)
  expect(ConnectionStore.getCurrentShowPad()).toMatchObject({
    mirrorScreenPort: '29198',
    mobileDeviceName: 'Stand-in T1(1)',
  })
  pad.close()
})

test('a third device comes only in the place of the one that the user names', async () => {
  // The devices need ids of their own: `makeRoom` lets a device with a connected one's id pass
  // without a question.
  const other = await startPhone({ facts: { mobileDeviceId: 'T2', mobileDeviceName: 'T2' } })
  const pad = await startPhone({ facts: { mobileDeviceId: 'P1', deviceType: 'pad' } })
  await connect()
  await connect(other)
  const connected = () => MobileDeviceManager.getAllDevices().map(({ device }) => device.mobileDeviceId)
  const question = vi.spyOn($confirm, 'open')

  // Neither key is the connection id of a connected device, so `makeRoom` takes both for a cancel
  // and leaves the two devices as they were.
  for (const key of ['cancel', 'close']) {
    question.mockImplementationOnce((_, answer) => answer(key))
    expect((await connect(pad)).code).toBe(ConnectionErrorCodeFO.AlreadyCancelConnect)
    expect(connected()).toEqual(['stand-in-phone-1', 'T2'])
    expect([shownPage(), attempts.getConnectType()]).toEqual([undefined, ''])
  }

  question.mockImplementationOnce(({ btnList }, answer) => answer(btnList![0]!.key))
  expect((await connect(pad)).code).toBe(ConnectionErrorCodeFO.Success)
  expect(connected()).toEqual(['T2', 'P1'])
  const ports = MobileDeviceManager.getAllDevices().map(({ device }) => device.mirrorScreenPort)
  expect(new Set(ports).size, 'each is mirrored at a port of its own').toBe(2)
  other.close()
  pad.close()
})
