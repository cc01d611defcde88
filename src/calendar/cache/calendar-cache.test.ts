/** The desktop's cache and operations, over a database that answers as it is told. */
import { beforeEach, expect, test, vi } from 'vitest'
import { sleep } from '@/base/common/sleep'
import { showToast } from '@/ui-kit/feedback/message'
import { calendarApi } from '../calendar-api'
import type { WriteReply } from '../common/database-operations'
import type { EventRecord } from '../common/records'
import { callDao, tellSyncService } from '../database'
import { cachedLists } from './cached-lists'
import { calendarCache as cache } from './calendar-cache'
import { pullDataToLocal, pullGuidDataToLocal } from './reload'

// Vitest moves these mocks above the imports, so the cache is loaded with the fake database and
// toast.
vi.mock('../database', () => ({ callDao: vi.fn(), tellSyncService: vi.fn() }))
vi.mock('@/ui-kit/feedback/message', () => ({ showToast: vi.fn() }))

const HOUR = 3_600_000
const DAY = 24 * HOUR
const START = new Date(2030, 0, 7, 9).getTime()

/**
 * The guid is '90' and the id, so an exception names series 1 by originalSyncId '901'.
 */
const stored = (id: number, fields: Partial<EventRecord> = {}): EventRecord => ({
  ...{ id, _id: id, guid: `90${id}`, calendarId: 1, title: `Event ${id}`, dtStart: START, dtEnd: START + HOUR },
  ...fields,
})
/**
 * A series has no end of its own, only a rule and the duration of each occurrence, here one hour.
 */
const daily = (id: number, fields?: Partial<EventRecord>) =>
  stored(id, { rule: 'FREQ=DAILY', dtEnd: null, duration: 'P3600S', ...fields })
/**
 * The last millisecond is left out: three days from START hold the occurrences of days 0, 1 and 2,
 * but not that of day 3.
 */
const range = (days: number, from = START) => cache.getMonthEventsByTimeRange(from, from + days * DAY - 1).data
/**
 * Writes an event as id@day, counted from START. Rounding absorbs the hour that a change to summer
 * time adds or takes.
 */
const daysOf = (events: EventRecord[]) =>
  events.map(({ id, dtStart }) => `${id}@${Math.round((dtStart - START) / DAY)}`)

beforeEach(() => {
  vi.useFakeTimers({ now: START })
  // Also drops the answers set by the test before, so the database gives undefined unless a test
  // says otherwise.
  vi.resetAllMocks()
  cache.calendars = [
    { id: 1, accountName: 'Local account', visible: 1, color: -1159088 },
    { id: 2, accountName: 'Quor custom', visible: 0 },
    { id: 3, accountName: 'veveruri', visible: 1 },
    { id: 4, accountName: 'Quor Days Matter', visible: 1 },
  ]
  cache.events = []
})

test('events show with their calendar, and not at all when that is hidden or unknown', () => {
  cache.events = [
    stored(1, { reminderList: 'rubbish', location: 'Harbour' }),
    stored(2, { calendarId: 2 }),
    stored(3, { calendarId: 99 }),
    stored(4, { calendarId: 99, noteGuid: 'note' }),
  ]
  // The colour is a signed number: -1159088 + 2^24 is 15618128, or ee5050 in hex. Event 4 has an
  // unknown calendar too, but its noteGuid puts it under the notes' calendar, read-only.
  expect(range(1).listEvents).toMatchObject([
    { id: 1, eventColor: '#ee5050', editable: true, reminderList: [] },
    { id: 4, accountName: 'veveruri', editable: false },
  ])
  // The search covers the location as well: no title contains 'Harb'.
  expect(cache.getEventsByTitle('Harb', START, START + DAY).data).toHaveLength(1)
})

test('exceptions replace the occurrences of their series', () => {
  cache.events = [
    daily(1, { exdate: [String(START + 3 * DAY)] }),
    daily(2, { originalSyncId: '901', originalInstanceTime: START, eventStatus: 2 }),
    stored(3, {
      originalSyncId: '901',
      originalInstanceTime: START + DAY,
      dtStart: START + 9 * DAY,
      dtEnd: START + 10 * DAY,
    }),
  ]
  // Of days 0 to 4, day 0 is cancelled by event 2, day 1 has moved away with event 3, and day 3 is
  // in exdate.
  expect(daysOf(range(5).listEvents)).toEqual(['1@2', '1@4'])
  // The moved occurrence shows on its new day, next to the one that the series has there anyway.
  expect(daysOf(range(1, START + 9 * DAY).listEvents)).toEqual(['1@9', '3@9'])
})

