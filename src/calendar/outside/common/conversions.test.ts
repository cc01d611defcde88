/*
 * Checks that events and repeat rules survive the way to Graph or Google and back, and that a sync
 * picks the right stored events to add, edit or delete. Several tests read a provider's event,
 * write it out again and compare the two, so that a loss in either direction shows. Series are
 * mostly judged by the occurrences that `getChilds` gives with `startsInOwnZone`, since a rule can
 * look right and still end a day early. The zone of the machine matters to the results, so it is
 * set before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { DAY_MS } from '../../common/dates'
import { getChilds } from '../../common/occurrences'
import { compareEvent } from './compare'
import { format as formatGoogle, formatListing, mergeUpdate, requestBodies } from './google-events'
import { format, reverseFormat, type GraphEvent } from './graph-events'
import { formatRule, reverseFormatRule } from './graph-rules'
import { startsInOwnZone } from './own-zone'
import type { EventRow, OutsideCalendar } from './records'
import { eventsOfRow } from './stored-content'
import { editsOf } from './unsent-edits'

/**
 * 10:00 on Wednesday, 1 March in Shanghai. The rules that name no day take theirs from it.
 */
const START = Date.parse('2023-03-01T02:00Z')

// Also undoes the zone that a test before has set for itself.
beforeEach(() => void vi.stubEnv('TZ', 'Asia/Shanghai'))

// The way back must give the very same text, so the order of the parts counts. Graph has no day
// -1, and day 31 stands for the last of the month. The UNTIL is 23:59 on 31 December in Shanghai,
// a whole last day, because Graph keeps only the date of the end.
test.each([
  ['FREQ=DAILY;INTERVAL=2', { type: 'daily', interval: 2 }],
  ['FREQ=WEEKLY;BYDAY=MO,WE', { type: 'weekly', daysOfWeek: ['monday', 'wednesday'] }],
  ['FREQ=MONTHLY;BYMONTHDAY=15;COUNT=10', { type: 'absoluteMonthly', dayOfMonth: 15 }],
  ['FREQ=MONTHLY;BYMONTHDAY=-1', { type: 'absoluteMonthly', dayOfMonth: 31 }],
  ['FREQ=MONTHLY;BYDAY=1MO', { type: 'relativeMonthly', index: 'first', daysOfWeek: ['monday'] }],
  ['FREQ=MONTHLY;BYDAY=-1FR;UNTIL=20231231T155900Z', { type: 'relativeMonthly', index: 'last' }],
  [
    'FREQ=MONTHLY;BYDAY=MO,TU,WE,TH,FR;BYSETPOS=1',
    { index: 'first', daysOfWeek: ['monday', 'tuesday', 'wednesday', 'thursday', 'friday'] },
  ],
  ['FREQ=WEEKLY;BYDAY=SA,SU;INTERVAL=2;WKST=MO', { type: 'weekly', firstDayOfWeek: 'monday' }],
  ['FREQ=YEARLY', { type: 'absoluteYearly', month: 3, dayOfMonth: 1 }],
])('%s goes to Graph and back', (rule, pattern) => {
  const recurrence = reverseFormatRule(rule, START, 'Asia/Shanghai')
  expect(recurrence.pattern).toMatchObject(pattern)
  expect(formatRule(recurrence, START)).toBe(rule)
})

test('a monthly rule that names no day goes to Graph with the day of its start', () => {
  const { pattern } = reverseFormatRule('FREQ=MONTHLY', START)
  expect(pattern).toEqual({ type: 'absoluteMonthly', interval: 1, dayOfMonth: 1 })
})

// The index means nothing in a weekly pattern and must not turn SU into 1SU. A yearly pattern on a
// weekday becomes a monthly one with twelve times the interval, here 1 * 12.
test.each([
  ['weekly', 'FREQ=WEEKLY;BYDAY=SU'],
  ['relativeYearly', 'FREQ=MONTHLY;BYDAY=1SU;INTERVAL=12'],
])("Graph's %s pattern with an index", (type, rule) => {
  const pattern = { type, interval: 1, index: 'first', daysOfWeek: ['sunday'] }
  expect(formatRule({ pattern, range: { type: 'noEnd', startDate: '2023-03-05' } })).toBe(rule)
})

