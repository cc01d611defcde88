/**
 * A series of whole days repeats by the dates of its own zone. On a computer elsewhere, or once the clocks have changed,
 * its starts lie at other times than midnight, and often on another date.
 */
import type { DateTime } from 'luxon'
import { DAY_MS } from '../dates.ts'
import { isSet } from '../records.ts'
import { getTimeInZone } from '../zones.ts'
import { expandSeries, occurrenceStarts, type Repetition } from './create-instances.ts'
import type { Series } from './series.ts'

/** Midnight in any zone lies this close to the computer's noon of the same date. */
const MARGIN_MS = 2 * DAY_MS

/** Phones store whole days from midnight UTC, this program from midnight in the event's zone. */
function firstMidnight(start: number, timezone: string | null | undefined): DateTime | undefined {
  return [timezone ?? '', 'UTC']
    .map((zone) => getTimeInZone(start, zone))
    .find(({ hour, minute, second }) => !hour && !minute && !second)
}

/** As `occurrenceStarts`, but whole days repeat in the event's own zone. */
export const startsInEventZone = (start: number, event: Repetition, lower?: number, upper?: number) =>
  occurrenceStarts(start, event, lower, upper, expandInEventZone)

function expandInEventZone(series: Series, event: Repetition): number[] {
  const first = isSet(event.allDay) && firstMidnight(series.start, event.timezone)
  if (!first) return expandSeries(series, event)
  const { end, from } = series
  // In the computer's zone, no change of the clocks moves a noon to another date.
  const noons = expandSeries(
    {
      ...series,
      start: new Date(first.year, first.month - 1, first.day, 12).getTime(),
      end: end && end + MARGIN_MS,
      from: from && from - MARGIN_MS,
    },
    event,
  )
  return noons
    .map((noon) => new Date(noon))
    .map((date) => first.set({ year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() }).toMillis())
    .filter((start) => start <= (end ?? Infinity))
}
