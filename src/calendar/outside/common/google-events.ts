/** Converts between Google Calendar's event resources and the program's events. */
import { isSet } from '../../common/records.ts'
import { parseIcal } from './ical/parse-ical.ts'
import { alertBefore, calendarFields, cancelledStarts, FIXED_FIELDS, excludeReplaced } from './records.ts'
import type { OutsideCalendar, OutsideEvent } from './records.ts'
import { basicForm, utcDate, wallTime } from './wall-time.ts'

export interface GoogleTime {
  date?: string
  dateTime?: string
  timeZone?: string
}

interface Alert {
  method: string
  minutes: number
}

export interface GoogleEvent {
  id?: string
  etag?: string
  iCalUID?: string
  status?: string
  summary?: string
  description?: string
  location?: string
  start?: GoogleTime
  end?: GoogleTime
  /** iCalendar lines: RRULE, and perhaps RDATE and EXDATE, in any order. */
  recurrence?: string[]
  recurringEventId?: string
  originalStartTime?: GoogleTime
  reminders?: { useDefault?: boolean; overrides?: Alert[] }
  sequence?: number
  created?: string
  updated?: string
  creator?: { email?: string }
}

const RULE = 'RRULE:'
const isRuleLine = (line: string) => line.startsWith(RULE)

/** A date alone is 00:00 UTC. */
const googleInstant = (time: GoogleTime = {}) => Date.parse(time.date ?? time.dateTime ?? '')

export function format(resource: GoogleEvent, calendar: Partial<OutsideCalendar>): OutsideEvent {
  const reminderList = (resource.reminders?.overrides ?? []).map(({ minutes }) => alertBefore(minutes))
  return {
    ...FIXED_FIELDS,
    ...calendarFields(calendar),
    id: resource.id,
    eventId: resource.id,
    seriesMasterId: resource.recurringEventId,
    originalInstanceTime: resource.originalStartTime && googleInstant(resource.originalStartTime),
    title: resource.summary,
    description: resource.description,
    location: resource.location,
    allDay: Boolean(resource.start?.date),
    timezone: resource.start?.timeZone ?? 'UTC',
    dtStart: googleInstant(resource.start),
    dtEnd: googleInstant(resource.end),
    rule: resource.recurrence?.find(isRuleLine)?.slice(RULE.length) ?? '',
    reminderList,
    hasAlarm: reminderList.length > 0,
  }
}

/** The starts that a series' own EXDATE lines leave out. */
function excludedStarts({ start = {}, recurrence = [] }: GoogleEvent): number[] {
  const first = `DTSTART;TZID=${start.timeZone ?? 'UTC'}:${basicForm(start.date ?? start.dateTime)}`
  return parseIcal(['BEGIN:VEVENT', first, ...recurrence, 'END:VEVENT'].join('\n'))[0]?.exdate ?? []
}

/**
 * A listing has a series once, and each changed or cancelled occurrence as an item of its own. Returns the single
 * events and changed occurrences, then the series with those starts excluded.
 */
export function formatListing(items: GoogleEvent[], calendar: Partial<OutsideCalendar>) {
  const all = items.map((resource) => ({ resource, event: format(resource, calendar) }))
  const { series = [], others = [] } = Object.groupBy(all, ({ resource }) =>
    resource.recurrence?.length ? 'series' : 'others',
  )
  const seriesById = new Map(series.map(({ event }) => [event.id, Object.assign(event, { exdate: [] as number[] })]))
  for (const { resource, event } of series) for (const start of excludedStarts(resource)) excludeReplaced(event, start)
  for (const { resource, event } of others) {
    const master = seriesById.get(event.seriesMasterId)
    if (!master || !Number.isFinite(event.originalInstanceTime)) continue
    if (resource.status === 'cancelled') master.exdate.push(event.originalInstanceTime!)
    else excludeReplaced(master, event.originalInstanceTime!)
  }
  return [...others, ...series].filter(({ resource }) => resource.status !== 'cancelled')
}

/** The event as a request body, and one body for each of its cancelled occurrences. */
export function requestBodies(event: OutsideEvent, eventId?: string) {
  const { timezone: timeZone, reminderList } = event
  const time = (instant: number): GoogleTime =>
    isSet(event.allDay) ? { date: utcDate(instant), timeZone } : { dateTime: wallTime(instant, timeZone), timeZone }
  const overrides = reminderList?.map(({ minutes }) => ({ method: 'popup', minutes }))
  const body = JSON.stringify({
    summary: event.title,
    location: event.location,
    description: event.description,
    exdate: event.exdate,
    recurringEventId: event.originalSyncId,
    start: time(event.dtStart),
    end: time(event.dtEnd ?? event.dtStart),
    reminders: overrides?.length ? { overrides, useDefault: false } : null,
    recurrence: event.rule ? [RULE + event.rule] : [],
  })
  const childs = cancelledStarts(event)
    .map(time)
    .map((start) =>
      JSON.stringify({ status: 'cancelled', recurringEventId: eventId, originalStartTime: start, start, end: start }),
    )
  return { body, childs }
}

/** An update replaces the whole event, so it must bring along what this program doesn't know, such as the guests. */
export function mergeUpdate(atGoogle: GoogleEvent, body: string): string {
  const changed: GoogleEvent = JSON.parse(body)
  if (changed.recurrence?.length)
    changed.recurrence.push(...(atGoogle.recurrence ?? []).filter((line) => !isRuleLine(line)))
  // The calendar's default reminders are never shown here, so the user can't have removed them.
  if (!changed.reminders && atGoogle.reminders?.useDefault) changed.reminders = atGoogle.reminders
  if (changed.reminders?.overrides && atGoogle.reminders?.overrides)
    changed.reminders.overrides = withMethods(changed.reminders.overrides, atGoogle.reminders.overrides)
  // Google hands out an event for some time after its deletion. The user's change brings it back.
  if (atGoogle.status === 'cancelled') changed.status = 'confirmed'
  return JSON.stringify({ ...atGoogle, ...changed })
}

/** This program knows only pop-ups. A reminder whose time has stayed also keeps its way, such as a mail. */
function withMethods(alerts: Alert[], atGoogle: Alert[]): Alert[] {
  const left = [...atGoogle]
  return alerts.map((alert) => {
    const at = left.findIndex(({ minutes }) => minutes === alert.minutes)
    return at < 0 ? alert : left.splice(at, 1)[0]!
  })
}