// The range names days in Los Angeles, while the starts are in UTC and the expected days are those
// of UTC. In the first row 01:00 on the 5th is 17:00 on the 4th there, so the last day, the 6th,
// is the 7th in UTC. In the second, 9:00 is 16:00 UTC in September but 17:00 in November, and the
// last occurrence must not drop out for that hour.
test.each([
  ['a day that ends after midnight UTC', { type: 'daily' }, '2027-01-05T01', '2027-01-04', '2027-01-06', '5 6 7'],
  [
    'in winter time',
    { type: 'absoluteMonthly', dayOfMonth: 15 },
    '2027-09-15T16',
    '2027-09-15',
    '2027-11-15',
    '15 15 15',
  ],
  [
    'late at night, while the clocks change',
    { type: 'daily' },
    '2027-03-13T07',
    '2027-03-12',
    '2027-03-15',
    '13 14 15 16',
  ],
  ['whole days, while the clocks change', { type: 'daily' }, '2027-11-06T00', '2027-11-06', '2027-11-08', '6 7 8'],
])('an Exchange series has its last occurrence: %s', (name, pattern, start, startDate, endDate, days) => {
  vi.stubEnv('TZ', 'America/Los_Angeles')
  const read = (event: GraphEvent) => format(event, { source: 'exchange' })
  const shown = (event: GraphEvent) =>
    getChilds([read(event)], 0, Date.parse('2028-01-01'), startsInOwnZone)
      .map(({ dtStart }) => new Date(dtStart).getUTCDate())
      .join(' ')
  const time = { dateTime: `${start}:00:00`, timeZone: 'UTC' }
  const recurrence = { pattern: { interval: 1, ...pattern }, range: { type: 'endDate', startDate, endDate } }
  const event = { id: 'a', start: time, end: time, recurrence, isAllDay: name.startsWith('whole') }
  expect(shown(event)).toBe(days)
  // What is sent back must show the same days, or an edit of the series would move its end.
  const sentBack: GraphEvent = JSON.parse(reverseFormat(read(event)).content)
  expect(shown(sentBack)).toBe(days)
})

test('an Exchange series repeats by the days of its own zone', () => {
  // 20:00 on Monday, 4 January in the Eastern zone, but already Tuesday in UTC and in Shanghai.
  // Mondays read in either of those would give other days. The last one, on the 18th, falls on the
  // 19th in UTC.
  const time = { dateTime: '2027-01-05T01:00:00', timeZone: 'UTC' }
  const range = {
    type: 'endDate',
    startDate: '2027-01-04',
    endDate: '2027-01-18',
    recurrenceTimeZone: 'Eastern Standard Time',
  }
  const recurrence = { pattern: { type: 'weekly', interval: 1, daysOfWeek: ['monday'] }, range }
  const event = format({ id: 'a', start: time, end: time, recurrence }, { source: 'exchange' })
  const shown = getChilds([event], 0, Date.parse('2028-01-01'), startsInOwnZone)
  expect(shown.map(({ dtStart }) => new Date(dtStart).getUTCDate())).toEqual([5, 12, 19])
})

// RFC 5545 skips a date that a month lacks, whereas these series move to its last day. The moved
// one counts as well: COUNT=3 ends in March, not in April.
test.each([
  ['FREQ=MONTHLY;BYMONTHDAY=30;COUNT=3', '2028-01-30', ['01-30', '02-29', '03-30']],
  ['FREQ=MONTHLY;BYMONTHDAY=29;INTERVAL=12', '2028-02-29', ['02-29', '02-28', '02-28']],
  ['FREQ=YEARLY', '2028-02-29', ['02-29', '02-28', '02-28']],
])('Exchange has %s on the last day of a shorter month', (rule, start, days) => {
  const event = { dtStart: Date.parse(start), dtEnd: Date.parse(start), allDay: true, rule, source: 'exchange' }
  const shown = getChilds([event], 0, Date.parse('2031-01-01'), startsInOwnZone)
  expect(shown.map(({ dtStart }) => new Date(dtStart).toISOString().slice(5, 10))).toEqual(days)
})

