/** Sorts the occurrences of a week into the all-day band and the day columns. */
import { Account } from './built-in-calendars.ts'
import { colorFormat } from './colors.ts'
import { dateFormat, DAY_MS, daysOfRange, isDatesBetween } from './dates.ts'
import { isSet, type Occurrence } from './records.ts'
import { isCrossDay, textInZone } from './zones.ts'

export const UNTITLED = '无标题'

/** Its times are "YYYY-MM-DD HH:mm:ss". */
export interface WeekEvent extends Occurrence {
  /** Local time; empty in a day column, which has `start` instead. */
  begin: string
  start?: string
  end: string
  beginInZone: string
  endInZone: string
  /** In a day column: the entry itself. */
  data?: WeekEvent
}

export const touchesDay = ({ dtStart, dtEnd }: Occurrence, day: number) => day <= dtEnd && day + DAY_MS > dtStart

/** Changes the given occurrences in place. An empty zone is the computer's own. */
export function getWeekEvents(events: Occurrence[], rStart: number, rEnd: number, zone = '') {
  const listEvents: WeekEvent[] = []
  const timed: WeekEvent[] = []
  for (const event of events) {
    const { allDay, dtStart, dtEnd } = event
    if (isSet(allDay) || isCrossDay(allDay, dtStart, dtEnd, zone)) listEvents.push(inBand(event, zone))
    else if (isDatesBetween(rStart, rEnd, dtStart, dtEnd)) timed.push(inColumn(event, zone))
  }
  const dailyEvents = daysOfRange(rStart, rEnd).flatMap((day) => timed.filter((event) => touchesDay(event, day)))
  return { listEvents, dailyEvents }
}

function described(event: Occurrence, zone: string): WeekEvent {
  return Object.assign(event, {
    eventColor: event.eventColor || colorFormat(event.calendarColor),
    begin: dateFormat(event.dtStart),
    end: dateFormat(event.dtEnd),
    beginInZone: textInZone(event.dtStart, zone),
    endInZone: textInZone(event.dtEnd, zone),
    originalInstanceTime: event.dtStart,
    editable: event.accountName !== Account.NOTES,
  })
}

function inBand(event: Occurrence, zone: string): WeekEvent {
  const isAllDay = isSet(event.allDay)
  const isUtcDay = isAllDay && event.timezone === 'UTC'
  const entry = described(event, isUtcDay ? 'UTC' : isAllDay ? '' : zone)
  // It ends at the next day's midnight, and must not show on that day.
  if (isUtcDay) entry.endInZone = textInZone(event.dtEnd - 1, 'UTC')
  entry.title ||= UNTITLED
  return entry
}

function inColumn(event: Occurrence, zone: string): WeekEvent {
  const entry = described(event, zone)
  return Object.assign(entry, { start: entry.begin, begin: '', data: entry })
}
