/** Reads the events of iCalendar text. The text comes from foreign servers: what can't be read is skipped. */
import { DAY_MINUTES, DAY_MS, MINUTE_MS } from '../../../common/dates.ts'
import { EventStatus, type Reminder } from '../../../common/records.ts'
import { alertBefore, calendarFields, FIXED_FIELDS, type OutsideCalendar, type OutsideEvent } from '../records.ts'
import { basicForm, instantOf, wallTime } from '../wall-time.ts'
import { contentLines, unescapeText, type ContentLine } from './content-lines.ts'
import { zoneNamed } from './zone-names.ts'

/**
 * The lines of alarms are kept out, because an alarm may have a UID or SUMMARY of its own that
 * would pass for the event's.
 */
interface Component {
  lines: ContentLine[]
  /** The TRIGGER of each alarm. */
  triggers: (ContentLine | undefined)[]
}

/**
 * The length of "20230105". A longer value has a time of day.
 */
const DATE_LENGTH = 8

/** One record for each VEVENT, in the order of the text. */
export function parseIcal(text: string, calendar: Partial<OutsideCalendar> = {}): OutsideEvent[] {
  const shared = { ...FIXED_FIELDS, ...calendarFields(calendar), visible: calendar.visible, accountName: 'caldav' }
  const components = eventComponents(text)
  const series = components.filter((component) => !lastLine(component, 'RECURRENCE-ID'))
  // Gathered before any event is read, since a changed occurrence can stand before its series in
  // the text, and slot needs to know whether that series has whole days.
  const uidsOfWholeDays = new Set(series.filter(isAllDay).map((component) => lastLine(component, 'UID')?.value))
  return components.map((component) => ({ ...shared, ...readEvent(component, uidsOfWholeDays) }))
}

const lastLine = ({ lines }: Component, name: string) => lines.findLast((line) => line.name === name)

/**
 * Either line can tell the zone and whether the event has whole days, so an event with only a
 * DTEND still gets both.
 */
const firstTime = ({ lines }: Component) => lines.find(({ name }) => name === 'DTSTART' || name === 'DTEND')

function isAllDay(component: Component): boolean | undefined {
  const first = firstTime(component)
  return first && first.value.length <= DATE_LENGTH
}

/**
 * A new BEGIN:VEVENT discards an event that was never closed, together with any open alarm.
 * Without that reset, the lines of the next event would be taken for an alarm's and lost.
 */
function eventComponents(text: string): Component[] {
  const complete: Component[] = []
  let event: Component | undefined
  let alarm: { trigger?: ContentLine } | undefined
  for (const line of contentLines(text)) {
    const is = (name: string, value: string) => line.name === name && line.value.trim() === value
    if (is('BEGIN', 'VEVENT')) [event, alarm] = [{ lines: [], triggers: [] }, undefined]
    else if (!event) continue
    else if (is('END', 'VEVENT')) {
      complete.push(event)
      event = undefined
    } else if (is('BEGIN', 'VALARM')) alarm = {}
    else if (!alarm) event.lines.push(withKnownZone(line, text))
    else if (line.name === 'TRIGGER') alarm.trigger = line
    else if (is('END', 'VALARM')) {
      // Pushed even without a TRIGGER, so that hasAlarm still counts this alarm.
      event.triggers.push(alarm.trigger)
      alarm = undefined
    }
  }
  return complete
}

/**
 * The whole text goes along, because a zone may be defined only by a VTIMEZONE in it.
 */
function withKnownZone(line: ContentLine, text: string): ContentLine {
  const { TZID } = line.parameters
  return TZID ? { ...line, parameters: { ...line.parameters, TZID: zoneNamed(TZID, text) } } : line
}

