/** The desktop's operations for screens, with the real database and the cloud stand-in behind them. */
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { settings } from '@/base/common/settings'
import { calendarCache as cache } from './cache/calendar-cache'
import { pullDataToLocal, pullGuidDataToLocal } from './cache/reload'
import { calendarApi as api } from './calendar-api'
import { tellSyncService } from './database'
import { getWeatherList } from './day-services'

/**
 * Vitest moves `vi.mock` above the imports, so what the factories use must exist even earlier.
 * `vi.hoisted` provides that, and it has to load its modules dynamically, as the static imports
 * haven't run yet.
 */
const { cloud, file, callDao } = await vi.hoisted(async () => ({
  cloud: await (await import('../../stand-ins/cloud.ts')).startCloud(),
  ...(await vi.importActual<{ testCalendar(): TestCalendar }>('./testing/main/calendar')).testCalendar(),
}))
// Database calls reach the test database, while `tellSyncService` only records its calls for
// `commands`.
vi.mock('./database', () => ({ callDao, tellSyncService: vi.fn() }))
vi.mock('@/data/api-config', () => ({
  ApiConfig: { getInstance: () => ({ currentRuntimeConfig: { calendarApiUrl: cloud.url } }) },
}))

/** As `testing/main/calendar.ts` has it. Pages can't see its types, which are Node's. */
interface TestCalendar {
  file: { exec(sql: string): void }
  callDao(name: string, argument?: unknown): Promise<unknown>
}

const HOUR = 3_600_000
const DAY = 24 * HOUR
/**
 * Months count from 0, so this is 9 January 2090 at 9:00 local time.
 */
const START = new Date(2090, 0, 9, 9).getTime()
/**
 * From midnight on 9 January to 9:00 on 15 January. Occurrences 30 or 400 days after `START`
 * therefore fall outside.
 */
const WEEK = [START - 9 * HOUR, START + 6 * DAY] as const

/**
 * The first argument of each call since `beforeEach` cleared the mock, in order.
 */
const commands = () => vi.mocked(tellSyncService).mock.calls.map(([cmd]) => cmd)
/**
 * Finds a calendar by account name or by display name, since some tests know one and some the
 * other.
 */
const calendarOf = async (name: string) =>
  (await api.queryCalendars()).data!.find(({ accountName, displayName }) => [accountName, displayName].includes(name))!

/**
 * The start is 999 ms past the full second, which storing has to cut off. The returned event keeps
 * the uncut time; only its id comes from the database.
 */
async function addEvent(title: string, calendar = 'Local account', fields = {}) {
  const { id: calendarId } = await calendarOf(calendar)
  const event = { calendarId, title, dtStart: START + 999, dtEnd: START + HOUR, allDay: false, ...fields }
  expect(await api.createEvent(event)).toMatchObject({ success: true })
  // `createEvent` isn't asked for the id. This relies on the newest event being the last row of
  // `queryEvents`.
  return { ...event, id: (await api.queryEvents()).data!.at(-1)!.id! }
}

/** Only another program fills this table. */
function addOccurrences(id: unknown, ...starts: number[]) {
  // Each occurrence lasts an hour. Two starts give two bracketed rows, joined by a comma into one
  // statement.
  const rows = starts.map((start) => `(${id}, ${start}, ${start + HOUR})`)
  file.exec(`INSERT INTO Instances (event_id, "begin", "end") VALUES ${rows.join()}`)
}

beforeEach(() => {
  // Calendars aren't deleted here, so one that a test adds may still be there in the next.
  file.exec('DELETE FROM Events; DELETE FROM Sync WHERE dataClass = 20')
  vi.clearAllMocks()
})
afterAll(() => cloud.stop())

test('an event is stored in whole seconds, changed and deleted, and the sync service hears of each write', async () => {
  const event = await addEvent('Lunch', 'Local account', { rule: 'FREQ=DAILY', reminderList: [{ minutes: 5 }] })
  await api.updateEvent({ ...event, title: 'Brunch' })
  const { id, calendarId } = event
  const detail = { id, calendarId, title: 'Brunch', dtStart: START, reminderList: [{ minutes: 5 }] }
  expect((await api.getEventDetail(id)).data).toMatchObject(detail)
  // An end before the start is refused, and the list of commands below shows that the sync service
  // hears nothing of it.
  expect(await api.updateEvent({ ...event, dtEnd: START - HOUR })).toMatchObject({ success: false })

  await api.deleteChildEvent(id, START + DAY)
  await api.updateChildEvent({ ...event, title: 'Late' }, START + 2 * DAY)
  expect((await api.queryEventsByIds([id])).data).toMatchObject([{ id, title: 'Brunch' }])
  // The series, the cancelled second day and the changed third day: each exception is a row of its
  // own, and the series keeps its title.
  expect(await api.getCalendarEvents()).toHaveLength(3)
  // Four commands for the four writes that succeeded. Both exceptions count as additions because
  // they add rows.
  expect(commands()).toEqual(['ADD_CALLENDAR', 'SAVE_CALLENDAR', 'ADD_CALLENDAR', 'ADD_CALLENDAR'])

  expect(await api.deleteEvent(id)).toMatchObject({ success: true })
  expect((await api.getEventDetail(id)).data).toBeUndefined()
})

