/*
 * Covers the way of a bound value into a date and back out, then the parsing of typed text.
 * Unreadable input has to give undefined, not an invalid date.
 */
import { expect, test } from 'vitest'
import { formatDate, parseDate, readValue, writeValue } from './date-patterns'

const moment = new Date(2024, 1, 29, 9, 5)

test.each([
  [moment, undefined, moment],
  [moment.getTime(), undefined, moment],
  [String(moment.getTime()), 'timestamp', moment],
  ['2024-02-29 09:05', undefined, moment],
  ['29/02/2024 9:05', 'dd/MM/yyyy HH:mm', moment],
  ['', undefined, undefined],
  ['soon', undefined, undefined],
  ['soon', 'yyyy-MM-dd', undefined],
])('the value %s bound with the format %s', (value, format, date) => {
  // Compares by time, since `readValue` hands out a copy of a bound Date.
  expect(readValue(value, format)).toEqual(date)
})

test('a date goes out in the form that it came in', () => {
  expect(writeValue(moment)).toBe(moment)
  expect(writeValue(moment, 'timestamp')).toBe(moment.getTime())
  expect(writeValue(moment, 'yyyy-MM-dd HH:mm')).toBe('2024-02-29 09:05')
})

test.each([
  ['02-29', 2024, '2024-02-29'],
  ['3-5', 2025, '2025-03-05'],
  ['02-29', 2025, undefined],
  ['13-01', 2025, undefined],
  ['may', 2025, undefined],
])('"%s" typed in %i is %s', (text, year, day) => {
  const parsed = parseDate(text, 'MM-dd', year)
  // "02-29" in 2025 would roll over to 1 March; the numbers then differ from the typed ones, so
  // the result is undefined.
  expect(parsed && formatDate(parsed, 'yyyy-MM-dd')).toBe(day)
})
