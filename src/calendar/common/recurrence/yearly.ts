/** Yearly repetition, by the Gregorian or the Chinese lunar calendar. */
import { lunarToSolar, solarToLunar, type LunarDate, type SolarDate } from '../../../base/common/lunar-calendar.ts'
import { collect, type Series } from './series.ts'

const FIRST_LUNAR_YEAR = 1900
const LAST_LUNAR_YEAR = 2100

export function yearly(series: Series, isLunar: boolean): number[] {
  return collect(series, yearlyStarts(series, isLunar ? lunarYearsLater : yearsLater))
}

function* yearlyStarts({ start, from = start, rule }: Series, later: (start: number, years: number) => number) {
  // One less, because a lunar date can fall on either side of the Gregorian new year.
  const yearsBefore = new Date(from).getFullYear() - new Date(start).getFullYear() - 1
  for (let step = Math.max(0, Math.floor(yearsBefore / rule.INTERVAL)); ; step++) {
    const date = step === 0 ? start : later(start, step * rule.INTERVAL)
    if (date >= from || Number.isNaN(date)) yield date
  }
}

/** 29 February falls on 1 March in a common year. */
export function yearsLater(start: number, years: number): number {
  const date = new Date(start)
  return date.setFullYear(date.getFullYear() + years)
}

/** NaN outside the years of the lunar calendar. */
function lunarYearsLater(start: number, years: number): number {
  const date = new Date(start)
  const solar = { year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() }
  if (!(solar.year >= FIRST_LUNAR_YEAR && solar.year + years <= LAST_LUNAR_YEAR)) return NaN
  const target = sameLunarDay(solar, years)
  return target ? date.setFullYear(target.year, target.month - 1, target.day) : NaN
}

function sameLunarDay(solar: SolarDate, years: number): SolarDate | undefined {
  const lunar = solarToLunar(solar)
  const wanted = { ...lunar, year: lunar.year + years }
  // The 30th of a month that is short in that year falls on its 29th.
  return inLeapOrPlainMonth(wanted) ?? inLeapOrPlainMonth({ ...wanted, day: wanted.day - 1 })
}

const inLeapOrPlainMonth = (lunar: LunarDate) =>
  lunarToSolar(lunar) ?? (lunar.isLeap ? lunarToSolar({ ...lunar, isLeap: false }) : undefined)
