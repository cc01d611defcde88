/** The timer of the web build. */
import { beforeEach, expect, test, vi } from 'vitest'
import type { OutsideAccount } from '../common/records'
import { OutsideCalendarClient, type ClientHost } from './outside-calendar-client'

vi.mock('@/base/common/build', async (original) => ({ ...(await original()), isWeb: true }))

const HOUR_MS = 3_600_000

class FailingClient extends OutsideCalendarClient {
  httpStatus = 503
  getCalendars = vi.fn(() => Promise.reject(this.refused(this.httpStatus)))
  getEvents = vi.fn()
}

function started(fields: Partial<OutsideAccount>) {
  const client = new FailingClient(
    { _id: 1, account: 'ann', source: 'caldav', syncURL: '', ...fields },
    {} as ClientHost,
  )
  client.init()
  return client
}

beforeEach(() => void vi.useFakeTimers())

test.each([
  [{}, 1, 5],
  [{ frequency: -1 }, 1, 1],
  [{ frequency: 3600, lastSyncTime: 1 }, 0, 1],
  [{ status: 1 }, 0, 0],
])(
  '%j syncs %i times at once, and %i times within an hour, whether or not that fails',
  async (fields, atOnce, inHour) => {
    const client = started(fields)
    await vi.advanceTimersByTimeAsync(1000)
    expect(client.getCalendars).toHaveBeenCalledTimes(atOnce)
    await vi.advanceTimersByTimeAsync(HOUR_MS)
    expect(client.getCalendars).toHaveBeenCalledTimes(inHour)
  },
)

test('refused credentials end the timer', async () => {
  const client = started({ frequency: 60 })
  await vi.advanceTimersByTimeAsync(60_000)
  client.httpStatus = 401
  await vi.advanceTimersByTimeAsync(HOUR_MS)
  expect(client.getCalendars).toHaveBeenCalledTimes(3)
  expect(client.account.status).toBe(1)
})

test('a manual or deleted account leaves no timer behind', () => {
  const before = vi.getTimerCount()
  started({}).reset(-1)
  const deleted = started({})
  deleted.end()
  deleted.reset(900)
  expect(vi.getTimerCount()).toBe(before)
})
