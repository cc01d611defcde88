/**
 * Expands an outside series as its provider does: by the days and the clock of the event's own zone. The provider names
 * cancelled and changed occurrences by those starts, so with any others they would come back or show twice.
 */
import { DAY_MS } from '../../common/dates.ts'
import { isSet, type EventRecord } from '../../common/records.ts'
import { occurrenceStarts } from '../../common/recurrence/create-instances.ts'
import { ruleFormat } from '../../common/recurrence/rule.ts'
import { daysOfRule, isForeignRule } from './rule-days.ts'
import { basicForm, instantOf, utcDate, wallTime } from './wall-time.ts'

/** Any time of a day, in any zone, lies this close to the computer's noon or UTC's midnight of that day. */
const MARGIN_MS = 2 * DAY_MS

/** Graph doesn't tell a series' zone, and the one in the record is only a default: the computer's own is likelier. */
const zoneOf = ({ allDay, source, timezone }: EventRecord) =>
  isSet(allDay) ? 'UTC' : (source !== 'exchange' && timezone) || 'system'

export function startsInOwnZone(start: number, event: EventRecord, lower: number, upper: number): number[] {
  if (!event.rule) return [start]
  const zone = zoneOf(event)
  const { COUNT, UNTIL = Infinity } = ruleFormat(event.rule) ?? {}
  const last = COUNT ? upper : Math.min(upper, Math.max(UNTIL, start))
  const [from, to] = [lower - MARGIN_MS, last + MARGIN_MS]
  if (start > last || lower > last) return []

  const [firstDay = '', clock] = wallTime(start, zone).split('T')
  return daysIn(firstDay, event.rule.replace(/UNTIL=[^;]*/, ''), from, to)
    .map((day) => (day === firstDay ? start : instantOf(basicForm(`${day}T${clock}`), zone)))
    .filter((each) => each <= last)
}

function daysIn(firstDay: string, rule: string, from: number, to: number): string[] {
  const isIn = (time: number) => time >= from && time <= to
  if (isForeignRule(rule)) return daysOfRule(Date.parse(firstDay), rule, from, to).filter(isIn).map(utcDate)
  // The general expansion runs in the computer's zone, where no change of the clocks moves a noon to another day.
  const noons = occurrenceStarts(new Date(`${firstDay}T12:00`).getTime(), { rule }, from, to)
  return noons.filter(isIn).map((noon) => wallTime(noon).slice(0, 10))
}
