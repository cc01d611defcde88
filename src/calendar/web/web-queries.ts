/** Web build: what screens read, from the lists of `calendarCloudSync`. */
import { isCountdown, rankOfName } from '../common/built-in-calendars'
import { colorFormat, PALETTE } from '../common/colors'
import { dateFormat, daysOfRange, endByDuration, getNow, timestampFormat } from '../common/dates'
import { getListEvents, mentions, nextCountdowns, overlaps, slotOf } from '../common/occurrences'
import { EventStatus, hasCloudId, isSameId, Pending, succeeded } from '../common/records'
import type { CalendarRecord, EventRecord, Occurrence, RecordId } from '../common/records'
import { instanceAt } from '../common/recurrence/create-instances'
import { startsInEventZone } from '../common/recurrence/whole-days'
import { getWeekEvents, touchesDay } from '../common/week-events'
import { cloudCopy } from './cloud-copy'

/** `begin` and `end` are local "YYYY-MM-DD HH:mm:ss". */
export type WebOccurrence = Occurrence & { begin: string; end: string }

const byStart = (a: Occurrence, b: Occurrence) => a.dtStart - b.dtStart
/**
 * `Number` lets 1, '1' and true count as shown; a missing value becomes NaN and counts as hidden.
 */
const isVisible = ({ visible }: CalendarRecord) => Number(visible) === 1

/** The occurrences of the shown calendars; without a range, all of them. */
export async function getEvents(start?: number, end?: number): Promise<WebOccurrence[]> {
  const shown = cloudCopy.eventList.filter((event) => isVisible(event) && event.synced !== Pending.DELETE)
  const colored = shown.map((event) => ({ ...event, calendarColor: event.color, eventColor: colorFormat(event.color) }))
  return createHasChildEvent(colored, start, end)
}

/**
 * Joins series with their exceptions. An event that carries an `originalSyncId` is an exception
 * and takes the place of one occurrence of its series. The result is not sorted, so callers that
 * need an order sort it themselves.
 */
export async function createHasChildEvent(
  events: EventRecord[],
  start?: number,
  end?: number,
): Promise<WebOccurrence[]> {
  const children = events.filter((event) => hasCloudId(event.originalSyncId))
  // Built before the status filter below, so a cancelled exception counts too: it removes the
  // occurrence in its slot and adds nothing, which leaves the gap in the series.
  const replaced = new Set(children.map((child) => slotOf(child.originalSyncId, child.originalInstanceTime)))
  // The range limits something only when both bounds are given and not 0. Countdowns pass whatever
  // the range.
  const isInRange = (each: Occurrence) => !start || !end || isCountdown(each) || overlaps(each, start, end)
  const regular = events
    .filter((event) => !hasCloudId(event.originalSyncId))
    .flatMap(expand)
    .filter((each) => isInRange(each) && !replaced.has(slotOf(each.eventId, each.dtStart)))
  // These skip the range test, so an exception outside the range is still returned;
  // `getEventsByTimeRange` filters once more by start.
  const changed = children
    .filter(({ eventStatus }) => eventStatus === EventStatus.NORMAL)
    .map((child) => ({ ...child, ...ownFields(child), dtEnd: child.dtEnd ?? 0 }))
  return [...regular, ...changed].map((each) => ({
    ...each,
    begin: dateFormat(each.dtStart),
    end: dateFormat(each.dtEnd),
  }))
}

const ownFields = ({ id, dtStart, dtEnd }: EventRecord) => ({
  eventId: id,
  originalDtStart: dtStart,
  originalDtEnd: dtEnd,
})

/**
 * Turns a stored event into its occurrences, using the length of the first: a start of 1,000,000
 * and an end of 4,600,000 give `instanceAt` 3,600,000 ms for each begin.
 */
function expand(stored: EventRecord): Occurrence[] {
  const event = { ...stored, dtStart: timestampFormat(stored.dtStart), dtEnd: timestampFormat(endByDuration(stored)) }
  const instances = startsInEventZone(event.dtStart, event).map((begin) =>
    instanceAt(begin, event.dtEnd - event.dtStart),
  )
  // The order of the spreads matters: `ownFields` keeps the event's own start and end before
  // `dtStart` and `dtEnd` are overwritten per instance. `originalInstanceTime` is the value an
  // exception must hold to replace this occurrence.
  return instances.map((instance) => ({
    ...event,
    ...ownFields(event),
    ...instance,
    dtStart: instance.begin,
    dtEnd: instance.end,
    originalInstanceTime: instance.begin,
  }))
}