test('a new Exchange series is sent with the days and clocks of its own zone, and read back as the same', () => {
  // The start is 00:30 on 15 February in Madrid, so the day of the month is 15 there and 14 in
  // UTC. The UNTIL is 23:59 on 15 April in summer time.
  const event = {
    dtStart: Date.parse('2027-02-14T23:30Z'),
    rule: 'FREQ=MONTHLY;BYMONTHDAY=15;UNTIL=20270415T215900Z',
    timezone: 'Europe/Madrid',
    source: 'exchange',
  }
  const sent: GraphEvent = JSON.parse(reverseFormat(event).content)
  expect(sent).toMatchObject({
    start: { dateTime: '2027-02-15T00:30:00', timeZone: 'Romance Standard Time' },
    recurrence: { pattern: { dayOfMonth: 15 }, range: { startDate: '2027-02-15', endDate: '2027-04-15' } },
  })
  const shown = getChilds([format(sent, { source: 'exchange' })], 0, Date.parse('2028-01-01'), startsInOwnZone)
  // The clock in Madrid stays at 00:30, so the UTC hour moves from 23:30 to 22:30 once summer time
  // has begun.
  expect(shown.map(({ dtStart }) => new Date(dtStart).toISOString().slice(0, 16))).toEqual([
    '2027-02-14T23:30',
    '2027-03-14T23:30',
    '2027-04-14T22:30',
  ])
})

test('an Exchange series that was once sent in UTC, a day off, can be moved to its day', () => {
  // 23:00 on Monday in UTC is 07:00 on Tuesday in Shanghai, where the user sees the series. A day
  // earlier is Monday, 4 January at 07:00 there, and the weekday, the start and the range must all
  // agree on it.
  const time = { dateTime: '2027-01-04T23:00:00', timeZone: 'UTC' }
  const range = { type: 'noEnd', startDate: '2027-01-04', recurrenceTimeZone: 'UTC' }
  const recurrence = { pattern: { type: 'weekly', interval: 1, daysOfWeek: ['monday'] }, range }
  const tuesdays = format({ id: 'a', start: time, end: time, recurrence }, { source: 'exchange' })
  const sent = JSON.parse(reverseFormat({ ...tuesdays, dtStart: tuesdays.dtStart - DAY_MS }).content)
  expect(sent).toMatchObject({
    start: { dateTime: '2027-01-04T07:00:00', timeZone: 'China Standard Time' },
    recurrence: { pattern: { daysOfWeek: ['monday'] }, range: { startDate: '2027-01-04' } },
  })
})

test('an event goes to the form of Graph and back', () => {
  const times = { dtStart: START, dtEnd: START + 1000, timezone: 'Europe/Paris', allDay: false }
  const event = {
    ...times,
    id: 'e',
    title: 'T',
    location: 'L',
    hasAlarm: true,
    reminderList: [{ method: 1, minutes: 5 }],
  }
  // `toMatchObject` lets `format` add fields of its own. The zone must come back as Paris, though
  // the machine is in Shanghai.
  expect(format(JSON.parse(reverseFormat(event).content), {})).toMatchObject(event)
})

test('a Google series keeps its default reminders and its other recurrence lines, wherever the rule stands', () => {
  const day = { date: '2023-03-01' }
  const atGoogle = {
    start: day,
    end: day,
    reminders: { useDefault: true },
    recurrence: ['EXDATE;VALUE=DATE:20230302', 'RRULE:FREQ=DAILY'],
  }
  const updated = JSON.parse(mergeUpdate(atGoogle, requestBodies(formatGoogle(atGoogle, {})).body))
  // The update puts the rule before the other lines, hence the reversed order.
  expect(updated).toMatchObject({ ...atGoogle, recurrence: atGoogle.recurrence.toReversed() })
})

