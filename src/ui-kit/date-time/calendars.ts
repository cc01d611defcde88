/**
 * The two calendars that the date-time picker can walk through, month by month: the solar one and the Chinese lunar
 * one with its leap months. Both end at the years that the picker offers.
 */
import {
  daysOfLunarMonth,
  leapMonthOf,
  lunarDayName,
  lunarMonthName,
  lunarToSolar,
  lunarYearName,
  solarToLunar,
} from '@/base/common/lunar-calendar'
import { twoDigits } from '@/base/common/number-texts'
import { monthName } from './date-names'

export const FIRST_YEAR = 1901
export const LAST_YEAR = 2099

export interface Month {
  year: number
  /** 1 to 12. */
  month: number
  /** A lunar leap month has the number of the month that it follows. */
  isLeap: boolean
}

/** What a grid needs to know to lay out a month's days. */
export interface MonthSpan {
  /** The solar date of the month's first day. */
  firstDay: Date
  length: number
  previousLength: number
}

export interface Calendar {
  monthOf(date: Date): Month
  dayOf(date: Date): number
  spanOf(month: Month): MonthSpan
  /** Undefined at the last month that the picker offers. */
  next(month: Month): Month | undefined
  previous(month: Month): Month | undefined
  monthsIn(year: number): Month[]
  /** As the popup's heading shows them, with the separator between the two. */
  yearLabel(year: number): string
  separator: string
  monthLabel(month: Month): string
  /** As the lists and the day grid show them. */
  yearName(year: number): string
  monthName(month: Month): string
  dayName(day: number): string
}

export const addDays = (date: Date, days: number) =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate() + days)

const MONTHS = Array.from({ length: 12 }, (_, index) => index + 1)

export const solarCalendar: Calendar = {
  monthOf: (date) => ({ year: date.getFullYear(), month: date.getMonth() + 1, isLeap: false }),
  dayOf: (date) => date.getDate(),
  spanOf: ({ year, month }) => ({
    firstDay: new Date(year, month - 1, 1),
    length: new Date(year, month, 0).getDate(),
    previousLength: new Date(year, month - 1, 0).getDate(),
  }),
  next: (month) => (isLast(month) ? undefined : monthAfter(month)),
  previous: (month) => (isFirst(month) ? undefined : monthBefore(month)),
  monthsIn: (year) => MONTHS.map((month) => ({ year, month, isLeap: false })),
  yearLabel: String,
  separator: '/',
  monthLabel: ({ month }) => twoDigits(month),
  yearName: String,
  monthName: ({ month }) => monthName(month),
  dayName: String,
}

export const lunarCalendar: Calendar = {
  monthOf(date) {
    const { year, month, isLeap } = toLunar(date)
    return { year, month, isLeap }
  },
  dayOf: (date) => toLunar(date).day,
  spanOf(month) {
    const solar = lunarToSolar({ ...month, day: 1 })!
    const firstDay = new Date(solar.year, solar.month - 1, solar.day)
    return {
      firstDay,
      length: daysOfLunarMonth(month.year, month.month, month.isLeap),
      previousLength: toLunar(addDays(firstDay, -1)).day,
    }
  },
  next(month) {
    if (isLast(month)) return undefined
    const hasLeap = !month.isLeap && leapMonthOf(month.year) === month.month
    return hasLeap ? { ...month, isLeap: true } : monthAfter(month)
  },
  previous(month) {
    if (isFirst(month)) return undefined
    if (month.isLeap) return { ...month, isLeap: false }
    const before = monthBefore(month)
    return { ...before, isLeap: leapMonthOf(before.year) === before.month }
  },
  monthsIn(year) {
    const leap = leapMonthOf(year)
    return MONTHS.flatMap((month) =>
      (month === leap ? [false, true] : [false]).map((isLeap) => ({ year, month, isLeap })),
    )
  },
  yearLabel: (year) => `${lunarYearName(year)}年`,
  separator: '\u00a0',
  monthLabel: lunarName,
  yearName: lunarYearName,
  monthName: lunarName,
  dayName: lunarDayName,
}

function lunarName({ month, isLeap }: Month): string {
  return lunarMonthName(month, isLeap)
}

const toLunar = (date: Date) =>
  solarToLunar({ year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() })

const isFirst = ({ year, month }: Month) => year < FIRST_YEAR || (year === FIRST_YEAR && month === 1)
const isLast = ({ year, month }: Month) => year > LAST_YEAR || (year === LAST_YEAR && month === 12)

function monthAfter({ year, month }: Month): Month {
  return month === 12 ? { year: year + 1, month: 1, isLeap: false } : { year, month: month + 1, isLeap: false }
}

function monthBefore({ year, month }: Month): Month {
  return month === 1 ? { year: year - 1, month: 12, isLeap: false } : { year, month: month - 1, isLeap: false }
}