test('an occurrence that began before the range and still runs is in it', () => {
  cache.events = [daily(1, { rule: 'FREQ=YEARLY', duration: 'P10D' })]
  // The second occurrence begins on day 365 and lasts ten days, so it still runs on day 370.
  expect(daysOf(range(1, START + 370 * DAY).listEvents)).toEqual(['1@365'])
})

test('a countdown lists its occurrences in the range and the next one', () => {
  cache.events = [daily(1, { calendarId: 4, rule: 'FREQ=WEEKLY' })]
  // Eight days hold the occurrences of days 0 and 7; day 14 is the next one after the range.
  // Countdowns stay out of the ordinary list.
  expect([range(8).listEvents, daysOf(range(8).listMatter)]).toEqual([[], ['1@0', '1@7', '1@14']])
})

test('a new series shows at once, and is stored with its end; a change before it has a row follows it', async () => {
  const event = stored(0, { rule: 'FREQ=DAILY' })
  await cache.createEvent(event)
  expect(cache.events).toMatchObject([
    { duration: 'P3600S', dtEnd: undefined, id: expect.stringMatching(/_pc_event$/) },
  ])
  // The event is changed under its temporary id, before anything has been sent to the database.
  await cache.updateEvent({ ...range(1).listEvents[0]!, title: 'Early' })
  expect(callDao).not.toHaveBeenCalled()
  await vi.runAllTimersAsync()
  const writes = vi.mocked(callDao).mock.calls.filter(([name]) => !name.startsWith('query'))
  const { id } = cache.events[0]!
  // The insertion must come before the change, and under the same id. It carries the end, which
  // the listed series has given up for a duration.
  expect(writes).toMatchObject([
    ['insertEvent', { id, dtEnd: START + HOUR }],
    ['updateEvent', { eventItem: { id, title: 'Early' } }],
  ])
})

test('deleting a changed occurrence cancels it; deleting the series takes that along', async () => {
  cache.events = [daily(1), daily(2, { guid: '0' })]
  await cache.updateChildEvent({ ...range(1).listEvents[0]!, title: 'Moved' }, START)
  expect(range(1).listEvents.map(({ title }) => title)).toEqual(['Event 2', 'Moved'])
  // Cancelling the changed occurrence must not bring back the original one of that day.
  cache.deleteEvent(range(1).listEvents[1]!)
  expect(daysOf(range(1).listEvents)).toEqual(['2@0'])
  cache.deleteEvent(daily(1))
  // The series goes together with its exception; the other series, with guid '0', is untouched.
  expect(cache.events).toMatchObject([{ id: 2 }])
})

test('a cancelled occurrence is gone at once', () => {
  cache.events = [daily(1)]
  // The id is accepted as text and as a number.
  cache.deleteChildEvent(cache.getEventsByIdAndTime('1', START + DAY).data!)
  expect(daysOf(range(3).listEvents)).toEqual(['1@0', '1@2'])
  expect(cache.getEventsByIdAndTime(1, START + DAY).data).toBeUndefined()
})

test.each([
  ['is cancelled whose series the database has stored since', '1_pc_event', ['1_pc_event']],
  ['goes without a trace whose series was deleted elsewhere', 1, []],
])('from a dialog that is open meanwhile, a day %s', async (_, id, cancelled) => {
  cache.events = [daily(1, { id })]
  const [opened] = range(1).listEvents
  // Stands for a reload that takes the series out of the list while the dialog still holds its
  // occurrence.
  cache.events = [daily(2)]
  expect(cache.deleteChildEvent(opened!)).toMatchObject({ success: true })
  await vi.runAllTimersAsync()
  const writes = vi.mocked(callDao).mock.calls.filter(([name]) => name === 'deleteChildEvent')
  // With a temporary id the deletion is still written, since the series may have got a row under
  // another id. With a row's id nothing is written, yet both count as a success.
  expect(writes.map(([, occurrence]) => (occurrence as { eventId: unknown }).eventId)).toEqual(cancelled)
})

