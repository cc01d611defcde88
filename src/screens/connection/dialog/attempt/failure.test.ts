// @vitest-environment node
/** What a failed attempt tells its user, and how long the same device is tried again. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setLocale } from '@/base/texts'
import { OsUtil } from '@/connection/services/computer'
import { ConnectionStore } from '@/connection/connection-store'
import { startGround, type Ground } from '@/connection/testing/ground'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { setReConnectCount } from '../reconnect-count'
import { failureTip } from './failure-tip'
import { connectAgain, countFailure } from './reconnect'

const { BLE, WLAN, SCAN, USB } = CONNECT_MODE
/**
 * Both computers know the network's name, so a row that expects the VPN text gets it because of
 * isVPNOpened alone.
 */
const home = { isVPNOpened: false, wlanName: 'Home' }
const vpn = { ...home, isVPNOpened: true }

// An open VPN outranks even a given reason, but only for WLAN and SCAN: the BLE row has the same
// VPN and still gets the Bluetooth advice. USB without a reason has no advice at all, and /^$/
// holds it to the empty string.
test.each([
  [{ connectFlag: WLAN, computer: home }, /same network "Home"/],
  [{ connectFlag: SCAN, computer: { ...home, wlanName: '' } }, /same network, and/],
  [{ connectFlag: BLE, computer: vpn }, /^Make sure that both Bluetooth and Wi-Fi/],
  [{ connectFlag: WLAN, computer: home, reason: 'It was told' }, /^It was told$/],
  [{ connectFlag: WLAN, computer: vpn, reason: 'It was told' }, /^Turn off VPN/],
  [{ connectFlag: USB, computer: vpn }, /^$/],
])('tells what can be done: %o', (failure, tip) => {
  expect(failureTip({ deviceWord: 'Phone', ...failure })).toMatch(tip)
})

test('on macOS, where it has no part, Bluetooth is not mentioned', async () => {
  await setLocale('zh_CN')
  vi.spyOn(OsUtil, 'isMac').mockReturnValue(true)
  const tip = failureTip({ connectFlag: BLE, computer: home, deviceWord: '手机' })
  // The character that joins Bluetooth to the next word has to go with it, or the sentence would
  // read "both opened and WLAN".
  expect(tip).toContain('均已打开WLAN')
  expect(tip).not.toContain('蓝牙')
  vi.restoreAllMocks()
  // The locale is kept outside the test, and the patterns of the table above are English.
  await setLocale('en_US')
})

const FOUND = { id: '61314232', deviceId: '61314232', deviceName: 'Stand-in T1', deviceType: DeviceType.PHONE }
const record: DeviceRecord = { deviceType: DeviceType.PHONE, connectFlag: BLE, ble: FOUND }

let ground: Ground
beforeEach(async () => {
  ground = await startGround()
  // The count lives in a module and outlasts a test. Called without an id, this sets it back to 0.
  setReConnectCount()
  ConnectionStore.setBleDevicesList([FOUND])
})
afterEach(() => ground.close())

// The count goes 1 with the first failure, 2 with the retry and 3 with the second failure. As 3 is
// not below the limit of 2, the device is given up and the count returns to 0. The next failure
// makes it 1 again, which allows another retry.
test('a device is tried once more, then given up, and may then be tried anew', async () => {
  ground.service.tell('connect', { error: -10_002 }, { error: -10_002 })
  countFailure(record)
  expect(await connectAgain(record)).toBe(true)
  countFailure(record)
  expect(await connectAgain(record)).toBe(false)
  // Being given up must send nothing, so the requests are counted before the last retry adds its
  // own.
  expect(ground.service.requests.filter(({ event }) => event === 'connect')).toHaveLength(1)
  countFailure(record)
  expect(await connectAgain(record)).toBe(true)
})

test('a device that is no longer found is not tried', async () => {
  ConnectionStore.setBleDevicesList([])
  expect(await connectAgain(record)).toBe(false)
  // A record of a scan holds no device under ble, so there is nothing to look up.
  expect(await connectAgain({ connectFlag: SCAN })).toBe(false)
  expect(ground.service.requests).toEqual([])
})
