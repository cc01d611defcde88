/** iCalendar text, with ical.js as the independent reader and writer. */
import ICAL from 'ical.js'
import { expect, test } from 'vitest'
import type { OutsideEvent } from '../records'
import { parseIcal } from './parse-ical'
import { createIcal, createIcalByEvent } from './write-ical'

/**
 * Takes a day and time of January 2023 in UTC: '05T01:00' is 01:00 on the 5th, which is 09:00 in
 * Shanghai.
 */
const at = (time: string) => Date.parse(`2023-01-${time}Z`)
const vevent = (...lines: string[]) => ['BEGIN:VEVENT', ...lines, 'END:VEVENT'].join('\r\n')
const alarm = (...lines: string[]) => ['BEGIN:VALARM', ...lines, 'END:VALARM']
const START = 'DTSTART;TZID=Asia/Shanghai:20230105T090000'
/**
 * The title has each character that needs a backslash, and ends in a real backslash and "n", which
 * must not come back as a line break. The description has a true line break and is long enough to
 * be folded.
 */
const TEXTS = { title: 'A, b; c \\n', description: `One\nTwo: ${'很长'.repeat(60)}`, location: '"Here" & <there>' }

// Each text must give exactly one event, and only the fields named in a row are compared. In the
// EXDATE row, 01:00Z and 09:00 in Shanghai on the 6th are the same instant, so it is listed once,
// and "x" is dropped. In the last row, the alarm's UID and SUMMARY must not replace the event's.
test.each<[string[], Partial<OutsideEvent>]>([
  [['DTSTART;VALUE=DATE:20230105'], { allDay: true, timezone: 'UTC', dtStart: at('05T00:00'), dtEnd: at('06T00:00') }],
  [[START, 'DURATION:PT1H30M'], { timezone: 'Asia/Shanghai', dtStart: at('05T01:00'), dtEnd: at('05T02:30') }],
  [['DTSTART:20230105T090000'], { allDay: false, timezone: 'UTC', dtStart: at('05T09:00') }],
  [['DTSTART;TZID="(UTC+8:00) Nowhere":20230105T090000'], { dtStart: at('05T09:00') }],
  [['DTSTART;TZID=China Standard Time:20230105T090000'], { timezone: 'Asia/Shanghai', dtStart: at('05T01:00') }],
  [[START, 'DTEND;VALUE=DATE-TIME;TZID=Europe/Paris:20230105T090000'], { dtEnd: at('05T08:00') }],
  [
    [START, 'EXDATE:20230106T010000Z,20230107T090000', 'EXDATE:20230106T090000,x'],
    { exdate: [at('06T01:00'), at('07T01:00')] },
  ],
  [
    ['RECURRENCE-ID:20230112T090000', 'UID:a', START],
    { id: 'a20230112T090000', seriesMasterId: 'a', originalInstanceTime: at('12T01:00') },
  ],
  [['UID:a', 'SUMMARY:Mine', ...alarm('UID:b', 'SUMMARY:Mail')], { id: 'a', title: 'Mine', hasAlarm: true }],
])('reads %j', (lines, expected) => {
  expect(parseIcal(vevent(...lines))).toMatchObject([expected])
})

/**
 * One clock change of a zone, or none when both offsets are equal. Summer time is written as
 * STANDARD too, so the zone must be found by its offsets and rules.
 */
const clock = (from: string, to: string, rule = '') =>
  `BEGIN:STANDARD\nDTSTART:16010101T030000\nTZOFFSETFROM:${from}\nTZOFFSETTO:${to}\n${rule}\nEND:STANDARD\n`
const LAST_SUNDAY = 'RRULE:FREQ=YEARLY;BYDAY=-1SU;BYMONTH='

// The first zone goes back to +1 in October and forward to +2 in March. The second never changes,
// so its offset alone names it.
test.each([
  [clock('+0200', '+0100', `${LAST_SUNDAY}10`) + clock('+0100', '+0200', `${LAST_SUNDAY}3`), 'Europe/Budapest'],
  [clock('+0530', '+0530'), 'UTC+5:30'],
])('a zone that only the text defines is known by its clocks: %j', (clocks, timezone) => {
  const zone = `BEGIN:VTIMEZONE\nTZID:Mine\n${clocks}END:VTIMEZONE\n`
  expect(parseIcal(zone + vevent('DTSTART;TZID=Mine:20230705T090000'))).toMatchObject([{ timezone }])
})