test('a day that is deleted before its series is uploaded stays away when the series gets its cloud id', async () => {
  await addEvent('Lunch', 'Local account', { rule: 'FREQ=DAILY;COUNT=3' })
  // `addEvent` writes through the api, past the cache, so the cache has to be filled before it can
  // show the series.
  await pullDataToLocal()
  const shown = () => cache.getMonthEventsByTimeRange(...WEEK).data.listEvents
  cache.deleteChildEvent(shown()[1]!)
  // A temporary id is a string, a stored one a number. Both the series and the cancellation must
  // be stored first, because `pullGuidDataToLocal` returns without reading while a waiting event
  // still has a local id.
  await expect.poll(() => cache.events.map(({ id }) => typeof id)).toEqual(['number', 'number'])
  // Plays the part of the upload: a row with `_id` 7 gets the cloud id 9007.
  file.exec('UPDATE Sync SET guid = 9000 + _id')
  await pullGuidDataToLocal()
  // Days counted from `START`. Day 1 would return here if the cancellation no longer found its
  // series under the new id.
  expect(shown().map(({ dtStart }) => (dtStart - START) / DAY)).toEqual([0, 2])
})

test('a day and its series are deleted from a view that still knows them by the id from before they were stored', async () => {
  const { id: calendarId } = await calendarOf('Local account')
  await pullDataToLocal()
  const rule = 'FREQ=DAILY;COUNT=3'
  await cache.createEvent({ calendarId, title: 'Lunch', dtStart: START, dtEnd: START + HOUR, rule })
  const shown = () => cache.getMonthEventsByTimeRange(...WEEK).data.listEvents
  // Storing waits for a timer, so this occurrence is taken while it still has the temporary id,
  // and it keeps that id to the end of the test.
  const [day] = shown()
  await expect.poll(() => typeof cache.events[0]!.id).toBe('number')
  // The cached id is a number by now, so the old one has to be matched by `localId`, or else by
  // the database.
  cache.deleteChildEvent(day!)
  await expect.poll(() => shown().length).toBe(2)
  // An occurrence carries the id of its series, so this deletes all that is left: two days become
  // none, and the cancellation goes too.
  cache.deleteEvent(day!)
  await expect.poll(() => shown().length).toBe(0)
})

test('a calendar is added, renamed and hidden, and tells whether it has events', async () => {
  await api.insertCalendars({ displayName: 'Old', color: -1 })
  const id = (await calendarOf('Old')).id!
  const hasEvents = async () => (await api.getEventsByCalendarId(id)).data.isExistEvents
  const visible = async () => (await api.queryVisibleCalendars()).data.find((calendar) => calendar.id === id)
  expect(await hasEvents()).toBe(false)
  await addEvent('Swim', 'Old')
  // Only `_id` identifies the calendar here; `id` isn't passed.
  await api.updateCalendars({ _id: id, displayName: 'New', color: -2 })
  expect([await hasEvents(), await visible()]).toMatchObject([true, { displayName: 'New' }])
  await api.setCalendarVisible(id, 0)
  expect(await visible()).toBeUndefined()
})

test('month, week and search read the stored occurrences; a countdown stands apart, once', async () => {
  // Read once while there are no events, so the same query below also has to show what is added
  // after it.
  await api.getMonthEventsByTimeRange(...WEEK)
  const lunch = await addEvent('Lunch')
  // Three occurrences, of which the week holds the first two.
  addOccurrences(lunch.id, START, START + DAY, START + 30 * DAY)
  // Of the countdown's two dates only the one on day 2 lies in the week, so it is listed once, and
  // under `listMatter` instead of among the events.
  addOccurrences((await addEvent('Exam', 'Quor Days Matter')).id, START + 2 * DAY, START + 400 * DAY)

  const listMatter = [{ title: 'Exam', dtStart: START + 2 * DAY }]
  const lunches = [START, START + DAY].map((dtStart) => ({ title: 'Lunch', dtStart, eventColor: '#7ea9ff' }))
  expect((await api.getMonthEventsByTimeRange(...WEEK)).data).toMatchObject({ listEvents: lunches, listMatter })
  expect((await api.getWeekEventsByTimeRange(...WEEK)).data).toMatchObject({ dailyEvents: lunches, listMatter })
  // The search ignores case, and it finds two occurrences because the third lies outside the
  // range.
  expect((await api.getEventsByTitle('lun', ...WEEK)).data).toHaveLength(2)
  // The second day is found by its own start, yet still tells when its series began.
  expect((await api.getEventsByIdAndTime(lunch.id, START + DAY)).data).toMatchObject({ originalDtStart: START })
})

test('the weather and the work days come from their services', async () => {
  location.href = cloud.url
  settings.servers.WORKDAY_SERVICE_URL = cloud.url
  expect((await getWeatherList({ x: 114, y: 22 }))?.daily).toHaveLength(14)
  expect(await api.getRestInfo()).toMatchObject({ yearList: ['2026'], workDayList: ['0104', '0214', '0228'] })
})
