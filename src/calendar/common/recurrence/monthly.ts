/** Monthly repetition: on days of the month, or on weekdays such as the second Tuesday. */
import type { Rule } from './rule.ts'
import { collect, HORIZON, type Series } from './series.ts'
import { yearsLater } from './yearly.ts'

const YEARS_WITHOUT_END = 2
/** A counted rule by weekday looks at this many more months than it counts, as not every month has a fifth Monday. */
const SPARE_MONTHS = 7

/** The wanted days of a month, ascending, from its length and the weekday of its first day. */
type DayPicker = (length: number, firstWeekday: number) => number[]

export function monthly(series: Series): number[] {
  const { start, rule } = series
  const byWeekday = rule.BYMONTHDAY ? undefined : rule.BYDAY
  if (byWeekday?.needRepeatDays.length === 0) return []
  const pick = byWeekday ? onWeekdays(byWeekday) : onMonthDays(rule.BYMONTHDAY ?? [new Date(start).getDate()])
  const months = (rule.COUNT ?? Infinity) + (byWeekday ? SPARE_MONTHS : 0)
  return collect(series, monthlyStarts(series, pick, months), { end: yearsLater(start, YEARS_WITHOUT_END) })
}

function* monthlyStarts({ start, from = start, end = HORIZON, rule }: Series, pick: DayPicker, months: number) {
  yield start
  const first = new Date(start)
  const lower = new Date(from)
  const monthsBefore = (lower.getFullYear() - first.getFullYear()) * 12 + lower.getMonth() - first.getMonth()
  for (let step = Math.max(0, Math.floor(monthsBefore / rule.INTERVAL)); step < months; step++) {
    const [year, month] = [first.getFullYear(), first.getMonth() + step * rule.INTERVAL]
    const firstDay = new Date(year, month, 1)
    // A rule whose days never come yields nothing by which `collect` could end it.
    if (!(firstDay.getTime() <= Math.min(end, HORIZON))) return
    for (const day of pick(new Date(year, month + 1, 0).getDate(), firstDay.getDay())) {
      const date = new Date(start).setFullYear(year, month, day)
      if (date > start && date >= from) yield date
    }
  }
}

function onMonthDays(days: number[]): DayPicker {
  return (length) => {
    const present = days.filter((day) => day > 0 && day <= length)
    return days.includes(-1) && !present.includes(length) ? [...present, length] : present
  }
}

function onWeekdays({ which, needRepeatDays }: NonNullable<Rule['BYDAY']>): DayPicker {
  return (length, firstWeekday) =>
    needRepeatDays
      .flatMap((weekday) => {
        const firstSuch = 1 + ((weekday - firstWeekday + 7) % 7)
        const all = [0, 7, 14, 21, 28].map((offset) => firstSuch + offset).filter((day) => day <= length)
        return which ? (all.at(which > 0 ? which - 1 : which) ?? []) : all
      })
      .sort((a, b) => a - b)
}
