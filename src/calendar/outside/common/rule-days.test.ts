/** Rules of outside series, with ical.js as the independent expansion. */
import ICAL from 'ical.js'
import { expect, test } from 'vitest'
import { startsInOwnZone } from './own-zone'

const WORK_DAYS = 'MO,TU,WE,TH,FR'
/**
 * Rules without COUNT never end, so both expansions stop before this time. The upper bound of
 * `startsInOwnZone` is inclusive, hence `END - 1` below.
 */
const END = Date.parse('2033-01-01')

/**
 * A whole-day event repeats by UTC dates, so each start is a midnight. Starts up to two days
 * before `from` may come back, which the filter drops.
 */
const days = (start: string, rule: string, from = 0) => {
  const dtStart = Date.parse(start)
  const starts = startsInOwnZone(dtStart, { dtStart, allDay: true, rule }, from, END - 1)
  return starts.filter((each) => each >= from).map((each) => new Date(each).toISOString().slice(0, 10))
}

// Each start is itself a day of its rule, because `daysOfRule` counts the first day even when the
// rule doesn't name it.
test.each([
  ['every other weekend', '2027-01-02', 'FREQ=WEEKLY;INTERVAL=2;BYDAY=SA,SU'],
  ['the first and third Monday', '2027-01-04', 'FREQ=MONTHLY;BYDAY=1MO,3MO'],
  ['the last day but one', '2027-01-30', 'FREQ=MONTHLY;INTERVAL=5;BYMONTHDAY=-2'],
  ['the second Tuesday', '2027-01-12', 'FREQ=MONTHLY;BYDAY=TU;BYSETPOS=2'],
  ['the last two work days', '2027-01-28', `FREQ=MONTHLY;INTERVAL=2;BYDAY=${WORK_DAYS};BYSETPOS=-1,-2;COUNT=7`],
  ['work days', '2027-01-01', `FREQ=DAILY;BYDAY=${WORK_DAYS}`],
  ['every third day in winter', '2027-01-01', 'FREQ=DAILY;INTERVAL=3;BYMONTH=1,2,12'],
  ['the last Sunday of two months', '2027-03-28', 'FREQ=YEARLY;BYMONTH=3,10;BYDAY=-1SU'],
  ['a leap day', '2028-02-29', 'FREQ=YEARLY;BYMONTH=2;BYMONTHDAY=29'],
  ['the hundredth day, and the last one', '2027-04-10', 'FREQ=YEARLY;BYYEARDAY=100,-1'],
])('%s', (_, start, rule) => {
  const expected: string[] = []
  const occurrences = ICAL.Recur.fromString(rule).iterator(ICAL.Time.fromDateString(start))
  for (let next = occurrences.next(); next && next.toUnixTime() * 1000 < END; next = occurrences.next())
    expected.push(next.toString())
  expect(expected.length).toBeGreaterThan(1)
  expect(days(start, rule)).toEqual(expected)
  // A later lower bound skips whole periods, and must keep the interval's rhythm. With COUNT
  // nothing is skipped: the series of seven ends in July 2027, so here both lists are empty.
  expect(days(start, rule, Date.parse('2029-06-15'))).toEqual(expected.filter((day) => day >= '2029-06-15'))
})

// ical.js doesn't know the first two; the last repeats within a day, of which only the first time shows.
test.each([
  ['FREQ=YEARLY;BYDAY=20MO', '05-17 05-15 05-14 05-20 05-19 05-17'],
  ['FREQ=YEARLY;BYDAY=MO;BYWEEKNO=20', '05-17 05-15 05-14 05-13 05-12 05-10'],
  ['FREQ=HOURLY', '05-17'],
])('%s', (rule, expected) => {
  // One day for each year from 2027 to 2032. In 2030 the 20th Monday is 20 May, but week 20 starts
  // on 13 May, as week 1 began on 31 December.
  expect(days('2027-05-17', rule).map((day) => day.slice(5))).toEqual(expected.split(' '))
})
