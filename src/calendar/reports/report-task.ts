/** The content of the daily usage report: how the calendar is set up, and what the events of the day look like. */
import { sendTask } from '@/analytics/entry-points'
import { EVENT_ID } from '@/analytics/events/calendar'
import { getJsonParse } from '@/base/common/json'
import type { AppInfo } from '@/data/common/app-info'
import { Account } from '../common/built-in-calendars'
import type { ReportingTimeRow } from '../common/database-operations'
import { DEFAULT_ZONE } from '../common/dates'
import { isSet, type CalendarRecord, type Occurrence } from '../common/records'
import { ruleParts } from '../common/recurrence/rule'
import { commonList, specialList } from '../common/reminders'
import { endCode, endPartOf, remindTime } from './view-reports'

export interface UsageReport {
  /**
   * Empty when no report has been stored yet; `queryReportingTime` then reports at once.
   */
  reportObj: ReportingTimeRow | ''
  /**
   * Without it `reportTask` sends nothing at all, not even the events.
   */
  appInfo?: AppInfo
  calendars: CalendarRecord[]
  eventList: { listEvents: Occurrence[]; listMatter: Occurrence[] }
}

/**
 * Accounts that are not listed get 7 in `contentParams`, which is why that number is left out
 * here.
 */
const ACCOUNT_CODES = new Map<string | undefined, number>([
  [Account.LOCAL, 1],
  [Account.WORK, 2],
  [Account.BIRTHDAY, 3],
  [Account.ANNIVERSARY, 4],
  [Account.COUNTDOWN, 5],
  [Account.NOTES, 6],
  [Account.CUSTOM, 8],
])
/**
 * The plain frequencies. `ruleCode` gives out 5, 6, 8 and 9 for special cases before it looks
 * here, and 1 when nothing fits.
 */
const FREQUENCY_CODES = new Map(Object.entries({ DAILY: 2, WEEKLY: 3, MONTHLY: 4, YEARLY: 7 }))

/**
 * Sends one task for the settings and then one for each event, so a day with three events makes
 * four tasks.
 */
export function reportTask({ appInfo, calendars, eventList }: UsageReport) {
  if (!appInfo) return
  sendTask({ eventId: EVENT_ID.EVENT_WATCH[0], params: settingsParams(appInfo, calendars) })
  for (const event of [...eventList.listEvents, ...eventList.listMatter]) {
    sendTask({ eventId: EVENT_ID.EVENT_CONTENT[0], params: contentParams(event) })
  }
}

function settingsParams(appInfo: AppInfo, calendars: CalendarRecord[]) {
  const { calendarWeekStartDate, daySchedule, extData4 } = appInfo
  // The field comes either parsed or as JSON text. A null passes as an object here, which does no
  // harm because `smart_schedule` tests `extData4` before it reads the switches.
  const switches = (typeof extData4 === 'object' ? extData4 : getJsonParse(extData4)) as { analysisOn?: boolean }
  // Compared as strings, since the setting and the list may hold the same number in different
  // types. The first choice gets code 2, and an unknown one is left undefined.
  const timedChoice = commonList.findIndex(({ value }) => String(value) === String(daySchedule))
  // A week start of 0, or one that isn't a number, is sent as "7". An `otherCalendar` of 1 becomes
  // 2.
  return {
    schedule_type: calendars.map(({ displayName }) => displayName).join('&'),
    week_start_date: String(Number(calendarWeekStartDate) || 7),
    calendar: Number(appInfo.otherCalendar) + 1,
    time_zone_priority: appInfo.timeZoneOn,
    show_weeks: appInfo.calendarWeekOn,
    default_rem_time_calendar: timedChoice < 0 ? undefined : timedChoice + 2,
    default_rem_time_all: labelCode(appInfo.fullDaySchedule, 2),
    default_rem_time_birthday: labelCode(appInfo.birthday, 3),
    default_rem_time_com: labelCode(appInfo.commemorationDay, 3),
    default_rem_time_rec: labelCode(appInfo.countdownDay, 3),
    smart_schedule: !extData4 || switches.analysisOn ? 1 : 0,
    time_zone: appInfo.timeZoneType === DEFAULT_ZONE ? '1' : '0',
  }
}

/**
 * The code is the label's place in `specialList`, counted from 1. An unknown label gives -1 + 1 =
 * 0, which becomes undefined, so it can't be taken for a choice. An empty setting gets the
 * caller's `whenEmpty`.
 */
function labelCode(stored: string | undefined, whenEmpty: number): number | undefined {
  if (!stored) return whenEmpty
  const { label } = getJsonParse(stored) as { label?: string }
  return specialList.findIndex((choice) => choice.label === label) + 1 || undefined
}

function contentParams(event: Occurrence) {
  // Undefined for an account outside the table: such an event is sent with `from` 3 and
  // `schedule_type` 7, while one of the local account has 1 and 1.
  const accountCode = ACCOUNT_CODES.get(event.accountName)
  return {
    from: event.accountName === Account.NOTES ? 2 : accountCode ? 1 : 3,
    schedule_type: accountCode ?? 7,
    rerule: ruleCode(event.rule ?? '', isSet(event.lunarEvent)),
    end_rerule: event.rule?.includes('COUNT=') ? 3 : endCode(endPartOf(event)),
    if_allday: isSet(event.allDay) ? 1 : 0,
    start_type: isSet(event.isShowLunar) ? 2 : 1,
    remind_time: remindTime(event),
    time_zone: event.timezone === DEFAULT_ZONE ? 1 : 0,
    place: event.location ? 1 : 0,
    remarks: event.description ? 1 : 0,
    start_dt: event.dtStart,
    end_dt: event.dtEnd,
  }
}

/** Not quite the code that the views report: of the monthly weekdays only the second Friday counts here. */
function ruleCode(rule: string, isLunar: boolean): number {
  const { FREQ = '' } = ruleParts(rule)
  // Has to come first, because an interval outweighs the frequency: "FREQ=WEEKLY;INTERVAL=2" gives
  // 9 and not 3.
  if (rule.includes('INTERVAL=')) return 9
  // Tested before the table, which would give 7 for every yearly rule.
  if (FREQ === 'YEARLY' && isLunar) return 8
  if (FREQ === 'MONTHLY' && rule.includes('BYDAY=2FR')) return 5
  if (FREQ === 'MONTHLY' && rule.includes('BYMONTHDAY=-1')) return 6
  // An event without a rule has an empty `FREQ` and ends here with 1.
  return FREQUENCY_CODES.get(FREQ) ?? 1
}
