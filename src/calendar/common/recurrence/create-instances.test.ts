/*
 * Checks which occurrences a repetition rule yields, where a series without an end stops, how a
 * range narrows it and how a rule reads in Chinese. Most cases are table rows of a rule, a start
 * and the expected dates. `at` turns local text into milliseconds and `days` turns results back
 * into short dates, so both depend on the zone that is set before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { dateFormat } from '../dates'
import { createInstances, occurrenceStarts } from './create-instances'
import { formatRepeatRule, ruleStrToObj } from './rule-text'
import { startsInEventZone } from './whole-days'

// Set anew each time, because some tests below switch to another zone.
beforeEach(() => void vi.stubEnv('TZ', 'Asia/Shanghai'))

/**
 * A date alone means 9:00 local time. Without the added time, `Date` would read it as midnight
 * UTC.
 */
const at = (text: string) => new Date(text.includes('T') ? text : `${text}T09:00`).getTime()
const days = (starts: number[]) => starts.map((start) => dateFormat(start).slice(2, 10)).join(' ')

test('an occurrence has the length of the event, its day numbers and its minutes', () => {
  // Both ends lie on 13 March in Shanghai, yet their day numbers differ: like Julian days, they
  // change at noon UTC, which is 20:00 there. The minutes are local: 540 is 9:00 and 1260 is
  // 21:00.
  const rows = createInstances(at('2024-03-11'), at('2024-03-11T21:00'), { rule: 'FREQ=DAILY;INTERVAL=2;COUNT=2' })
  const [begin, end] = [at('2024-03-13'), at('2024-03-13T21:00')]
  expect(rows[1]).toEqual({ begin, end, startDay: 2_460_383, endDay: 2_460_384, startMinute: 540, endMinute: 1260 })
})

// The start is always the first occurrence, even off the rule: from Wednesday 13 March, every
// second Monday gives an offset of 1 - 3 + 14 = 12 days, so 25 March, then 8 April. `COUNT=4` with
// day 31 looks at four months, of which January and March have one. An unknown `FREQ` yields
// nothing, and an `INTERVAL` of 0 steps like 1.
test.each([
  ['', '2024-03-11', '24-03-11'],
  ['FREQ=HOURLY', '2024-03-11', ''],
  ['FREQ=DAILY;UNTIL=20200101T000000Z', '2024-03-11', '24-03-11'],
  ['FREQ=DAILY;INTERVAL=0;UNTIL=20240313', '2024-03-11', '24-03-11 24-03-12'],
  ['FREQ=WEEKLY;BYDAY=MO,WE,FR;COUNT=4', '2024-03-13', '24-03-13 24-03-15 24-03-18 24-03-20'],
  ['FREQ=WEEKLY;BYDAY=MO;INTERVAL=2;COUNT=3', '2024-03-13', '24-03-13 24-03-25 24-04-08'],
  ['FREQ=WEEKLY;COUNT=2', '2024-03-13', '24-03-13 24-03-20'],
  ['FREQ=MONTHLY;BYMONTHDAY=-1;UNTIL=20240501T000000Z', '2024-01-31', '24-01-31 24-02-29 24-03-31 24-04-30'],
  ['FREQ=MONTHLY;BYMONTHDAY=31;COUNT=4', '2024-01-31', '24-01-31 24-03-31'],
  ['FREQ=MONTHLY;BYDAY=2TU;COUNT=3', '2023-01-10', '23-01-10 23-02-14 23-03-14'],
  ['FREQ=MONTHLY;BYDAY=-1FR;COUNT=3', '2024-01-26', '24-01-26 24-02-23 24-03-29'],
  ['FREQ=MONTHLY;BYDAY=TU;INTERVAL=2;COUNT=3', '2024-01-23', '24-01-23 24-01-30 24-03-05'],
  ['FREQ=YEARLY;COUNT=3', '2024-02-29', '24-02-29 25-03-01 26-03-01'],
])('%s from %s', (rule, start, expected) => {
  expect(days(occurrenceStarts(at(start), { rule }))).toBe(expected)
})

test.each([
  ['mid-autumn', '2023-09-29', '23-09-29 24-09-17 25-10-06'],
  ['a leap month falls back to the plain one', '2023-03-22', '23-03-22 24-03-10 25-02-28'],
  ['the 30th falls on the 29th of a short month', '2024-02-09', '24-02-09 25-01-28 26-02-16'],
])('lunar years: %s', (_name, start, expected) => {
  expect(days(occurrenceStarts(at(start), { rule: 'FREQ=YEARLY;COUNT=3', lunarEvent: 1 }))).toBe(expected)
})

