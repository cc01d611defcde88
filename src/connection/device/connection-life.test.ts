// @vitest-environment node
/** Connections go through random sequences of events, and must leave no timer, socket or device behind. */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { CONNECT_MODE, CONNECT_STATE, DeviceType } from '@/protocol/common/vocabulary'
import { startPhone, type StandInPhone } from '../../../stand-ins/phone'
import { ConnectBuryingPoint } from '../attempt/attempt-record'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from './device-registry'
import { DEVICE_TIMES, MobileDevice } from './mobile-device'
import { createConnectionId } from '@/base/random'
import { runningTimers, watchTimers } from '../testing/timers'
import { WebsocketManager } from '../attempt/websocket-manager'
import { provideTestChannels } from '../testing/channels'

provideTestChannels()

/**
 * At most two pauses lie between the three version tries, so they cost a failing attempt 10 ms
 * rather than 2 s.
 */
const manager = new WebsocketManager({ versionPause: 5 })
const attempts = ConnectBuryingPoint.getInstance()
/**
 * Silence stays at five heartbeats, yet is short enough to run out within one sequence of events.
 */
const times = { ...DEVICE_TIMES, heartbeat: 10, silence: 50, firstFrames: 5, closing: 20 }

let phones: StandInPhone[]
beforeAll(async () => {
  // One phone and one pad, in this order, because the checks at the end compare lists by position.
  phones = [await startPhone(), await startPhone({ facts: { deviceType: 'pad' } })]
})
afterAll(() => phones.forEach((phone) => phone.close()))

/** The same numbers for the same seed, so that a failure can be seen again. */
function randomFrom(seed: number) {
  let state = seed
  return (below: number) => {
    // The product stays below 2 to the power 53, so it is exact. A state of 0 would stay 0 for
    // good, so the seed must not be 0.
    state = (state * 48271) % 2147483647
    return state % below
  }
}

/**
 * Starts an attempt without waiting for it, so that the next event can hit it midway. The id has
 * to be recorded first, since `connect_device2` refuses an attempt whose id differs from the
 * recorded one. Being cancelled or overtaken is normal here, so the rejection is dropped.
 */
function connect(phone: StandInPhone) {
  const connectionId = createConnectionId()
  attempts.initData()
  attempts.setConnectId(connectionId)
  attempts.setConnectType(CONNECT_MODE.WLAN)
  ConnectionStore.connect_state(CONNECT_STATE.CONNECTING)
  const mobileDevice = new MobileDevice(connectionId, times)
  mobileDevice.device = { deviceType: phone.facts.deviceType as DeviceType }
  const options = { connectionId, mobileDevice, token: 'abc123', mobileDeviceIp: '127.0.0.1', port: phone.port }
  manager.connect_device2({ ...options, connectFlag: CONNECT_MODE.WLAN }).catch(() => {})
}

/** The events that may happen to a phone or pad at any time. */
const happenings: ((phone: StandInPhone) => void)[] = [
  connect,
  connect,
  connect,
  () => attempts.initData(),
  (phone) => phone.drop(),
  (phone) => phone.send('close'),
  (phone) => (phone.behaviour.silent = !phone.behaviour.silent),
  (phone) => (phone.behaviour.versionAnswer = phone.behaviour.versionAnswer === '0000' ? '0006' : '0000'),
  (phone) => MobileDeviceManager.getMobileDevice({ deviceType: phone.facts.deviceType })?.disconnect(),
  (phone) => MobileDeviceManager.getMobileDevice({ deviceType: phone.facts.deviceType })?.closeConnection(true),
]

watchTimers()
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

test.each(Array.from({ length: 12 }, (_, at) => at + 1))('ends clean after the happenings of seed %i', async (seed) => {
  const random = randomFrom(seed * 7919)
  for (let count = 0; count < 25; count++) {
    // The event is drawn before the phone, then the wait. Seed 1 starts with 7919 * 48271 =
    // 382258049, whose remainder by 10 is 9, the last event. Adding an event changes the sequence
    // of every seed.
    happenings[random(happenings.length)]!(phones[random(2)]!)
    await wait(random(15))
  }

  attempts.initData()
  for (const phone of phones) Object.assign(phone.behaviour, { silent: false, versionAnswer: '0000' })
  await vi.waitFor(() => {
    // Lists a type once per open socket, so a socket left over from an overtaken attempt shows up
    // as a duplicate or as a type without a device.
    const connected = phones.flatMap(({ sockets, facts }) => [...sockets].map(() => facts.deviceType))
    expect(MobileDeviceManager.getAllDevices().map(({ device }) => device.deviceType)).toEqual(connected)
  })
  for (const device of MobileDeviceManager.getAllDevices()) device.closeConnection()

  await vi.waitFor(() => {
    expect(phones.map(({ sockets }) => sockets.size)).toEqual([0, 0])
    expect([...runningTimers.values()]).toEqual([])
    expect(ConnectionStore.get_connect_state()).not.toBe(CONNECT_STATE.CONNECTING)
  })
  expect(MobileDeviceManager.getAllDevices()).toEqual([])
  expect([ConnectionStore.getCurrentShowPhone(), ConnectionStore.getCurrentShowPad()]).toEqual([null, null])

  // A plain connection must still succeed after all this. It is closed again because the next seed
  // uses the same phones and registry.
  connect(phones[0]!)
  await vi.waitFor(() => expect(ConnectionStore.get_connect_state()).toBe(CONNECT_STATE.SUCCESS))
  MobileDeviceManager.getConnectMobileDevice()!.closeConnection()
})
