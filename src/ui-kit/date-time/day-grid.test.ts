/*
 * Builds grids for months with known weekdays and checks where the first day lands, what surrounds
 * the month and which cell is today. Solar months cover the leading days and the today mark; a
 * lunar leap month shows that the layout rests on the span alone.
 */
import { expect, test } from 'vitest'
import { lunarCalendar, solarCalendar } from './calendars'
import { buildDayGrid } from './day-grid'

/**
 * The clock is fixed at 17:00 on 5 September 2024; the time of day must not keep that day's
 * midnight from matching.
 */
const grid = (year: number, month: number, firstDayOfWeek: number) =>
  buildDayGrid(solarCalendar.spanOf({ year, month, isLeap: false }), firstDayOfWeek, new Date(2024, 8, 5, 17))

test.each([
  ['a Sunday where weeks begin on Sunday: a whole week before it', 2024, 9, 7, 7],
  ['a Monday where weeks begin on Monday', 2024, 4, 1, 0],
  ['a Monday where weeks begin on Tuesday', 2024, 4, 2, 6],
  ['a Sunday where weeks begin on Monday', 2024, 9, 1, 6],
  ['a Thursday where weeks begin on Thursday: a whole week before it', 2024, 8, 4, 7],
])('a month begins on %s', (_, year, month, firstDayOfWeek, leading) => {
  const days = grid(year, month, firstDayOfWeek)
  expect(days).toHaveLength(42)
  expect(days[leading]).toMatchObject({ number: 1, date: new Date(year, month - 1, 1) })
  // Counting by type works because today lies in none of these leading stretches; there it would
  // have the type "today".
  expect(days.filter(({ type }) => type === 'prev-month')).toHaveLength(leading)
})

test('the neighbouring months continue around the month, and today is marked', () => {
  const days = grid(2024, 9, 1)
  expect(days[5]).toEqual({ type: 'prev-month', isInMonth: false, number: 31, date: new Date(2024, 7, 31) })
  expect(days[36]).toEqual({ type: 'next-month', isInMonth: false, number: 1, date: new Date(2024, 9, 1) })
  expect(days.filter(({ type }) => type === 'today').map(({ number }) => number)).toEqual([5])
  // August 2024 has 3 leading days, so cell 38 is offset 35, and 35 - 31 + 1 = 5 September.
  expect(grid(2024, 8, 1)[38]).toMatchObject({ type: 'today', isInMonth: false, number: 5 })
})

test('a lunar leap month has its own days between those of its neighbours', () => {
  const days = buildDayGrid(lunarCalendar.spanOf({ year: 2025, month: 6, isLeap: true }), 7)
  // Filters by `isInMonth` because this grid uses the real clock, and today's cell would lose the
  // type "normal".
  const own = days.filter(({ isInMonth }) => isInMonth)
  expect(own[0]!.date).toEqual(new Date(2025, 6, 25))
  expect(own.at(-1)).toMatchObject({ number: 29, date: new Date(2025, 7, 22) })
  // The ordinary sixth month before it has 30 days.
  expect(days.findLast(({ type }) => type === 'prev-month')!.number).toBe(30)
})