function readEvent(component: Component, uidsOfWholeDays: Set<string | undefined>): OutsideEvent {
  const { lines, triggers } = component
  const last = (name: string) => lastLine(component, name)
  const text = (name: string) => last(name) && unescapeText(last(name)!.value)

  const uid = last('UID')?.value
  const allDay = isAllDay(component)
  const timezone = (!allDay && firstTime(component)?.parameters.TZID) || 'UTC'

  // The second parameter lets a line with several values, such as EXDATE, be read one value at a
  // time with the line's own zone.
  function instant(line: ContentLine | undefined, value = line?.value ?? '') {
    // A day is the same everywhere, whichever zone its line names.
    if (allDay && value.length <= DATE_LENGTH) return instantOf(value, 'UTC')
    // The line's own zone comes first, then a "Z", then the event's zone. An EXDATE of
    // 20230107T090000 without a zone is thus 01:00 UTC when the event is in Shanghai.
    return instantOf(value, line?.parameters.TZID || (value.endsWith('Z') ? 'UTC' : timezone))
  }

  /** Names an occurrence of the series. One of whole days may also be named by its midnight. */
  function slot(line: ContentLine, value = line.value) {
    if (!uidsOfWholeDays.has(uid)) return instant(line, value)
    if (!value.endsWith('Z')) return instantOf(value.slice(0, DATE_LENGTH), 'UTC')
    // In Asia/Shanghai, 20230105T160000Z shows 00:00 on the 6th, which is the day meant. With UTC
    // as the zone it stays 16:00 on the 5th, and rounding to the nearest midnight gives the 6th as
    // well.
    const clock = instantOf(basicForm(wallTime(instantOf(value, 'UTC'), timezone)), 'UTC')
    // When nothing tells the zone, its midnight is less than half a day away.
    return Math.round(clock / DAY_MS) * DAY_MS
  }

  const dtStart = instant(last('DTSTART'))
  const duration = last('DURATION')
  // Used only without a DTEND. PT1H30M gives 90 minutes. With no duration either, whole days last
  // one day and a timed event has no length.
  const length = duration ? durationMinutes(duration.value) * MINUTE_MS : allDay ? DAY_MS : 0
  // Unlike the other properties, EXDATE may be repeated and each line may list several values, so
  // all of them are gathered. Doubles and unreadable values are dropped below.
  const excluded = lines
    .filter(({ name }) => name === 'EXDATE')
    .flatMap((line) => line.value.split(',').map((value) => slot(line, value)))
  const recurrence = last('RECURRENCE-ID')
  // The added value keeps a changed occurrence from sharing its series' id: "a" becomes
  // "a20230112T090000".
  const id = recurrence ? `${uid}${recurrence.value}` : uid

  return {
    id,
    eventId: id,
    title: text('SUMMARY'),
    description: text('DESCRIPTION'),
    location: text('LOCATION'),
    rule: last('RRULE')?.value,
    allDay,
    timezone,
    dtStart,
    dtEnd: last('DTEND') ? instant(last('DTEND')) : dtStart + length,
    exdate: excluded.length ? [...new Set(excluded.filter(Number.isFinite))] : undefined,
    reminderList: triggers.map((trigger) => reminderOf(trigger, dtStart)),
    hasAlarm: triggers.length > 0,
    ...(last('STATUS')?.value === 'CANCELLED' && { eventStatus: EventStatus.CANCELLED }),
    ...(recurrence && {
      recurrenceId: recurrence.value,
      seriesMasterId: uid,
      originalInstanceTime: slot(recurrence),
    }),
  }
}

function reminderOf(trigger: ContentLine | undefined, start: number): Reminder {
  // The alarm counts, although it names no time.
  if (!trigger) return {} as Reminder
  const { parameters, value } = trigger
  // Negative durations lie before the start, while a Reminder counts those minutes as positive.
  // Subtracting from 0 avoids a negative zero.
  if (parameters.VALUE !== 'DATE-TIME') return alertBefore(0 - durationMinutes(value))
  // An offset at the end, such as +0800, becomes "UTC+08:00". A value with a "Z" or nothing gives
  // plain "UTC".
  const zone = `UTC${/[+-]\d\d:?\d\d$/.exec(value)?.[0].replace(/(\d\d)(\d\d)/, '$1:$2') ?? ''}`
  return alertBefore(Math.floor((start - instantOf(value, zone)) / MINUTE_MS))
}

/** "-P1DT2H" gives -1560. Seconds don't count. */
function durationMinutes(duration: string): number {
  // A unit that the text lacks counts as 0.
  const amount = (unit: string) => Number(new RegExp(`(\\d{1,9})${unit}`).exec(duration)?.[1] ?? 0)
  const minutes = (7 * amount('W') + amount('D')) * DAY_MINUTES + 60 * amount('H') + amount('M')
  return duration.includes('-') ? -minutes : minutes
}