test('a new event may go into the named calendars, and the outside ones that can be written', () => {
  cache.calendars = [{ id: 1, displayName: 'Own' }, { id: 2 }]
  const calendars = [0, 1].map((canEdit) => ({ displayName: `Outside ${canEdit}`, canEdit }))
  vi.spyOn(cachedLists, 'caldavData', 'get').mockReturnValueOnce({ calendars } as never)
  // Calendar 2 has no name and 'Outside 0' can't be written, so neither is offered.
  expect(cache.queryCalendarsAndCalDav().data.map(({ displayName }) => displayName)).toEqual(['Own', 'Outside 1'])
})

test('a change that the database has not stored is reported and taken back', async () => {
  // The insertion gets undefined, which counts as not stored. The reading that follows replaces
  // the list with what the database has.
  vi.mocked(callDao).mockImplementation(async (...[name]) => (name === 'queryCalendars' ? [{ id: 1 }] : undefined))
  cache.insertCalendars({ displayName: 'On a full disk' })
  await vi.runAllTimersAsync()
  expect(cache.calendars).toEqual([{ id: 1 }])
  expect(showToast).toHaveBeenCalledWith('数据库操作异常')
})

test('an event that is deleted while a reload is bringing its row is gone after all', async () => {
  vi.mocked(callDao).mockResolvedValue([])
  cache.events = [stored(1)]
  cache.deleteEvent(stored(1))
  // Puts the row back as a late reload would; the deletion must still win once the timers have
  // run.
  cache.events = [stored(1)]
  await vi.runAllTimersAsync()
  expect(cache.events).toEqual([])
})

test.each(['before', 'after'])('a reload that begins right %s a change does not undo it', async (moment) => {
  vi.mocked(callDao).mockImplementation(async (...[name]) => {
    await sleep(10)
    // The database still reports the deleted calendar. This stale answer must be dropped, whether
    // the reading began before the change or after it.
    return name === 'queryCalendars' ? [{ id: 1 }] : undefined
  })
  if (moment === 'before') void pullDataToLocal()
  cache.deleteCalendars(1)
  if (moment === 'after') void pullDataToLocal()
  await vi.advanceTimersByTimeAsync(10)
  expect(cache.calendars.map(({ id }) => id)).toEqual([2, 3, 4])
})

test('a deleted day stays away when its series gets a cloud id before the deletion is stored', async () => {
  cache.events = [daily(1, { guid: '0' })]
  cache.deleteChildEvent(range(3).listEvents[1]!)
  await vi.runAllTimersAsync()
  // The row now has guid '901' where the page had '0'. The cancelled day must still be matched to
  // its series.
  vi.mocked(callDao).mockResolvedValue([daily(1)])
  await pullGuidDataToLocal()
  expect(daysOf(range(3).listEvents)).toEqual(['1@0', '1@2'])
})

test('a reload without an answer leaves the lists as they were', async () => {
  cache.events = [stored(1)]
  // The database answers undefined here, which must not be taken for empty tables.
  await pullDataToLocal()
  expect([cache.calendars.length, cache.events.length]).toEqual([4, 1])
})

// No reply and an error code are failures. The sync service is told only when the reply brings a
// lastSyncId; an empty result succeeds without a command.
test.each([
  [undefined, false, []],
  [{ data: 'delete function: calendar table', code: 'SQL_ERROR_CODE' }, false, []],
  [{ data: [], code: 'DELETE_CODE' }, true, []],
  [{ data: { lastSyncId: 7 }, code: 'UPDATE_CODE' }, true, [['DELETE_CALLENDAR', [7]]]],
])('a deletion that the database answers with %o', async (reply, success, commands) => {
  vi.mocked(callDao).mockResolvedValueOnce(reply as WriteReply | undefined)
  expect(await calendarApi.deleteCalendars(1)).toMatchObject({ success })
  expect(vi.mocked(tellSyncService).mock.calls).toEqual(commands)
})
