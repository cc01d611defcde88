/** The records of outside calendars: accounts at a provider, their calendars, and their events as stored and as shown. */
import type { CalendarRecord, EventRecord, RecordId, Reminder } from '../../common/records.ts'

export type Source = 'caldav' | 'dingtalk' | 'icloud' | 'feishu' | 'google' | 'exchange'

/** Of a calendar whose provider gives it no colour. */
export const defaultColor = '#7EA9FF'

export const DEFAULT_FREQUENCY = 900
export const MANUAL_FREQUENCY = -1

export const AccountStatus = { SIGNED_IN: 0, REFUSED: 1 } as const

export interface NewAccount {
  /** The user's name at the provider. */
  account: string
  source: Source
  /** The value of the `Authorization` header. Like `refresh_token`, it is in the clear only in the page's memory. */
  authorization?: string | null
  refresh_token?: string | null
  syncURL: string
  /** Seconds between automatic syncs. */
  frequency?: number | null
  status?: number | null
  lastSyncTime?: number | null
  syncToken?: string | null
}

export interface OutsideAccount extends NewAccount {
  _id: RecordId
}

export function withoutCredentials<T extends Partial<NewAccount>>(account: T) {
  const { authorization: _authorization, refresh_token: _refreshToken, ...others } = account
  return others
}

export interface OutsideCalendar extends CalendarRecord {
  source: Source
  account_id: RecordId
  accountDisplayName: string
  /** The calendar's path or id at the provider, and its key here. */
  accountURL: string
  /** Changes when the calendar does. */
  ctag?: string
  color?: string
  visible: number
}

/** The names under which an outside calendar stands beside the user's own. */
export const asListed = (calendar: OutsideCalendar): OutsideCalendar => ({
  ...calendar,
  id: calendar.accountURL,
  displayName: calendar.accountDisplayName,
  accountName: 'caldav',
  // Some servers append an alpha pair.
  color: calendar.color?.slice(0, 7).toLowerCase(),
})

/** The program shows the holidays by itself, so such a calendar starts hidden. */
export const isHolidayCalendar = (name: string) => name.includes('节假日')

/** An event as its provider lists it. A series is one of these. */
export interface ProviderEvent {
  accountURL: string
  /** The event's path or id at the provider. An event added here has none until it is sent. */
  eventURL?: string | null
  etag?: string
  /** iCalendar text, the JSON of an `OutsideEvent`, or the JSON of a Graph event. */
  content: string
}

export interface EventRow extends ProviderEvent {
  _id?: number
  localId: string
  /** One of `Pending`. */
  synced?: number
  unsent?: UnsentEdits
}

/** The changes of an event that its provider has yet to take. An event without this record is sent whole. */
export type UnsentEdits = Record<string, UnsentPart>

interface UnsentPart {
  /** Tells a change from an earlier one of the same fields. */
  edit: string
  /** Of the provider's request. */
  fields: Record<string, unknown>
  /** The same fields as they stood at the provider when the change was first sent there. */
  sentOver?: Record<string, unknown>
}

const shownFields = ({ title, description, location, hasAlarm, reminderList, ...event }: OutsideEvent) => {
  const { allDay, dtStart, dtEnd, timezone, rule, ruleTimezone, exdate } = event
  const time = { allDay, dtStart, dtEnd, timezone, rule, ruleTimezone, exdate }
  // A form may change a reminder in place.
  return { title, description, location, hasAlarm, reminderList: reminderList?.map((each) => ({ ...each })), ...time }
}

export interface OutsideEvent extends EventRecord {
  timezone?: string
  exdate?: number[]
  /**
   * The entries of `exdate` that a changed occurrence replaces, or that the provider's own rule excludes. It must never
   * hear of them as cancelled.
   */
  replacedStarts?: number[]
  reminderList?: Reminder[]
  /** A changed occurrence from iCalendar text has its RECURRENCE-ID as written, and as `originalInstanceTime`. */
  recurrenceId?: string
  /** Of an event from Graph: the zone by whose dates it repeats. Its `timezone` may be only a default. */
  ruleTimezone?: string
  /** Graph's type of the event. */
  caldavStatus?: string
  accountId?: RecordId
  accountURL?: string
  eventURL?: string | null
  etag?: string
  /** What the user could change, as it was shown. A changed copy still has it, which tells what the user has changed. */
  shown?: ReturnType<typeof shownFields>
}

/** What the user changes from now on is told from the event as it is now. */
export const rememberAsShown = <T extends OutsideEvent>(event: T): T =>
  Object.assign(event, { shown: shownFields(event) })

/** What every event takes from its calendar. */
export const calendarFields = (calendar: Partial<OutsideCalendar>) => ({
  displayName: calendar.accountDisplayName ?? '',
  calendarId: calendar.accountURL,
  accountId: calendar.account_id,
  eventColor: calendar.color,
  editable: calendar.canEdit,
  source: calendar.source,
})

/** Outside events never follow or show the lunar calendar, and have one kind of alert. */
export const FIXED_FIELDS = { lunarEvent: 0, isShowLunar: 0, reminderAlertType: 2 } as const

export const alertBefore = (minutes: number): Reminder => ({ method: 1, minutes })

export const cancelledStarts = ({ exdate = [], replacedStarts = [] }: OutsideEvent) =>
  exdate.filter((start) => !replacedStarts.includes(start))

export function exclude(series: OutsideEvent, start: number) {
  series.exdate = [...new Set(series.exdate).add(start)]
}

/** Takes the occurrence out of its series, because another event stands for it. */
export function excludeReplaced(series: OutsideEvent, start: number) {
  exclude(series, start)
  series.replacedStarts = [...(series.replacedStarts ?? []), start]
}
