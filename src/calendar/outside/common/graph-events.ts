/** Converts between the events of Microsoft Graph and the program's events. */
import { DEFAULT_ZONE } from '../../common/dates.ts'
import { isSet } from '../../common/records.ts'
import { formatRule, reverseFormatRule, type GraphRecurrence } from './graph-rules.ts'
import { knownZone, windowsZone } from './ical/zone-names.ts'
import { zoneOfRule } from './own-zone.ts'
import { alertBefore, calendarFields, rememberAsShown, FIXED_FIELDS } from './records.ts'
import type { OutsideCalendar, OutsideEvent } from './records.ts'
import { basicForm, instantOf, wallTime } from './wall-time.ts'

/**
 * A clock reading without an offset. It names an instant only together with the zone beside it, so
 * the two must be changed as a pair.
 */
interface GraphTime {
  dateTime: string
  timeZone: string
}

/**
 * The same shape serves both for what Graph replies and for the stored text that reverseFormat
 * writes, so format must be able to read either.
 */
export interface GraphEvent {
  id: string
  '@odata.etag'?: string
  changeKey?: string
  iCalUId?: string
  transactionId?: string
  type?: 'singleInstance' | 'occurrence' | 'exception' | 'seriesMaster'
  seriesMasterId?: string
  subject?: string
  body?: { contentType: string; content?: string }
  location?: { locationType?: string; displayName?: string }
  start?: GraphTime
  end?: GraphTime
  isAllDay?: boolean
  /**
   * This flag decides whether there is a reminder. The minutes below can be filled in although it
   * is false.
   */
  isReminderOn?: boolean
  reminderMinutesBeforeStart?: number
  recurrence?: GraphRecurrence | null
  /** Only in the stored form: Graph doesn't know it. */
  timezone?: string
}

/**
 * Sent when an event has no reminder of its own. isReminderOn still says whether it counts.
 */
const DEFAULT_REMINDER_MINUTES = 15

/** Graph replies in UTC, as every request asks. What was written here for a series has the series' own zone. */
const graphInstant = ({ dateTime, timeZone }: Partial<GraphTime> = {}) =>
  instantOf(basicForm(dateTime), knownZone(timeZone ?? '') ?? 'UTC')
/**
 * Both halves come from the same zone. 01:00 UTC in Asia/Shanghai becomes 09:00 with that zone's
 * Windows name, and graphInstant turns the pair back into the same instant.
 */
const graphTime = (instant: number, zone: string): GraphTime => ({
  dateTime: wallTime(instant, zone),
  timeZone: windowsZone(zone),
})

/**
 * The shared fields are spread first, so the event's own values win over them. An empty iCalUId
 * also falls back to Graph's id. The rule gets the start only for a timed event: whole days end at
 * the last date's midnight, such as UNTIL=20230131T000000Z, while timed ones need the series'
 * clock and zone.
 */
export function format(event: GraphEvent, calendar: Partial<OutsideCalendar>, localId?: string): OutsideEvent {
  const dtStart = graphInstant(event.start)
  return rememberAsShown({
    ...FIXED_FIELDS,
    ...calendarFields(calendar),
    visible: calendar.visible,
    accountName: 'caldav',
    editable: 0,
    id: event.id,
    guid: event.iCalUId,
    eventId: event.iCalUId || event.id,
    localId,
    caldavStatus: event.type,
    seriesMasterId: event.seriesMasterId,
    title: event.subject,
    description: event.body?.content,
    location: event.location?.displayName,
    allDay: event.isAllDay,
    timezone: event.timezone || (event.isAllDay ? 'UTC' : DEFAULT_ZONE),
    dtStart,
    dtEnd: graphInstant(event.end),
    ruleTimezone: knownZone(event.recurrence?.range.recurrenceTimeZone ?? '') ?? event.timezone ?? 'system',
    rule: event.recurrence ? formatRule(event.recurrence, event.isAllDay ? undefined : dtStart) : '',
    hasAlarm: event.isReminderOn,
    reminderList: event.isReminderOn ? [alertBefore(event.reminderMinutesBeforeStart ?? 0)] : [],
  })
}

/**
 * The result holds a GraphEvent as JSON that format can read back. The added timezone keeps the
 * event's own zone, which the start can't tell, since a single event is sent in UTC.
 */
export function reverseFormat(event: OutsideEvent) {
  // An earlier version sent every series in UTC, where some fell on the day before.
  const ruleTimezone = event.ruleTimezone === 'UTC' ? 'system' : event.ruleTimezone
  // Graph repeats a series by the dates and clocks of its start's zone.
  const zone = event.rule ? zoneOfRule({ ...event, ruleTimezone }) : 'UTC'
  // Only the first reminder is sent: of 10 and 30 minutes, Graph gets 10. A missing end becomes
  // the start. The recurrence is null and not undefined for a single event, because JSON.stringify
  // would drop an undefined field.
  const content = JSON.stringify({
    id: event.id,
    subject: event.title,
    isAllDay: isSet(event.allDay),
    iCalUId: event.eventId,
    timezone: event.timezone,
    isReminderOn: isSet(event.hasAlarm),
    type: event.rule ? 'seriesMaster' : 'singleInstance',
    start: graphTime(event.dtStart, zone),
    end: graphTime(event.dtEnd ?? event.dtStart, zone),
    body: { contentType: 'text', content: event.description },
    location: { locationType: 'default', displayName: event.location },
    seriesMasterId: event.seriesMasterId,
    reminderMinutesBeforeStart: event.reminderList?.[0]?.minutes ?? DEFAULT_REMINDER_MINUTES,
    recurrence: event.rule ? reverseFormatRule(event.rule, event.dtStart, zone) : null,
  })
  // Graph's own id travels as eventURL, while id holds the eventId, which format takes from
  // iCalUId where there is one.
  return {
    accountURL: String(event.calendarId),
    content,
    etag: event.etag,
    eventURL: String(event.id),
    id: event.eventId,
  }
}