// The start is 01:00 UTC, so the alarm at 00:45 is 15 minutes before. A duration after the start
// gives negative minutes.
test.each([
  [':-PT15M', 15],
  [':-P1DT2H', 1560],
  [':PT10M', -10],
  [':-P1W', 10_080],
  [';VALUE=DATE-TIME:20230105T004500Z', 15],
])('TRIGGER%s is %i minutes before', (trigger, minutes) => {
  expect(parseIcal(vevent(START, ...alarm(`TRIGGER${trigger}`)))[0]!.reminderList).toEqual([{ method: 1, minutes }])
})

// The first END closes nothing, and the BEGIN that follows is never closed, so the next BEGIN
// discards it.
test('to-dos, rubbish and an event without an end of its own are passed over', () => {
  const text = ['BEGIN:VTODO', 'SUMMARY:To do', 'END:VTODO', '"', 'END:VEVENT', 'BEGIN:VEVENT', vevent('SUMMARY:Good')]
  expect(parseIcal(text.join('\n'))).toMatchObject([{ title: 'Good' }])
})

test('ical.js reads what is written, and so does parseIcal', () => {
  // Panama is five hours behind UTC, so these times fall on the evening before there. A mix-up of
  // UTC dates and local dates would show.
  const times = { timezone: 'America/Panama', dtStart: at('05T01:00'), dtEnd: at('05T02:00'), exdate: [at('12T01:00')] }
  const event = { ...TEXTS, ...times, rule: 'FREQ=WEEKLY;COUNT=3', reminderList: [{ method: 1, minutes: 90 }] }
  const allDay = { allDay: true, dtStart: at('05T00:00'), dtEnd: at('06T00:00') }
  const [read, readAllDay] = [event, allDay].map((each) => {
    expect(parseIcal(createIcalByEvent(each))).toMatchObject([each])
    return ICAL.Component.fromString(createIcalByEvent(each)).getFirstSubcomponent('vevent')!
  })
  const values = ['summary', 'description', 'location', 'dtstart', 'exdate', 'rrule'].map((name) =>
    String(read!.getFirstPropertyValue(name)),
  )
  // The texts are compared by position, so the order of the fields in TEXTS must match the first
  // three names above.
  expect(values).toEqual([...Object.values(TEXTS), '2023-01-04T20:00:00', '2023-01-11T20:00:00', event.rule])
  expect(read!.getFirstProperty('dtstart')!.getParameter('tzid')).toBe('America/Panama')
  expect(read!.getFirstSubcomponent('valarm')!.getFirstPropertyValue('trigger')).toMatchObject({
    minutes: 90,
    isNegative: true,
  })
  // The end of whole days is exclusive: an event on the 5th alone ends on the 6th.
  expect(String(readAllDay!.getFirstPropertyValue('dtend'))).toBe('2023-01-06')
})

test('what ical.js writes is read the same', () => {
  const event = Object.assign(new ICAL.Event(), {
    summary: TEXTS.title,
    description: TEXTS.description,
    location: TEXTS.location,
  })
  event.startDate = ICAL.Time.fromJSDate(new Date(at('05T01:00')), true)
  // Makes sure that the text really is folded. Otherwise the next check wouldn't test the
  // unfolding.
  expect(event.toString()).toContain('\r\n ')
  expect(parseIcal(event.toString())).toMatchObject([{ ...TEXTS, dtStart: at('05T01:00') }])
})

test("a Google event keeps its clock time, its rule and Google's default reminder", () => {
  const start = { dateTime: '2023-01-05T09:00:00+08:00', timeZone: 'Asia/Shanghai' }
  const text = createIcal({ start, end: start, recurrence: ['RRULE:FREQ=DAILY'], reminders: { useDefault: true } })
  expect(parseIcal(text)).toMatchObject([
    { dtStart: at('05T01:00'), rule: 'FREQ=DAILY', reminderList: [{ minutes: 30 }] },
  ])
})
