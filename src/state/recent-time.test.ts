import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useCommonStore } from './common-store'
import { formatRecentTime } from './recent-time'

beforeEach(() => void vi.useFakeTimers({ now: new Date(2024, 11, 31, 12) }))
afterEach(() => void vi.useRealTimers())

test.each([
  [new Date(2024, 11, 31, 9, 5), false, '今天  09:05'],
  [new Date(2024, 11, 31, 9, 5), true, '今天  上午9:05'],
  [new Date(2024, 11, 31, 12, 5), true, '今天  下午  0:05'],
  [new Date(2024, 1, 3, 23, 59), false, '2月3日  23:59'],
  [new Date(2025, 0, 1, 8), false, '2025年1月1日  08:00'],
])('%s, with 12 hours: %s', (time, isHour12, text) => {
  useCommonStore().SET_DATA({ key: 'hour12', value: isHour12 })
  expect(formatRecentTime(time.getTime())).toBe(text)
})