// Each rule must stop by itself. Monthly without an end covers two years with both borders, so 25
// starts; 29,099 is the number of days from 1 May 2020 to the end of 2099. Rules whose days never
// come, or whose interval is huge, leave the start alone.
test.each([
  ['FREQ=DAILY', 730],
  ['FREQ=WEEKLY;BYDAY=TU,TH', 106],
  ['FREQ=MONTHLY', 25],
  ['FREQ=YEARLY', 80],
  ['FREQ=DAILY;COUNT=1000000000', 29_099],
  ['FREQ=YEARLY;UNTIL=99991231', 80],
  ['FREQ=MONTHLY;BYDAY=9MO;UNTIL=99991231', 1],
  [`FREQ=WEEKLY;INTERVAL=${'9'.repeat(400)};COUNT=5`, 1],
  ['FREQ=YEARLY;INTERVAL=99999999;UNTIL=20991231', 1],
  ['FREQ=MONTHLY;BYMONTHDAY=x,99;COUNT=1e9;;=', 1],
])('%s ends', (rule, count) => {
  expect(occurrenceStarts(at('2020-05-01'), { rule })).toHaveLength(count)
})

// In the first row the lower bound is 2.58 days after the start, which rounds to step 3, so 4
// January. A counted series ignores the range, as it must be counted from its beginning. Monthly
// yields its start even when that lies before the range.
test.each([
  ['FREQ=DAILY', '2024-01-03T23:00', '2024-01-05', '24-01-04 24-01-05'],
  ['FREQ=DAILY;COUNT=2', '2024-01-04', '2024-01-05', '24-01-01 24-01-02'],
  ['FREQ=MONTHLY', '2030-03-01', '2030-04-02', '24-01-01 30-03-01 30-04-01'],
  ['FREQ=YEARLY', '2030-01-01', '2031-06-01', '30-01-01 31-01-01'],
])('%s between %s and %s', (rule, lower, upper, expected) => {
  expect(days(occurrenceStarts(at('2024-01-01'), { rule }, at(lower), at(upper)))).toBe(expected)
})

test('UNTIL is UTC in every zone', () => {
  vi.stubEnv('TZ', 'America/New_York')
  // 9:00 in New York is 14:00 UTC in January, so one second less shuts out 2 January, and the
  // exact time still lets it in.
  const until = (time: string) => occurrenceStarts(at('2024-01-01'), { rule: `FREQ=DAILY;UNTIL=20240102T${time}Z` })
  expect([until('135959').length, until('140000').length]).toEqual([1, 2])
})

test.each([
  ['America/Los_Angeles', 'UTC', 'FREQ=WEEKLY;BYDAY=MO;COUNT=3', '2027-03-01', '03-01 03-08 03-15'],
  ['America/Los_Angeles', 'UTC', 'FREQ=MONTHLY;BYMONTHDAY=1;UNTIL=20270501T000000Z', '2027-03-01', '03-01 04-01 05-01'],
  ['Europe/Paris', null, 'FREQ=DAILY;INTERVAL=7', '2027-03-22', '03-22 03-29 04-05'],
  ['America/New_York', 'Europe/Paris', 'FREQ=WEEKLY;BYDAY=MO', '2027-03-21T23:00Z', '03-21T23 03-28T22 04-04T22'],
  ['Asia/Shanghai', 'America/New_York', 'FREQ=YEARLY;COUNT=3', '2027-01-01', '01-01 01-01 01-01'],
])('on a computer in %s whole days in %s repeat on their own dates: %s', (zone, timezone, rule, start, expected) => {
  vi.stubEnv('TZ', zone)
  const starts = startsInEventZone(Date.parse(start), { rule, timezone, allDay: 1 }, 0, Date.parse('2027-05-01'))
  // Cuts the UTC time to month, day and hour and drops a midnight hour. An hour that remains is
  // the event zone's midnight: Paris moves from 23 to 22 when summer time begins.
  const shown = starts.slice(0, 3).map((each) => new Date(each).toISOString().slice(5, 13).replace('T00', ''))
  expect(shown.join(' ')).toBe(expected)
})

// A last day of the month becomes the ordinal -1 with an empty weekday, whose label is 自然日.
// Monthly weekdays without an ordinal get no `type`, so they aren't listed.
test.each([
  ['FREQ=DAILY;INTERVAL=3', '每3天'],
  ['FREQ=WEEKLY;BYDAY=MO,WE,FR', '每周(周一、周三、周五)'],
  ['FREQ=MONTHLY;BYMONTHDAY=1,15', '每月(1日、15日)'],
  ['FREQ=MONTHLY;BYMONTHDAY=-1', '每月(最后一个自然日)'],
  ['FREQ=MONTHLY;BYDAY=2TU', '每月(第二个周二)'],
  ['FREQ=MONTHLY;BYDAY=-1FR', '每月(最后一个周五)'],
  ['FREQ=MONTHLY;BYDAY=MO,WE', '每月'],
  ['FREQ=YEARLY;INTERVAL=1;COUNT=5', '每年'],
])('%s reads %s', (rule, text) => expect(formatRepeatRule(ruleStrToObj(rule))).toBe(text))
