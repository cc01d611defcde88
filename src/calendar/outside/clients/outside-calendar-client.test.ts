/** The timer of the web build. */
import { beforeEach, expect, test, vi } from 'vitest'
import type { OutsideAccount } from '../common/records'
import { CaldavClient } from './caldav-client'
import { ExchangeClient } from './exchange-client'
import { OutsideCalendarClient, type ClientHost } from './outside-calendar-client'

// Without this, `init` returns before it sets a timer, and `syncByAccount` asks the sync service
// instead of the client.
vi.mock('@/base/common/build', async (original) => ({ ...(await original()), isWeb: true }))

const HOUR_MS = 3_600_000
/**
 * `isLogin` is enough as long as the syncs fail at the calendars. One that got further would need
 * more of the tables.
 */
const host = { tables: { isLogin: async () => true } } as unknown as ClientHost

/**
 * `httpStatus` is read at each call, so a test can turn a passing failure into a refusal while the
 * timer runs.
 */
class FailingClient extends OutsideCalendarClient {
  httpStatus = 503
  getCalendars = vi.fn(() => Promise.reject(this.refused(this.httpStatus)))
  getEvents = vi.fn()
}

function started(fields: Partial<OutsideAccount>) {
  const client = new FailingClient({ _id: 1, account: 'ann', source: 'caldav', syncURL: '', ...fields }, host)
  client.init()
  return client
}

beforeEach(() => void vi.useFakeTimers())

// The second count includes the first. Without a frequency there are the first run and four
// default periods. -1 is truthy, so the default doesn't replace it, and no interval is set. After
// an earlier sync the start waits 30 to 900 seconds, so a period of 3600 ends later than the hour
// that is watched.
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
  // The runs at 0 and 60 seconds met 503 and kept the timer. The one at 120 seconds meets 401 and
  // ends it, which makes three.
  client.httpStatus = 401
  await vi.advanceTimersByTimeAsync(HOUR_MS)
  expect(client.getCalendars).toHaveBeenCalledTimes(3)
  expect(client.account.status).toBe(1)
})

test.each([undefined, 1])(
  'a CalDAV server that is down at first is asked again (last sync: %s)',
  async (lastSyncTime) => {
    // A body can be read only once, so each call gets a new `Response`. Its HTTP status is 200,
    // and the 503 stands in the JSON.
    const relay = vi.fn(() => Promise.resolve(new Response('{"code":503}')))
    vi.stubGlobal('fetch', relay)
    const client = new CaldavClient({ _id: 1, account: 'ann', source: 'caldav', syncURL: '', lastSyncTime }, host)
    await vi.advanceTimersByTimeAsync(1000)
    expect(relay).toHaveBeenCalledOnce()
    await vi.advanceTimersByTimeAsync(HOUR_MS)
    expect(relay.mock.calls.length).toBeGreaterThan(3)
    client.end()
    vi.unstubAllGlobals()
  },
)

test('a manual or deleted account leaves no timer behind', () => {
  const before = vi.getTimerCount()
  started({}).reset(-1)
  const deleted = started({})
  deleted.end()
  // `reset` goes through `init`, which must not start an ended client again.
  deleted.reset(900)
  expect(vi.getTimerCount()).toBe(before)
})

test('no reply leads the credentials from an encrypted connection to a plain one', async () => {
  vi.useRealTimers()
  const asked: string[] = []
  const answer = (url: string) => {
    if (url.endsWith('/first')) return { value: [], '@odata.nextLink': 'http://graph.example/second' }
    const home = '<d:calendar-home-set><d:href>http://user.example/home/</d:href></d:calendar-home-set>'
    return { code: 207, data: `<d:multistatus xmlns:d="DAV:">${home}</d:multistatus>` }
  }
  vi.stubGlobal('fetch', (url: string, { body }: { body?: string }) => {
    asked.push(body ? JSON.parse(body).url : url)
    return Promise.resolve(new Response(JSON.stringify(answer(url))))
  })
  // Status 1 keeps `init` from setting a timer that would sync beside the two direct calls.
  const account = { _id: 1, account: 'ann', syncURL: 'https://dav.example', status: 1 }
  await new ExchangeClient({ ...account, source: 'exchange' }, host).getData('https://graph.example/first')
  await new CaldavClient({ ...account, source: 'caldav' }, host).getCalendars()
  expect(asked).toContain('https://user.example/home/')
  expect(asked.filter((url) => url.startsWith('http:'))).toEqual([])
  vi.unstubAllGlobals()
})
