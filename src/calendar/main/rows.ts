/** Builds the rows of `Calendar` and `Events`. Every column is named here: no name comes from a page's record. */
import { Account, displayNameFormat } from '../common/built-in-calendars'
import { durationFormat, endOf, isRepeatEvent } from '../common/dates'
import { EventStatus, isSet, type CalendarFacts, type CalendarRecord, type EventRecord } from '../common/records'

/**
 * JavaScript counts months from 0.
 */
const FEBRUARY = 1
const SHORT_FEBRUARY_DAYS = 28

export const nowAsText = () => String(Date.now())

/**
 * Only null and undefined are replaced by the defaults, so a hidden calendar with `visible` 0
 * stays hidden.
 */
export function getCalendarDbOperItem(calendar: CalendarRecord = {}) {
  return {
    isModified: 1,
    sync_events: 1,
    deleted: '0',
    accountName: calendar.accountName ?? Account.CUSTOM,
    accountType: calendar.accountType ?? 'LOCAL',
    displayName: calendar.displayName ?? '',
    calendar_access_level: 700,
    ownerAccount: calendar.ownerAccount ?? Account.LOCAL,
    maxReminders: 5,
    visible: calendar.visible ?? 1,
    colorIndex: calendar.colorIndex ?? '0',
    color: calendar.color ?? 0,
    cal_sync10: nowAsText(),
  }
}

/**
 * The calendar matters only for birthdays, and may be left out. A record that doesn't say whether
 * it is all-day is taken as all-day.
 */
export function getEventDbOperItem(event: EventRecord, calendar: CalendarFacts = {}) {
  const end = endOf(event)
  const isRepeating = isRepeatEvent(event)
  // A single event is stored with its end and no duration, a repeating one with its duration and
  // no end. For a weekly event from 10:00 to 11:00, `dtEnd` is null and `duration` covers the
  // hour, while `originalDtEnd` still holds 11:00 of the first day. Whoever reads a repeating row
  // must work the end out from the duration, as the reconciliation does.
  return {
    calendar_id: event.calendarId,
    isModified: 1,
    deleted: 0,
    title: event.title,
    dtStart: event.dtStart,
    dtEnd: isRepeating ? null : end,
    originalDtStart: event.dtStart,
    originalDtEnd: end,
    lunarEvent: isSet(event.lunarEvent) ? 1 : 0,
    BirthdayState: 0,
    birthLeapMonth: event.birthLeapMonth || 0,
    birthFebAddDays: displayNameFormat(calendar.displayName) === 'birthday' ? daysPastShortFebruary(event.dtStart) : 0,
    BirthdayAlertState: 0,
    isShowLunar: isSet(event.isShowLunar) ? -1 : 0,
    timezone: event.timezone,
    allDay: isSet(event.allDay ?? true) ? 1 : 0,
    hasAlarm: isSet(event.hasAlarm) ? 1 : 0,
    description: event.description,
    rule: event.rule,
    duration: isRepeating ? durationFormat(event.dtStart, end) : null,
    reminderList: asJson(event.reminderList),
    reminderAlertType: event.reminderAlertType,
    eventStatus: event.eventStatus || EventStatus.NORMAL,
    dirty: 0,
    location: event.location,
    locationDetail: '',
    eventTimezone: event.timezone,
    accessLevel: 0,
    hasExtendedProperties: 0,
  }
}

/** A string is JSON already: the record was read from the database. */
export const asJson = (value: unknown) => (typeof value === 'string' ? value : value ? JSON.stringify(value) : null)

/**
 * For 29 February it gives 29 - 28 = 1, for 28 February 0, and for earlier days of that month a
 * negative number. Other months give 0.
 */
function daysPastShortFebruary(start: number): number {
  // Month and day are read in the computer's time zone, so the same timestamp can fall on another
  // day elsewhere.
  const date = new Date(start)
  return date.getMonth() === FEBRUARY ? date.getDate() - SHORT_FEBRUARY_DAYS : 0
}
