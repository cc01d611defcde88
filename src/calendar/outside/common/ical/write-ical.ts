/** Writes events as iCalendar text: the form in which the desktop keeps them for the sync service. */
import { DEFAULT_ZONE } from '../../../common/dates.ts'
import { isSet } from '../../../common/records.ts'
import type { GoogleEvent } from '../google-events.ts'
import { cancelledStarts, type OutsideEvent } from '../records.ts'
import { basicForm, utcDate, wallTime } from '../wall-time.ts'
import { escapeText, quoteParameter } from './content-lines.ts'

/**
 * A resource with useDefault doesn't say how many minutes its calendar's default has, so this
 * stands in for them.
 */
const GOOGLE_DEFAULT_REMINDER_MINUTES = 30

/**
 * Takes the lines of each event without their BEGIN and END, which are added here. Long lines
 * aren't folded.
 */
const calendarText = (name: string, events: string[][]) =>
  [
    'BEGIN:VCALENDAR',
    'PRODID:-//Google Inc//Google Calendar 70.9054//EN',
    'VERSION:2.0',
    'CALSCALE:GREGORIAN',
    `X-WR-CALNAME:${name}`,
    ...events.flatMap((lines) => ['BEGIN:VEVENT', ...lines, 'END:VEVENT']),
    'END:VCALENDAR',
  ].join('\r\n')

/** A reminder after the start becomes one before it. */
const alarmLines = (minutes = 0) => [
  'BEGIN:VALARM',
  'ACTION:DISPLAY',
  'DESCRIPTION:This is an event reminder',
  `TRIGGER:-P0DT0H${Math.abs(minutes)}M0S`,
  'END:VALARM',
]

/**
 * For whole days in Shanghai this gives ";TZID=Asia/Shanghai;VALUE=DATE". A zone with ":", ";" or
 * "," is quoted, or contentLines would end the parameter too early.
 */
const timeParameters = (zone: string | undefined, isDate: boolean) =>
  (zone ? `;TZID=${quoteParameter(zone)}` : '') + (isDate ? ';VALUE=DATE' : '')

/**
 * Several instants share one line, separated by commas, as EXDATE needs. Whole days are stored as
 * midnight UTC and so take their UTC date: the clock of a zone west of it would show the day
 * before.
 */
function timeLine(name: string, event: OutsideEvent, ...instants: number[]): string {
  const zone = event.timezone || DEFAULT_ZONE
  const isDate = isSet(event.allDay)
  const times = instants.map((instant) => basicForm(isDate ? utcDate(instant) : wallTime(instant, zone)))
  return `${name}${timeParameters(zone, isDate)}:${times.join()}`
}

function eventLines(event: OutsideEvent): string[] {
  const cancelled = cancelledStarts(event)
  // A missing start or end becomes the present moment. The RRULE line is written for single events
  // too, with nothing after the colon.
  return [
    timeLine('DTSTART', event, event.dtStart || Date.now()),
    timeLine('DTEND', event, event.dtEnd || Date.now()),
    `RRULE:${event.rule ?? ''}`,
    ...(cancelled.length ? [timeLine('EXDATE', event, ...cancelled)] : []),
    // The provider's id is kept in the row.
    'UID:0',
    `DESCRIPTION:${escapeText(event.description)}`,
    `LOCATION:${escapeText(event.location)}`,
    'SEQUENCE:0',
    'STATUS:CONFIRMED',
    `SUMMARY:${escapeText(event.title)}`,
    'TRANSP:OPAQUE',
    ...(event.reminderList ?? []).flatMap(({ minutes }) => alarmLines(minutes)),
  ]
}

/** The changed occurrences of a series follow it, each naming the start that it replaces. */
export function createIcalByEvent(event: OutsideEvent, changedOccurrences: OutsideEvent[] = []): string {
  // The replaced start is written with the series' zone and kind of day, not the occurrence's,
  // because it names a slot of the series. The occurrence itself may have moved to another zone or
  // become a whole day. Each one must have its originalInstanceTime.
  const changed = changedOccurrences.map((occurrence) => [
    timeLine('RECURRENCE-ID', event, occurrence.originalInstanceTime!),
    ...eventLines(occurrence),
  ])
  // All events here have the same UID, so RECURRENCE-ID alone tells the changed occurrences from
  // the series when the text is read back.
  return calendarText('', [eventLines(event), ...changed])
}

export function createIcal(resource: GoogleEvent): string {
  const { start = {}, end = {}, reminders = {} } = resource
  const parameters = timeParameters(start.timeZone, Boolean(start.date))
  // Chosen by the start and used for both lines, so that the end has the same form as the start
  // and fits the shared parameters.
  const field = start.dateTime ? 'dateTime' : 'date'
  // The default wins over any overrides. Otherwise each override gets an alarm of its own,
  // whatever its method.
  const alarms = reminders.useDefault
    ? [GOOGLE_DEFAULT_REMINDER_MINUTES]
    : (reminders.overrides ?? []).map(({ minutes }) => minutes).filter(Boolean)
  const lines = [
    `DTSTART${parameters}:${basicForm(start[field])}`,
    `DTEND${parameters}:${basicForm(end[field])}`,
    ...(resource.recurrence ?? []).slice(0, 1),
    `DTSTAMP:${basicForm(resource.updated)}`,
    `UID:${resource.iCalUID ?? ''}`,
    `CREATED:${basicForm(resource.created)}`,
    `DESCRIPTION:${escapeText(resource.description)}`,
    `LAST-MODIFIED:${basicForm(resource.updated)}`,
    `LOCATION:${escapeText(resource.location)}`,
    `SEQUENCE:${resource.sequence ?? 0}`,
    `STATUS:${resource.status ?? ''}`,
    `SUMMARY:${escapeText(resource.summary)}`,
    'TRANSP:OPAQUE',
    ...alarms.flatMap((minutes) => alarmLines(minutes)),
  ]
  return calendarText(resource.creator?.email ?? '', [lines])
}
