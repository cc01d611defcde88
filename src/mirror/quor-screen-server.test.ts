/*
 * Drives whole connections against `hub`, which stands in for the helper programs and records
 * starts, running programs, messages and toasts. Each test connects a device, lets `mirror` ask
 * for the program, and moves the fake clock past the delays under test. The hub is reset after
 * each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { connectDevice, hub } from './testing/hub'
import { t } from '@/base/texts'
import type { MobileDevice } from '@/connection/device/mobile-device'
import { DeviceType } from '@/protocol/common/vocabulary'

const PROGRAM = 'quorScreenphone'

vi.useFakeTimers()
afterEach(hub.reset)

/**
 * `open` only sets a timer, so the clock has to move before anything starts. The default of 500 ms
 * is exactly that delay.
 */
async function mirror(mobileDevice: MobileDevice, waitMs = 500) {
  mobileDevice.screenCheckAuthority()
  await mobileDevice.quorScreenServer.open(mobileDevice)
  await vi.advanceTimersByTimeAsync(waitMs)
}

test('starts one program, tells it the device, and ends it with the device', async () => {
  const phone = connectDevice()
  await mirror(phone)
  // The program is already running, so this second request must not add a start.
  await mirror(phone)
  expect([hub.starts, phone.quorScreenServer.runningStatus]).toEqual([[PROGRAM], 'STARTED'])
  expect(hub.told('on_updata_mobile_device_id')).toEqual([{ mobileDeviceId: 'app-phone' }])

  phone.closeConnection()
  await vi.advanceTimersByTimeAsync(1000)
  expect([hub.told('on_disconnect').length, hub.running.size, hub.toasts]).toEqual([1, 0, []])
})

test.each(['are missing', 'stay silent'] as const)(
  'when programs %s it says so, and can try again',
  async (programs) => {
    hub.programs = programs
    const phone = connectDevice()
    // The first 500 ms are the delay before the start; the rest outlasts the wait for a program
    // that never connects.
    await mirror(phone, 15_500)
    expect([phone.quorScreenServer.runningStatus, hub.running.size]).toEqual(['STOPPED', 0])
    expect(hub.toasts).toEqual([t('home.mirror-start-failed')])
    hub.programs = 'connect'
    await mirror(phone)
    expect(phone.quorScreenServer.runningStatus).toBe('STARTED')
  },
)

// At 100 ms the start is still due and its timer must be cleared. At 2000 ms the program has been
// launched for 1500 ms without connecting, and its failed start must not be reported.
test.each([
  ['before the start', 100],
  ['while the program is silent', 2000],
])('a device that goes %s leaves no program and no complaint', async (_when, waitMs) => {
  hub.programs = 'stay silent'
  const phone = connectDevice()
  await mirror(phone, waitMs)
  phone.closeConnection()
  await vi.advanceTimersByTimeAsync(1000)
  expect([hub.running.size, hub.toasts, vi.getTimerCount()]).toEqual([0, [], 0])
})

test('closing the mirror window disconnects the phone, and is no crash', async () => {
  const phone = connectDevice()
  await mirror(phone)
  hub.write(PROGRAM, 'close:', { msgId: 'id' })
  // The close message has already moved the program to 'ending', so its exit isn't taken for a
  // crash.
  hub.end(PROGRAM)
  expect(phone.ws!.send).toHaveBeenLastCalledWith('close')
  expect(hub.toasts).toEqual([])
})

test('on a switch to USB the next connection takes the running program over', async () => {
  const overNetwork = connectDevice(DeviceType.PHONE, { inSwitchingScanToUsb: true })
  await mirror(overNetwork)
  overNetwork.closeConnection()
  const overUsb = connectDevice(DeviceType.PHONE, { currentUsbIsSwitchByScanFlag: true })
  // Twice the 30 s for which a program is kept without a device, which shows that the takeover has
  // cleared that timer.
  await mirror(overUsb, 60_000)
  expect([hub.starts.length, hub.running.size, overUsb.quorScreenServer.runningStatus]).toEqual([1, 1, 'STARTED'])

  void overUsb.quorScreenServer.close('phone')
  await vi.advanceTimersByTimeAsync(1000)
  // The switch flag is still set, but this is no longer the connection's first request, so a
  // program does start.
  await mirror(overUsb)
  expect([hub.starts.length, hub.toasts]).toEqual([2, []])
})

test('a switch that never ends leaves no program behind', async () => {
  const phone = connectDevice(DeviceType.PHONE, { inSwitchingScanToUsb: true })
  await mirror(phone)
  phone.closeConnection()
  // Just past the 30 s after which a kept program is released.
  await vi.advanceTimersByTimeAsync(31_000)
  expect(hub.running.size).toBe(0)
})

test('a phone that is back at once gets a new program, which the old close does not kill', async () => {
  const first = connectDevice()
  await mirror(first)
  first.closeConnection()
  // Connects while the first program is still ending. The new start waits for that end, hence two
  // starts and one running program.
  const second = connectDevice()
  await mirror(second, 5000)
  expect([hub.starts.length, hub.running.size, second.quorScreenServer.runningStatus]).toEqual([2, 1, 'STARTED'])
})
