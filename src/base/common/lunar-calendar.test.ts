/*
 * Checks the calendar first against a table of leap months, then by walking through every lunar
 * month from 1901 to 2099 with a running solar date, so that one wrong month length or start shows
 * up at once. Separate cases pin the Chinese names around leap months and year ends, and the
 * refusal of dates that don't exist.
 */
import { expect, test } from 'vitest'
import {
  daysOfLunarMonth,
  leapMonthOf,
  lunarDayName,
  lunarMonthName,
  lunarToSolar,
  lunarYearName,
  solarToLunar,
} from './lunar-calendar'

/** Every leap month from 1901 to 2099, as the almanacs give them: year and month. */
const LEAP_MONTHS = `
  1903 5, 1906 4, 1909 2, 1911 6, 1914 5, 1917 2, 1919 7, 1922 5, 1925 4, 1928 2, 1930 6, 1933 5, 1936 3, 1938 7,
  1941 6, 1944 4, 1947 2, 1949 7, 1952 5, 1955 3, 1957 8, 1960 6, 1963 4, 1966 3, 1968 7, 1971 5, 1974 4, 1976 8,
  1979 6, 1982 4, 1984 10, 1987 6, 1990 5, 1993 3, 1995 8, 1998 5, 2001 4, 2004 2, 2006 7, 2009 5, 2012 4, 2014 9,
  2017 6, 2020 4, 2023 2, 2025 6, 2028 5, 2031 3, 2033 11, 2036 6, 2039 5, 2042 2, 2044 7, 2047 5, 2050 3, 2052 8,
  2055 6, 2058 4, 2061 3, 2063 7, 2066 5, 2069 4, 2071 8, 2074 6, 2077 4, 2080 3, 2082 7, 2085 5, 2088 4, 2090 8,
  2093 6, 2096 4, 2099 2`
/**
 * The entry "1903 5" becomes the pair [1903, 5]. Without the trim, leading spaces would split into
 * empty parts that read as 0.
 */
const leapMonths = new Map(
  LEAP_MONTHS.split(',').map((entry) => entry.trim().split(' ').map(Number) as [number, number]),
)

test('the leap months from 1901 to 2099 are those of the almanacs', () => {
  // The year stands on both sides so that a failure names it.
  for (let year = 1901; year <= 2099; year++)
    expect([year, leapMonthOf(year)]).toEqual([year, leapMonths.get(year) ?? 0])
})

test('the months follow each other without a gap, and each first day converts back', () => {
  // 19 February 1901, the first day of that lunar year; Date.UTC counts months from 0.
  let next = Date.UTC(1901, 1, 19)
  for (let year = 1901; year <= 2099; year++) {
    for (let month = 1; month <= 12; month++) {
      // A leap month comes directly after the ordinary month of the same number, so false has to
      // stand first.
      for (const isLeap of leapMonthOf(year) === month ? [false, true] : [false]) {
        const first = { year, month, day: 1, isLeap }
        const solar = lunarToSolar(first)!
        expect(Date.UTC(solar.year, solar.month - 1, solar.day)).toBe(next)
        expect(solarToLunar(solar)).toEqual(first)
        // UTC has no clock changes, so a day is always 86,400,000 ms.
        next += daysOfLunarMonth(year, month, isLeap) * 86_400_000
      }
    }
  }
})

// 9 February 2024 still belongs to lunar year 2023, whose last day it is.
test.each([
  ['1954-02-03', '一九五四 正月 初一'],
  ['1987-07-26', '一九八七 闰六月 初一'],
  ['2023-03-22', '二〇二三 闰二月 初一'],
  ['2033-12-22', '二〇三三 闰冬月 初一'],
  ['2024-02-09', '二〇二三 腊月 三十'],
  ['2030-02-03', '二〇三〇 正月 初一'],
])('%s is %s', (solar, name) => {
  const [year, month, day] = solar.split('-').map(Number) as [number, number, number]
  const lunar = solarToLunar({ year, month, day })
  expect(
    [lunarYearName(lunar.year), lunarMonthName(lunar.month, lunar.isLeap), lunarDayName(lunar.day)].join(' '),
  ).toBe(name)
})

test('a lunar date that does not exist has no solar date', () => {
  expect(lunarToSolar({ year: 2024, month: 6, day: 1, isLeap: true })).toBeUndefined()
  expect(lunarToSolar({ year: 2023, month: 1, day: 30, isLeap: false })).toBeUndefined()
})
