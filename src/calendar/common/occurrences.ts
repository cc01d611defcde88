/** From the cached events to the occurrences that a view shows: visibility, expansion, exceptions, and the two lists. */
import { Account, isCountdown } from './built-in-calendars.ts'
import { colorFormat, DEFAULT_COLOR } from './colors.ts'
import { DAY_MS } from './dates.ts'
import { EventStatus, hasCloudId, Pending, seriesIdOf } from './records.ts'
import type { CalendarRecord, EventRecord, Occurrence, RecordId } from './records.ts'
import { startsInEventZone } from './recurrence/whole-days.ts'
import { unpackEvent } from './stored-event.ts'

/** No query looks past this moment, and no occurrence ends after it. */
export const lastMoment = () => new Date(2099, 11, 31, 23, 59).getTime()

const UNKNOWN_CALENDAR = { color: DEFAULT_COLOR, accountName: Account.LOCAL, displayName: 'Local calendar', visible: 0 }

const factsOf = ({ color, accountName, displayName, visible }: CalendarRecord) => ({
  calendarColor: color,
  eventColor: colorFormat(color),
  accountName,
  displayName,
  visible,
  editable: accountName !== Account.NOTES,
})

/** Writes into every event what the views need of its calendar, and gives those whose calendar is shown. */
export function visibleEvents(events: EventRecord[], calendars: CalendarRecord[]): EventRecord[] {
  const factsById = new Map(calendars.map((calendar) => [calendar.id, factsOf(calendar)]))
  const unknown = factsOf(UNKNOWN_CALENDAR)
  const notes = [...factsById.values()].find(({ accountName }) => accountName === Account.NOTES)
  return events.filter((event) => {
    if (event.synced === Pending.DELETE) return false
    Object.assign(unpackEvent(event), (event.noteGuid ? notes : factsById.get(event.calendarId)) ?? unknown)
    event.eventId = event.id
    event.originalDtStart = event.dtStart
    event.originalDtEnd = event.dtEnd
    return Number(event.visible) === 1
  })
}

/** Names the occurrence of a series that begins at a time. */
export const slotOf = (series: RecordId | null | undefined, start: number | null | undefined) => `${series}@${start}`

/** A cancelled occurrence shows as a gap, also while its series has no cloud id. */
const isCancellation = (event: EventRecord) =>
  event.eventStatus === EventStatus.CANCELLED && Boolean(event.originalSyncId || event.originalInstanceTime)

/** Returns the starts of an event's occurrences, at least those between the bounds. */
export type Expansion = (start: number, event: EventRecord, lower: number, upper: number) => number[]

/** The occurrences that overlap the range, and all those of countdowns, with the exceptions worked in. */
export function getChilds(
  events: EventRecord[],
  rStart: number,
  rEnd: number,
  expand: Expansion = startsInEventZone,
): Occurrence[] {
  const exceptions = events.filter((event) => hasCloudId(event.originalSyncId))
  const replaced = new Set(exceptions.map((event) => slotOf(event.originalSyncId, event.originalInstanceTime)))
  const latestEnd = lastMoment()
  const occurrences: Occurrence[] = []
  for (const event of events) {
    if (isCancellation(event)) continue
    const length = (event.dtEnd || NaN) - event.dtStart
    for (const dtStart of startsInRange(event, length, rStart, rEnd, expand)) {
      if (event.exdate?.some((excluded) => Number(excluded) === dtStart)) continue
      // Only the first is replaced: an outside event's changed occurrence has the cloud id of its series.
      if (replaced.size && replaced.delete(slotOf(seriesIdOf(event), dtStart))) continue
      occurrences.push({ ...event, dtStart, dtEnd: Math.min(dtStart + length, latestEnd) })
    }
  }
  return occurrences
}

function startsInRange(event: EventRecord, length: number, rStart: number, rEnd: number, expand: Expansion): number[] {
  if (isCountdown(event)) return startsInEventZone(event.dtStart, event)
  // An occurrence that began before the range may still run in it.
  const earliest = rStart - length
  return expand(event.dtStart, event, earliest, rEnd).filter((start) => start >= earliest && start <= rEnd)
}

export const overlaps = ({ dtStart, dtEnd }: Occurrence, rStart: number, rEnd: number) =>
  rStart <= dtEnd && rEnd >= dtStart

/** The ordinary events of the range: no countdowns. */
export const getListEvents = <T extends Occurrence>(occurrences: T[], rStart: number, rEnd: number) =>
  occurrences.filter((each) => each.dtStart && each.dtEnd && overlaps(each, rStart, rEnd) && !isCountdown(each))

/** Each countdown's occurrences from the range's start on, up to its first one after the range that isn't past. */
export function getListMatter(occurrences: Occurrence[], rStart: number, rEnd: number): Occurrence[] {
  const utcToday = Date.now() - (Date.now() % DAY_MS)
  const complete = new Set<RecordId | undefined>()
  return occurrences.filter((each) => {
    if (!isCountdown(each) || each.dtStart < rStart || complete.has(each.eventId)) return false
    if (each.dtStart > rEnd && each.dtStart >= utcToday) complete.add(each.eventId)
    return true
  })
}

/** Each countdown once, with its first occurrence from that time on. The occurrences must be in order. */
export function nextCountdowns<T extends Occurrence>(occurrences: T[], from: number): T[] {
  const coming = occurrences.filter((each) => isCountdown(each) && each.dtStart >= from)
  return [...Map.groupBy(coming, ({ eventId }) => eventId).values()].map(([first]) => first!)
}

export const mentions = ({ title, description, location }: EventRecord, keyWord: string) =>
  [title, description, location].some((text) => text?.includes(keyWord))
