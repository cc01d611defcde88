/**
 * `moduleData`: the JSON in which a calendar or an event travels to the cloud and the phone. Its keys, their order and
 * which values are strings are the phone's; a key whose value is undefined is left out.
 */
import { Account } from './built-in-calendars.ts'
import { DEFAULT_COLOR, PALETTE } from './colors.ts'
import { DAY_MS, DEFAULT_ZONE, durationFormat, endOf, isRepeatEvent, timestampFormat } from './dates.ts'
import { EventStatus, isSet, type CalendarFacts, type CalendarRecord, type EventRecord } from './records.ts'
import type { RecordId } from './records.ts'
import { remindersOf } from './reminders.ts'

/** What makes an event a changed or cancelled occurrence of a series. */
export interface SeriesLink {
  parentGuid?: RecordId | null
  /**
   * The start that the occurrence had in its series, in milliseconds; 0 and null both count as
   * none.
   */
  replacedStart?: number | null
  isCancelled?: boolean
}

/**
 * `Date` counts months from 0.
 */
const FEBRUARY = 1
const DEFAULT_ALERT_TYPE = 2

/**
 * Reads the link back from a stored event's own fields. For an ordinary event it has no effect:
 * `eventFields` leaves out a missing guid and writes a missing start as 0.
 */
export const seriesLinkOf = (
  event: Pick<EventRecord, 'originalSyncId' | 'originalInstanceTime' | 'eventStatus'>,
): SeriesLink => ({
  parentGuid: event.originalSyncId,
  replacedStart: event.originalInstanceTime,
  isCancelled: event.eventStatus === EventStatus.CANCELLED,
})

/**
 * Both 0 and "0" hide; a missing value counts as visible.
 */
const visibleText = ({ visible }: CalendarFacts) => (String(visible) === '0' ? '0' : '1')
/**
 * The cloud's spelling wins when both are there, and `||` passes over empty names too.
 */
const ownerOf = (calendar: CalendarFacts) => calendar.ownerAccout || calendar.ownerAccount || Account.LOCAL

/**
 * Overrides the plain fields for a cancelled occurrence. Keys that are already in `fields` keep
 * their place when they are overridden after the spread, so the order of the text stays the same;
 * those set to undefined vanish in `JSON.stringify`.
 */
export function getModuleData(event: EventRecord, calendar: CalendarFacts, link: SeriesLink = {}): string {
  const fields = eventFields(event, calendar, link)
  // A cancellation without a start keeps the event's own times, but still carries the cancelled
  // status and `dirty` "1" from `eventFields`.
  if (!link.isCancelled || !link.replacedStart) return JSON.stringify(fields)
  return JSON.stringify({
    ...fields,
    dtStart: timestampFormat(link.replacedStart),
    originalDtStart: link.replacedStart,
    originalDtEnd: fields.dtEnd,
    rule: undefined,
    duration: undefined,
    reminderList: undefined,
    reminderAlertType: 0,
    hasAlarm: 0,
  })
}

/**
 * The order of the keys in the returned literal is the order in the text, so a new key must go
 * where the phone expects it.
 */
export function eventFields(event: EventRecord, calendar: CalendarFacts = {}, link: SeriesLink = {}) {
  // Read once, so that all times that fall back to it agree with each other.
  const now = Date.now()
  // Decides how the length travels: a repeating event has a `duration` and no `dtEnd`, any other
  // an empty `duration` and a `dtEnd`.
  const isRepeating = isRepeatEvent(event)
  // A `dtStart` of 0 counts as missing and becomes the current time.
  const start = timestampFormat(event.dtStart || now)
  return {
    calendarId: event.calendarId,
    title: event.title || '',
    displayName: calendar.displayName,
    accountName: calendar.accountName || Account.LOCAL,
    accountType: 'LOCAL',
    ownerAccout: ownerOf(calendar),
    color: String(calendar.color ?? 0),
    visible: visibleText(event),
    eventStatus: link.isCancelled ? EventStatus.CANCELLED : EventStatus.NORMAL,
    originalInstanceTime: link.replacedStart || 0,
    originalSyncId: link.parentGuid ? String(link.parentGuid) : undefined,
    dirty: link.isCancelled ? '1' : '0',
    location: event.location || undefined,
    description: event.description || undefined,
    lunarEvent: isSet(event.lunarEvent),
    birthFebAddDays: calendar.displayName === '生日' && new Date(start).getMonth() === FEBRUARY ? 1 : 0,
    birthLeapMonth: event.birthLeapMonth || 0,
    isShowLunar: isSet(event.isShowLunar) ? -1 : 0,
    timezone: event.timezone || DEFAULT_ZONE,
    allDay: isSet(event.allDay),
    rule: event.rule || '',
    duration: isRepeating ? durationFormat(event.dtStart, endOf(event)) : '',
    originalDtStart: event.originalDtStart || now,
    dtStart: start,
    originalDtEnd: event.originalDtEnd || now,
    // The phone ends a day on its last millisecond.
    dtEnd: isRepeating ? undefined : event.dtEnd || (event.dtStart || now) + DAY_MS - 1,
    reminderAlertType: event.reminderAlertType ?? DEFAULT_ALERT_TYPE,
    hasAlarm: isSet(event.hasAlarm) ? 1 : 0,
    reminderList: remindersOf(event),
    sync_data8: '0',
    extendedProperties: event.extendedProperties || undefined,
  }
}

/**
 * The fallbacks differ from those of an event: a missing account name becomes `Account.CUSTOM`
 * instead of `Account.LOCAL`, and a colour of 0 becomes `DEFAULT_COLOR`, where an event writes
 * "0".
 */
export function getCalendarModuleData(calendar: CalendarRecord): string {
  return JSON.stringify({
    accountName: calendar.accountName || Account.CUSTOM,
    accountType: calendar.accountType || 'LOCAL',
    displayName: calendar.displayName,
    color: String(calendar.color || DEFAULT_COLOR),
    colorIndex: calendar.colorIndex || '1',
    visible: visibleText(calendar),
    ownerAccout: ownerOf(calendar),
    cal_sync10: calendar.cal_sync10 || '0',
    colorList: PALETTE,
  })
}
