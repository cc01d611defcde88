/*
 * Runs both limiters with their default waits on a fake clock, which starts afresh for each case.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { debounceFun, throttleFun } from './rate-limits'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test.each([
  ['throttle', throttleFun, [0, 2100]],
  ['debounce', debounceFun, [500, 2000, 2900]],
] as const)('a %s thins out calls at 0, 1500, 2100 and 2400 ms', (_, limit, expected) => {
  const start = Date.now()
  const runs: number[] = []
  const call = limit(() => void runs.push(Date.now() - start))
  for (const pause of [1500, 600, 300, 5000]) {
    call()
    vi.advanceTimersByTime(pause)
  }
  // Throttle drops 1500 and 2400, both within 2000 ms of a run. Debounce's call at 2400 replaces
  // the timer set at 2100.
  expect(runs).toEqual(expected)
})
