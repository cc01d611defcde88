/*
 * Walks both calendars across their awkward borders: the new year, a leap month and the ends of
 * the offered years. Steps are taken forth and back, so `next` and `previous` must stay each
 * other's inverse.
 */
import { expect, test } from 'vitest'
import { lunarCalendar, solarCalendar, type Calendar, type Month } from './calendars'

const month = (year: number, month: number, isLeap = false): Month => ({ year, month, isLeap })

test.each([
  ['solar', solarCalendar, month(2024, 12), month(2025, 1)],
  ['lunar, into a leap month', lunarCalendar, month(2020, 4), month(2020, 4, true)],
  ['lunar, out of a leap month', lunarCalendar, month(2020, 4, true), month(2020, 5)],
  ['lunar, over the new year', lunarCalendar, month(2033, 12), month(2034, 1)],
])('one month on and back: %s', (_, calendar: Calendar, from, to) => {
  expect(calendar.next(from)).toEqual(to)
  expect(calendar.previous(to)).toEqual(from)
})

test.each([
  ['solar', solarCalendar],
  ['lunar', lunarCalendar],
])('the %s months end where the offered years do', (_, calendar) => {
  expect(calendar.previous(month(1901, 1))).toBeUndefined()
  // December is compared by number and year alone, so the lunar calendar stops here too, without
  // asking for a leap month.
  expect(calendar.next(month(2099, 12))).toBeUndefined()
  // January 1901 still belongs to the lunar year 1900.
  expect(calendar.previous(month(1900, 11))).toBeUndefined()
})

test('a lunar year lists its leap month right after the month it follows', () => {
  const names = lunarCalendar.monthsIn(2020).map((entry) => lunarCalendar.monthName(entry))
  expect(names).toHaveLength(13)
  // Index 3 is the fourth month; its leap twin shifts the fifth to index 5.
  expect(names.slice(3, 6)).toEqual(['四月', '闰四月', '五月'])
})
