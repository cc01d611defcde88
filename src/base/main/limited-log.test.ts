import { afterEach, expect, test, vi } from 'vitest'
import type { Logger } from '../common/log'
import { limitedLog } from './limited-log'

afterEach(() => vi.useRealTimers())

test('a flood of lines leaves room for older ones, and a later line tells how many are missing', () => {
  vi.useFakeTimers()
  const lines: string[] = []
  const keep = (line: unknown) => void lines.push(String(line))
  globalThis.__log = { info: keep, error: keep } satisfies Logger
  const log = limitedLog(1000)
  for (let sent = 0; sent < 50; sent++) log('x'.repeat(100))
  expect(lines).toHaveLength(10)
  vi.advanceTimersByTime(1000)
  log('after the flood')
  expect(lines.slice(10)).toEqual(['40 lines are left out here: too many came', 'after the flood'])
})
