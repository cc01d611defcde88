/*
 * Pins down the reminder rules around one fixed moment, a Wednesday at 14:30. Passed hours and
 * minutes are checked by their count, typed times by the text key of the refusal, and the arrow
 * keys by the day or hour they land on.
 */
import { expect, test } from 'vitest'
import { daysOfKey, nextEnabledDay, passedHours, passedMinutes, refuseTime, stepHour } from './reminder-rules'

const now = new Date(2024, 4, 8, 14, 30)
const count = (flags: boolean[]) => flags.filter(Boolean).length

test.each([
  ['today, this hour', new Date(2024, 4, 8, 14), 14, 31],
  ['today, an hour ago', new Date(2024, 4, 8, 13, 59), 14, 60],
  ['today, in an hour', new Date(2024, 4, 8, 15), 14, 0],
  ['yesterday', new Date(2024, 4, 7, 23), 24, 60],
  ['tomorrow', new Date(2024, 4, 9, 9), 0, 0],
])('the hours and minutes that have passed: %s', (_, moment, hours, minutes) => {
  // At 14:30 the hours 0 to 13 have passed but not 14 itself, while minutes 0 to 30 include the
  // current one, which makes 31.
  expect(count(passedHours(moment, now))).toBe(hours)
  expect(count(passedMinutes(moment, now))).toBe(minutes)
})

test.each([
  ['9:5', undefined],
  ['23:59', undefined],
  ['24:00', 'home.qing-shu-ru-zheng-que-de-ge-shi'],
  ['7:60', 'home.qing-shu-ru-zheng-que-de-ge-shi'],
  ['1a:00', 'home.qing-shu-ru-shu-zi'],
  ['12：30', 'home.qing-shu-ru-shu-zi'],
  ['12 点', 'home.qing-shu-ru-shu-zi'],
])('the typed time "%s"', (text, refusal) => {
  expect(refuseTime(text)).toBe(refusal)
})

test('arrow keys step over disabled days and hours', () => {
  const isWeekend = (day: Date) => day.getDay() % 6 === 0
  // 10 May is a Friday, so the steps pass over the 11th and 12th, and the time of day is kept.
  expect(nextEnabledDay(new Date(2024, 4, 10, 9), daysOfKey('ArrowRight', false), isWeekend)).toEqual(
    new Date(2024, 4, 13, 9),
  )
  expect(nextEnabledDay(now, daysOfKey('ArrowUp', false), () => true)).toBeUndefined()
  const onlyAfternoon = Array.from({ length: 24 }, (_, hour) => hour < 12)
  // Going back from 12 meets only disabled hours down to 0, then wraps to 23.
  expect(stepHour(12, -1, onlyAfternoon)).toBe(23)
  expect(stepHour(23, 1, onlyAfternoon)).toBe(12)
  expect(stepHour(5, 1, Array<boolean>(24).fill(true))).toBe(5)
})
