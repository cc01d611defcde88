/** Daily and weekly repetition. Both step by fixed milliseconds, so the local time moves with daylight-saving time. */
import { DAY_MS } from '../dates.ts'
import { collect, type Series } from './series.ts'

const WEEK_MS = 7 * DAY_MS
/** Of a series without an end: two years of days, or of weeks. */
const DAILY_COUNT = 730
const WEEKLY_COUNT = 106

export const daily = (series: Series) => collect(series, dailyStarts(series), { count: DAILY_COUNT })
export const weekly = (series: Series) => collect(series, weeklyStarts(series), { count: WEEKLY_COUNT })

/** Periods that lie before the caller's range. */
const skipped = ({ start, from = start }: Series, period: number) => Math.max(0, Math.round((from - start) / period))

function* dailyStarts(series: Series) {
  const period = DAY_MS * series.rule.INTERVAL
  for (let step = skipped(series, period); ; step++) yield series.start + step * period
}

function* weeklyStarts(series: Series) {
  const period = WEEK_MS * series.rule.INTERVAL
  const firstDates = firstDatesAfter(series)
  yield series.start
  for (let step = Math.max(0, skipped(series, period) - 1); ; step++) {
    for (const date of firstDates) yield date + step * period
  }
}

/** Weeks run from Sunday: the start's own weekday and those before it come in the next period. */
function firstDatesAfter({ start, rule }: Series): number[] {
  const startDay = new Date(start).getDay()
  const weekdays = rule.BYDAY?.needRepeatDays.length ? rule.BYDAY.needRepeatDays : [startDay]
  return weekdays
    .map((weekday) => weekday - startDay + (weekday > startDay ? 0 : 7 * rule.INTERVAL))
    .sort((a, b) => a - b)
    .map((offset) => new Date(start).setDate(new Date(start).getDate() + offset))
}
