/**
 * The days of an outside series' recurrence rule by RFC 5545, as the provider counts them. The user's own events follow
 * the phone's simpler expansion instead. A day is its midnight in UTC.
 */
import { DAY_MS } from '../../common/dates.ts'
import { intervalOf, ruleParts, WEEKSTRARR } from '../../common/recurrence/rule.ts'

const WEEK_MS = 7 * DAY_MS

/** The first day counts, whether or not the rule names it. The lower bound saves work and is no filter. */
export function daysOfRule(first: number, text: string, lower: number, upper: number): number[] {
  const rule = ruleParts(text)
  if (!isFrequency(rule.FREQ)) return [first]
  const weekStart = Math.max(WEEKSTRARR.indexOf(rule.WKST ?? 'MO'), 0)
  const { startOf, countUntil } = PERIODS[rule.FREQ](first, weekStart)
  const isNamed = dayFilter(rule, first, weekStart)
  const positions = numbersOf(rule.BYSETPOS)
  const count = parseInt(rule.COUNT ?? '', 10) || Infinity
  const interval = intervalOf(rule.INTERVAL)
  // A position counts from the period's own first day.
  const earliest = count === Infinity && !positions.length ? lower : -Infinity

  const days = [first]
  let period = count === Infinity ? Math.max(0, Math.floor(countUntil(lower) / interval)) * interval : 0
  // Written so that a date too large for `Date`, which is NaN, ends the series too.
  for (; startOf(period) <= upper; period += interval) {
    const end = startOf(period + 1)
    const named: number[] = []
    for (let day = startOf(period); day < end; day += DAY_MS) if (day >= earliest && isNamed(day)) named.push(day)
    const chosen = named.filter((_, at) => isAmong(positions, at + 1, named.length))
    days.push(...chosen.filter((day) => day > first))
    if (days.length >= count) return days.slice(0, count)
  }
  return days
}

const isFrequency = (name = ''): name is keyof typeof PERIODS => Object.hasOwn(PERIODS, name)

/** For each frequency: where a period starts, counted from the first one, and how many start before a time. */
const PERIODS = {
  DAILY: (first: number) => evenPeriods(first, DAY_MS),
  WEEKLY: (first: number, weekStart: number) => evenPeriods(startOfWeek(first, weekStart), WEEK_MS),
  MONTHLY: (first: number) => monthPeriods(first, 1),
  YEARLY: (first: number) => monthPeriods(startOfYear(first), 12),
}

const evenPeriods = (first: number, length: number) => ({
  startOf: (period: number) => first + period * length,
  countUntil: (time: number) => (time - first) / length,
})

function monthPeriods(first: number, length: number) {
  const [year, month] = [yearOf(first), monthOf(first)]
  return {
    startOf: (period: number) => Date.UTC(year, month + period * length),
    countUntil: (time: number) => ((yearOf(time) - year) * 12 + monthOf(time) - month) / length,
  }
}

/** Tells the days that the rule names. What it leaves open is as on the first day. */
function dayFilter(rule: ReturnType<typeof ruleParts>, first: number, weekStart: number): (day: number) => boolean {
  const { FREQ, BYDAY } = rule
  const months = numbersOf(rule.BYMONTH)
  const monthDays = numbersOf(rule.BYMONTHDAY)
  const yearDays = numbersOf(rule.BYYEARDAY)
  const yearWeeks = numbersOf(rule.BYWEEKNO)
  const weekdays = (BYDAY ? BYDAY.split(',') : []).map((item) => ({
    weekday: WEEKSTRARR.indexOf(item.slice(-2)),
    ordinals: numbersOf(item.slice(0, -2)),
  }))
  if (!monthDays.length && !yearDays.length && !weekdays.length && FREQ !== 'DAILY') {
    if (FREQ === 'WEEKLY' || yearWeeks.length) weekdays.push({ weekday: new Date(first).getUTCDay(), ordinals: [] })
    else monthDays.push(new Date(first).getUTCDate())
    if (FREQ === 'YEARLY' && !yearWeeks.length && !months.length) months.push(monthOf(first) + 1)
  }
  return (day) => {
    const month = monthOf(day)
    // Most days of a year end here, which matters with hundreds of birthdays.
    if (!isAmong(months, month + 1, 12)) return false

    const year = yearOf(day)
    const inYear = placeBetween(Date.UTC(year, 0), day, Date.UTC(year + 1, 0))
    const inMonth = placeBetween(Date.UTC(year, month), day, Date.UTC(year, month + 1))
    // The second Tuesday ("2TU") of the month, or of the year.
    const [place, length] = FREQ === 'YEARLY' && !months.length ? inYear : inMonth
    const week = Math.ceil(place / 7)
    const weeks = week + Math.floor((length - place) / 7)
    const hasWeekday = ({ weekday, ordinals }: (typeof weekdays)[number]) =>
      weekday === new Date(day).getUTCDay() && isAmong(ordinals, week, weeks)

    return (
      isAmong(monthDays, ...inMonth) &&
      isAmong(yearDays, ...inYear) &&
      (!yearWeeks.length || isAmong(yearWeeks, ...weekOfYear(day, weekStart))) &&
      (!weekdays.length || weekdays.some(hasWeekday))
    )
  }
}

const numbersOf = (list?: string) => (list ? list.split(',').map(Number) : [])

/** Whether a list names the place: from the start, or with a minus from the end. An empty list names every place. */
const isAmong = (list: number[], place: number, length: number) =>
  !list.length || list.includes(place) || list.includes(place - length - 1)

const yearOf = (day: number) => new Date(day).getUTCFullYear()
const monthOf = (day: number) => new Date(day).getUTCMonth()
const startOfYear = (day: number) => Date.UTC(yearOf(day), 0)
const startOfWeek = (day: number, weekStart: number) => day - ((new Date(day).getUTCDay() - weekStart + 7) % 7) * DAY_MS
const placeBetween = (start: number, day: number, end: number): [place: number, length: number] => [
  (day - start) / DAY_MS + 1,
  (end - start) / DAY_MS,
]

/** A week belongs to the year that has most of its days, as 28 December does in every year. */
function weekOfYear(day: number, weekStart: number): [week: number, weeks: number] {
  const middle = startOfWeek(day, weekStart) + 3 * DAY_MS
  const lastMiddle = startOfWeek(Date.UTC(yearOf(middle), 11, 28), weekStart) + 3 * DAY_MS
  const weekAt = (time: number) => 1 + Math.floor((time - startOfYear(middle)) / WEEK_MS)
  return [weekAt(middle), weekAt(lastMiddle)]
}