/** The occurrences that begin in the range, and the same for each of its days. */
export async function getEventsByTimeRange(start: number, end: number, zone = '') {
  // Reads a local text as if it were written in `zone`, then formats that moment in local time:
  // "09:00" with zone "UTC" becomes 17:00 on a computer at UTC+8. With no zone, `trim` drops the
  // loose space and the text is read as local.
  const readInZone = (text: string) => dateFormat(Date.parse(`${text} ${zone}`.trim()))
  // `getEvents` also returns what merely overlaps the range, so the start is tested again, with
  // both bounds included.
  const listEvents = (await getEvents(start, end))
    .filter(({ dtStart }) => dtStart >= start && dtStart <= end)
    .map((each) => ({ ...each, beginInZone: readInZone(each.begin), endInZone: readInZone(each.end) }))
  const dailyEvents = daysOfRange(start, end).map((day) => {
    const date = new Date(day)
    const eachEvents = listEvents.filter((each) => touchesDay(each, day))
    return { year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate(), eachEvents }
  })
  return succeeded({ listEvents, dailyEvents })
}

export async function getMonthEventsByTimeRange(start: number, end: number) {
  // Sorting in place is harmless here, because `getEvents` builds a new array for each call.
  const occurrences = (await getEvents(start, end)).sort(byStart)
  // Counts from the later of now and the range's start, so a past month does not offer countdowns
  // from before today.
  const listMatter = nextCountdowns(occurrences, Math.max(getNow(), start))
  return succeeded({ listEvents: getListEvents(occurrences, start, end), listMatter })
}

export async function getWeekEventsByTimeRange(start: number, end: number, zone = '') {
  const { listEvents, listMatter } = (await getMonthEventsByTimeRange(start, end)).data
  return succeeded({ ...getWeekEvents(listEvents, start, end, zone), listMatter })
}

export async function getEventsByTitle(keyWord: string, start: number, end: number) {
  // An empty keyword finds nothing, and saves expanding the range.
  const candidates = keyWord ? (await getEventsByTimeRange(start, end)).data.listEvents : []
  return succeeded(candidates.filter((each) => mentions(each, keyWord)).sort(byStart))
}

export async function getEventsByIdAndTime(id: RecordId, start: number) {
  // Occurrences of a series share their `id`, so the start picks the one. It must match exactly,
  // since an occurrence already running at that moment overlaps too.
  return succeeded((await getEvents(start, start)).find((each) => isSameId(each.id, id) && each.dtStart === start))
}

/**
 * Returns the stored record, not an occurrence, even if it is hidden or waits for deletion. Unlike
 * its neighbours it answers synchronously, with `data: false` when nothing is found.
 */
export function getEventDetail(id: RecordId) {
  const event = cloudCopy.eventList.find((each) => isSameId(each.id, id))
  return { data: event ?? (false as const), message: event ? '成功' : '失败' }
}

export async function queryCalendars() {
  // `map` makes the copy that `sort` then reorders; the shared list keeps its order.
  const ranked = cloudCopy.calendarList.map((calendar) => ({ ...calendar, sort: rankOfName(calendar.displayName) }))
  return succeeded(ranked.sort((a, b) => a.sort - b.sort))
}

export const queryVisibleCalendars = async () => succeeded(cloudCopy.calendarList.filter(isVisible))

export async function getCalendarTypeDetail(id: RecordId | undefined) {
  const calendar = cloudCopy.calendarList.find((each) => each.id === id)
  // `createEvent` hands this result back unchanged as its own failure when the calendar is not
  // found.
  return { success: Boolean(calendar), data: calendar, message: calendar ? '成功' : '失败' }
}

export async function getEventsByCalendarId(id: RecordId) {
  return succeeded({ isExistEvents: cloudCopy.eventList.some(({ calendarId }) => isSameId(calendarId, id)) })
}

export const queryColors = async () => ({ msg: '成功', success: true, data: PALETTE })
