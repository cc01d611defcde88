/*
 * Drives the polling of `onClockChange` with fake timers and a stubbed `TZ`, and checks what its
 * listener is told.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { ClockChange, onClockChange } from './system-clock'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

test('a clock that is set and another time zone are told once each', () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'Date', 'performance'] })
  vi.stubEnv('TZ', 'Europe/Berlin')
  const told: ClockChange[] = []
  const stop = onClockChange((change) => told.push(change), 1000)
  vi.advanceTimersByTime(3000)
  expect(told).toEqual([])
  // Moves only `Date`: the lead grows by 60,000 ms, over the tolerance of 1000, at one check.
  vi.setSystemTime(Date.now() + 60_000)
  vi.advanceTimersByTime(2000)
  vi.stubEnv('TZ', 'Asia/Shanghai')
  vi.advanceTimersByTime(2000)
  expect(told).toEqual([ClockChange.TIME, ClockChange.ZONE])
  stop()
})
