/**
 * Expands an outside series as its provider does: by the days and the clock of the event's own zone. The provider names
 * cancelled and changed occurrences by those starts, so with any others they would come back or show twice.
 */
import { DAY_MS } from '../../common/dates.ts'
import { isSet, type EventRecord } from '../../common/records.ts'
import { ruleFormat } from '../../common/recurrence/rule.ts'
import type { OutsideEvent } from './records.ts'
import { daysOfRule } from './rule-days.ts'
import { basicForm, instantOf, utcDate, wallTime } from './wall-time.ts'

/** Any time of a day, in any zone, lies this close to UTC's midnight of that day. */
const MARGIN_MS = 2 * DAY_MS

type Repeating = EventRecord & Pick<OutsideEvent, 'ruleTimezone'>

/** The zone by whose dates a series repeats. */
export const zoneOfRule = ({ allDay, source, timezone, ruleTimezone }: Repeating) =>
  isSet(allDay) ? 'UTC' : (source === 'exchange' && ruleTimezone) || timezone || 'system'

export function startsInOwnZone(start: number, event: Repeating, lower: number, upper: number): number[] {
  if (!event.rule) return [start]
  const zone = zoneOfRule(event)
  const { COUNT, UNTIL = Infinity } = ruleFormat(event.rule) ?? {}
  const last = COUNT ? upper : Math.min(upper, Math.max(UNTIL, start))
  const [from, to] = [lower - MARGIN_MS, last + MARGIN_MS]
  if (start > last || lower > last) return []

  const [firstDay = '', clock] = wallTime(start, zone).split('T')
  const rule = event.source === 'exchange' ? withShortMonths(event.rule, firstDay) : event.rule
  return daysOfRule(Date.parse(firstDay), rule, from, to)
    .filter((day) => day >= from && day <= to)
    .map(utcDate)
    .map((day) => (day === firstDay ? start : instantOf(basicForm(`${day}T${clock}`), zone)))
    .filter((each) => each <= last)
}

/** Where a month has no 29th or 30th, Exchange takes its last day. The standard would pass over the month. */
function withShortMonths(rule: string, firstDay: string): string {
  const isLeapDay = rule.startsWith('FREQ=YEARLY') && firstDay.endsWith('-02-29')
  const day = isLeapDay ? '29' : /;BYMONTHDAY=(29|30)(?=;|$)/.exec(rule)?.[1]
  // A later part replaces an earlier one of the same name.
  return day ? `${rule}${isLeapDay ? ';BYMONTH=2' : ''};BYMONTHDAY=28,29${day === '30' ? ',30' : ''};BYSETPOS=-1` : rule
}
