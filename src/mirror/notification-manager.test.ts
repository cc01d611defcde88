/*
 * Clicks notifications on a fake phone whose calls all land in `done`, so one array shows both
 * what was called and in which order. Fake timers separate the two delays, 100 ms for the restore
 * and 1000 ms for the message.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { NotificationManager } from './notification-manager'

const done: string[] = []
const phone = {
  quorScreenServer: { runningStatus: 'STOPPED', notifyRestore: () => done.push('restore') },
  sendMessage: (text: string) => done.push(text),
  quorScreenCheckAuthority: () => done.push('authority'),
}
const connect = (device: typeof phone | undefined) =>
  vi.spyOn(MobileDeviceManager, 'getMobileDevice').mockReturnValue(device as never)

beforeEach(() => {
  vi.useFakeTimers()
  // Emptied in place, because the fake phone's functions hold on to this array.
  done.length = 0
})
afterEach(() => void vi.useRealTimers())

test('a click while mirroring is stopped starts it first', () => {
  connect(phone)
  NotificationManager.launchMirrorScreen('7')
  vi.advanceTimersByTime(999)
  expect(done).toEqual(['authority', 'restore'])
  vi.advanceTimersByTime(1)
  expect(done.at(-1)).toBe('PC_CLICK_NOTIFICATION:7')
})

test('while it runs the phone is told at once, and without a phone nobody', () => {
  connect({ ...phone, quorScreenServer: { ...phone.quorScreenServer, runningStatus: 'STARTED' } })
  NotificationManager.launchMirrorScreen('7')
  expect(done).toEqual(['PC_CLICK_NOTIFICATION:7'])
  connect(undefined)
  NotificationManager.launchMirrorScreen('8')
  vi.runAllTimers()
  // The 'restore' is the first click's: its timer was still pending and kept its own phone.
  expect(done).toEqual(['PC_CLICK_NOTIFICATION:7', 'restore'])
})
