// @vitest-environment node
/** Cables, networks, scans and accounts come and go in random order, and must leave nothing behind. */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { CONNECT_MODE, CONNECT_STATE } from '@/protocol/common/vocabulary'
import type { StandInPhone } from '../../../stand-ins/phone'
import { ConnectBuryingPoint } from '../attempt/attempt-record'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { bringDevicesBack } from '../modes/returning'
import { runningTimers, watchTimers } from '../testing/timers'
import { logoutDisconnectNotify } from './logout-disconnect'
import {
  cancelAttempt,
  endDevices,
  plugIn,
  pullOut,
  startDevices,
  startPage,
  tellAttached,
  tellPage,
} from '../testing/computer'

startPage()
watchTimers()

/**
 * Started once for all seeds, so each seed begins with what the one before has left. Leftovers
 * would show up in the next run too.
 */
let phones: StandInPhone[]
beforeAll(async () => {
  phones = await startDevices()
})
afterAll(() => endDevices(phones))

const attempts = ConnectBuryingPoint.getInstance()
/**
 * The type is enough to find a device, as the two differ in it.
 */
const connected = ({ facts: { deviceType } }: StandInPhone) => MobileDeviceManager.getMobileDevice({ deviceType })

function scan({ host, facts }: StandInPhone) {
  const request = { phoneIp: [host], deviceType: facts.deviceType, deviceName: facts.mobileDeviceName }
  tellPage(ConnectionRendererEvent.PHONE_QRCODE_REQEUST, request)
}

function tap({ host, facts }: StandInPhone) {
  tellPage(ConnectionRendererEvent.ON_CONNECT_REQEUST, {
    hostnameFromService: host,
    nameFromService: facts.mobileDeviceName,
    isUsbFromService: false,
    connSeq: 1,
    connectFlag: CONNECT_MODE.WLAN,
    deviceId: facts.mobileDeviceId,
    isAutoConnect: false,
    quorAccount: '',
    deviceType: facts.deviceType,
  })
}

function logOut() {
  for (const device of MobileDeviceManager.getAllDevices()) logoutDisconnectNotify.addConnectedDevice(device)
  logoutDisconnectNotify.executeDisconnect()
}

/**
 * One of twelve is drawn each time; the doubled entries come up twice as often. None is awaited,
 * so they overlap with whatever is still going on.
 */
const happenings: ((phone: StandInPhone) => void)[] = [
  scan,
  tap,
  tap,
  (phone) => void plugIn(phone),
  (phone) => void plugIn(phone),
  pullOut,
  tellAttached,
  logOut,
  cancelAttempt,
  (phone) => phone.drop(),
  (phone) => phone.send('close'),
  (phone) => connected(phone)?.disconnect(),
]

/** The same numbers for the same seed, so that a failure can be seen again. */
function randomFrom(seed: number) {
  // The seed must not be 0, or the state would stay 0. Products stay far below 2^53, so they are
  // exact. For seed 1 the state starts at 7919 and becomes 382258049; its remainder by 12 is 5,
  // which picks `pullOut`.
  let state = seed
  return (below: number) => {
    state = (state * 48271) % 2147483647
    return state % below
  }
}

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

test.each(Array.from({ length: 10 }, (_, at) => at + 1))('ends clean after the happenings of seed %i', async (seed) => {
  const random = randomFrom(seed * 7919)
  const stopReturning = bringDevicesBack()
  for (let count = 0; count < 25; count++) {
    happenings[random(happenings.length)]!(phones[random(2)]!)
    await wait(random(20))
  }

  // Once no attempt is running, the registry must list exactly the devices that hold a socket, and
  // each may hold only one.
  await vi.waitFor(() => {
    expect(attempts.getConnectType()).toBe('')
    const sockets = phones.map(({ sockets }) => sockets.size)
    expect(Math.max(...sockets), 'a phone is connected once').toBeLessThan(2)
    expect(MobileDeviceManager.getAllDevices().map(({ device }) => device.deviceType)).toEqual(
      phones.flatMap(({ sockets, facts }) => (sockets.size ? [facts.deviceType] : [])),
    )
  })

  // Stopped first, so that the devices which are closed below are not brought back.
  stopReturning()
  for (const phone of phones) pullOut(phone)
  cancelAttempt()
  await vi.waitFor(() => {
    // Closing is part of what is retried, because a connection that was still on its way may be
    // registered after an earlier try.
    for (const device of MobileDeviceManager.getAllDevices()) device.closeConnection()
    expect(phones.map(({ sockets }) => sockets.size)).toEqual([0, 0])
    // Compares the timers themselves, not their number, so that a failure shows which ones are
    // left.
    expect([...runningTimers.values()]).toEqual([])
    expect(ConnectionStore.get_connect_state()).not.toBe(CONNECT_STATE.CONNECTING)
  })
  expect(MobileDeviceManager.getAllDevices()).toEqual([])
  expect([ConnectionStore.getCurrentShowPhone(), ConnectionStore.getCurrentShowPad()]).toEqual([null, null])
  expect(ConnectionStore.get_adb_devices_list()).toEqual([])

  // An ordinary connection must still work afterwards: no leftover state may block it. It is
  // closed again for the next seed.
  tap(phones[0]!)
  await vi.waitFor(() => expect(connected(phones[0]!)?.device.connectState).toBe(CONNECT_STATE.SUCCESS))
  MobileDeviceManager.getConnectMobileDevice()!.closeConnection()
})
