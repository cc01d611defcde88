/**
 * Expands an event into its occurrences, in the computer's own time zone. Changed, cancelled and excluded occurrences
 * are the caller's to remove.
 */
import { dayNumber, minuteOfDay } from '../dates.ts'
import { isSet, type EventRecord } from '../records.ts'
import { daily, weekly } from './daily-weekly.ts'
import { monthly } from './monthly.ts'
import { ruleFormat } from './rule.ts'
import type { Series } from './series.ts'
import { yearly } from './yearly.ts'

/** The columns of the table `Instances`, but for `event_id`. */
export interface Instance {
  begin: number
  end: number
  startDay: number
  endDay: number
  startMinute: number
  endMinute: number
}

export type Repetition = Pick<EventRecord, 'rule' | 'lunarEvent' | 'allDay' | 'timezone'>

/** The bounds save work and are no filter: occurrences just outside them may be among the result, which is ascending. */
export function createInstances(dtStart: number, dtEnd: number, event?: Repetition, lower = 0, upper?: number) {
  return occurrenceStarts(dtStart, event, lower, upper).map((begin) => instanceAt(begin, dtEnd - dtStart))
}

export function instanceAt(begin: number, length: number): Instance {
  const end = begin + length
  return {
    begin,
    end,
    startDay: dayNumber(begin),
    endDay: dayNumber(end),
    startMinute: minuteOfDay(begin),
    endMinute: minuteOfDay(end),
  }
}

/** The `begin` of each of `createInstances`. */
export function occurrenceStarts(
  start: number,
  event?: Repetition,
  lower = 0,
  upper?: number,
  expand = expandSeries,
): number[] {
  if (!event?.rule) return [start]
  const rule = ruleFormat(event.rule)
  if (!rule) return []
  if (rule.UNTIL !== undefined && start > rule.UNTIL) return [start]

  const end = Math.min(rule.UNTIL ?? Infinity, upper ?? Infinity)
  const series: Series =
    rule.COUNT || end === Infinity ? { start, rule } : { start, rule, end, from: lower || undefined }
  return expand(series, event)
}

export function expandSeries(series: Series, { lunarEvent }: Repetition): number[] {
  const { FREQ } = series.rule
  if (FREQ === 'DAILY') return daily(series)
  if (FREQ === 'WEEKLY') return weekly(series)
  if (FREQ === 'MONTHLY') return monthly(series)
  return FREQ === 'YEARLY' ? yearly(series, isSet(lunarEvent)) : []
}