test('a Google series lacks its excluded days, and an edit leaves them and the reminders by mail as they are', () => {
  const start = { dateTime: '2023-03-01T10:00:00+08:00', timeZone: 'Asia/Shanghai' }
  const reminders = { useDefault: false, overrides: [{ method: 'email', minutes: 60 }] }
  const recurrence = ['EXDATE;TZID=Asia/Shanghai:20230302T100000', 'RRULE:FREQ=DAILY;COUNT=3']
  const atGoogle = { id: 'a', start, end: start, recurrence, reminders }
  const { event } = formatListing([atGoogle], {})[0]!
  // The excluded day uses up one of the three counts, so the 1st and the 3rd remain and no 4th
  // follows.
  expect(getChilds([event], 0, Date.now(), startsInOwnZone).map(({ dtStart }) => dtStart - START)).toEqual([
    0,
    2 * DAY_MS,
  ])

  // Both reminders go in with the same method. The one at 60 minutes matches the mail that Google
  // holds and stays a mail, so only the one at 5 minutes becomes a pop-up.
  const { body, childs } = requestBodies({ ...event, reminderList: [5, 60].map((minutes) => ({ method: 1, minutes })) })
  const { overrides } = JSON.parse(mergeUpdate(atGoogle, body)).reminders
  expect([childs, overrides]).toEqual([[], [{ method: 'popup', minutes: 5 }, ...reminders.overrides]])
})

// The rows are broken in different ways: no JSON, JSON without the fields of an event, JSON that
// is cut off, and a date that can't be read. Each must give an empty list rather than throw.
test.each([
  ['exchange', '<html>'],
  ['exchange', '{}'],
  ['google', '{"dtSt'],
  ['caldav', 'BEGIN:VEVENT\nDTSTART:soon\nEND:VEVENT'],
])('an unreadable %s row gives no event: %j', (source, content) => {
  expect(eventsOfRow({ localId: 'a', accountURL: 'c', content }, { source } as OutsideCalendar)).toEqual([])
})

test('a reminder that a form has changed in place is sent, and nothing else', () => {
  const event = format({ id: '1', isReminderOn: true, reminderMinutesBeforeStart: 5 }, { source: 'exchange' })
  // This writes into the object that `format` returned, so comparing references would find no
  // change.
  event.reminderList![0]!.minutes = 10
  expect(Object.values(editsOf(event, '')).map(({ fields }) => fields)).toEqual([
    { isReminderOn: true, reminderMinutesBeforeStart: 10 },
  ])
})

test('the comparison leaves out what is still to be sent', () => {
  const event = (eventURL: string, content = 'old') => ({ accountURL: 'c', eventURL, content })
  const row = (localId: string, synced = 0) => ({ ...event(localId), localId, synced })
  // Each row is named after its case and uses that name as its address. Those with 1, 2 or 3 in
  // `synced` wait to be sent, and must stay out even where the provider has newer content or no
  // such event.
  const stored = [
    row('same'),
    row('edited'),
    row('gone'),
    row('mine', 2),
    row('deleted', 3),
    { ...row('added', 1), eventURL: null },
  ]
  // `new` is listed twice but may be added only once.
  const listed = [
    event('same'),
    event('edited', 'new'),
    event('mine', 'new'),
    event('deleted'),
    event('new'),
    event('new'),
  ]
  const lists: [EventRow[], EventRow[], EventRow[]] = [[], [], []]
  compareEvent(listed, stored, ...lists)
  // The edited event takes the provider's content but keeps its `localId`, so that the stored row
  // is replaced and not doubled.
  expect(lists).toEqual([[event('new')], [{ ...event('edited', 'new'), localId: 'edited' }], [row('gone')]])
})
