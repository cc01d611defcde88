/*
 * Tests the timed delivery of queued events against a bridge that answers at once from an array.
 * `calls` keeps the names of the bridge functions in order, and fake timers replace the two-minute
 * waits. The module under test holds its timer beyond a single test, so the first test runs on
 * until an empty batch clears it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useAnalyticsClient } from '@/analytics/client'
import { memoryBackend, Storage, setStorageBackend } from '@/base/common/storage'
import { useCommonStore } from '@/state/common-store'
import { startBatchBuriedPointReport } from './report-queue'

const BATCH_MS = 120_000

let queue: { _id: number }[]
const calls: string[] = []

vi.mock('@/base/bridge', () => ({
  hybridBridge(name: string, _data: unknown, answer: (rows?: unknown) => void) {
    calls.push(name)
    // `splice(0)` hands over the rows and empties the queue in one step, so the next request gets
    // an empty array.
    answer(name === 'getReportList' ? queue.splice(0) : undefined)
  },
}))

beforeEach(() => {
  vi.useFakeTimers()
  setStorageBackend(memoryBackend({ reportGameSwitch: '1' }))
  calls.length = 0
  queue = [{ _id: 1 }]
})
afterEach(() => void vi.useRealTimers())

test('events are delivered batch by batch, by one timer, and only while there is a network', () => {
  const batchReport = vi.fn()
  useAnalyticsClient({ send() {}, batchReport })
  startBatchBuriedPointReport()
  startBatchBuriedPointReport()
  useCommonStore().SET_NET_STATUS(false)
  vi.advanceTimersByTime(BATCH_MS)
  expect(calls).toEqual([])
  useCommonStore().SET_NET_STATUS(true)
  // Five intervals, yet three calls: the first tick fetches and deletes the row, the second finds
  // nothing and stops the timer, and the other three pass without one.
  vi.advanceTimersByTime(5 * BATCH_MS)
  expect(calls).toEqual(['getReportList', 'batchDeleteReportStaus', 'getReportList'])
  expect(batchReport.mock.calls).toEqual([[[{ _id: 1 }]]])
})

test('while the analytics switch is off the queue is left alone', () => {
  Storage.setItem('reportGameSwitch', 0)
  startBatchBuriedPointReport()
  vi.advanceTimersByTime(BATCH_MS)
  expect(calls).toEqual([])
})
