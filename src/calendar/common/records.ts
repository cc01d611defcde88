/**
 * The calendar's records as the database, the cloud and the views hand them to each other. The same field may hold a
 * number from SQLite, a string from the cloud or a boolean from a form: read such fields with `isSet` or `Number`.
 */

/** A row id on the desktop, a cloud id in the web build, a made-up string while the record isn't stored yet. */
export type RecordId = number | string
export type Flag = boolean | number | string | null

export const isSet = (flag: Flag | undefined) => Boolean(flag) && flag !== '0'

/** Cloud ids are 0 or "0" until the cloud has assigned one. */
export const hasCloudId = (guid: RecordId | null | undefined): guid is RecordId => isSet(guid)

/** Ids arrive as numbers and as strings. A missing id equals nothing. */
export const isSameId = (a: RecordId | null | undefined, b: RecordId | null | undefined) =>
  a !== undefined && a !== null && String(a) === String(b)

/** What is still to be done with a record: the `synced` field, and the `status` of what travels to the cloud. */
export const Pending = {
  NONE: 0,
  ADD: 1,
  UPDATE: 2,
  DELETE: 3,
  /**
   * Outside events: the provider will never take the change. It stays here until the event changes there, and goes again
   * with the user's next one.
   */
  REFUSED: 4,
} as const

export const EventStatus = { NORMAL: 1, CANCELLED: 2 } as const

export const DataClass = { CALENDAR: 10, EVENT: 20 } as const

export type RecordKind = 'calendar' | 'event'

export interface Reminder {
  method: number
  /** Before the start. */
  minutes: number
}

export interface StoredRecord {
  _id?: RecordId
  id?: RecordId
  /** The cloud id. It has 64 bits, so the database hands it out as a string. */
  guid?: RecordId | null
  localId?: string
  cloudVersion?: number | string
  synced?: number
  /** Web build: counts the local changes, which tells whether the record changed while it was being sent. */
  revision?: number
  /** The provider of an outside calendar or event; own records have none. */
  source?: string
}

/** The id by which changed and cancelled occurrences name their series: its first id, until it has a cloud id. */
export const seriesIdOf = ({ guid, id }: StoredRecord) => (hasCloudId(guid) ? guid : id)

/** What a calendar is known by. Events in the cloud carry a copy, which is their only link to it. */
export interface CalendarFacts {
  accountName?: string
  accountType?: string
  displayName?: string
  ownerAccount?: string
  /** The cloud's spelling. */
  ownerAccout?: string
  /** Signed 32-bit ARGB. */
  color?: number | string
  visible?: number | string
}

export interface CalendarRecord extends StoredRecord, CalendarFacts {
  colorIndex?: number | string
  cal_sync10?: string
  /** Outside calendars: 1 when the user may write to it. */
  canEdit?: number
  /** Its place in the list of the settings. */
  index?: number
}

export interface EventRecord extends StoredRecord, CalendarFacts {
  calendarId?: RecordId
  title?: string
  description?: string
  location?: string
  locationDetail?: string
  dtStart: number
  /** A repeating event is stored with `duration` instead. */
  dtEnd?: number | null
  duration?: string | null
  originalDtStart?: number
  originalDtEnd?: number | null
  /** An RFC 5545 recurrence rule without "RRULE:". */
  rule?: string | null
  /** Starts of occurrences to leave out. */
  exdate?: (number | string)[]
  allDay?: Flag
  timezone?: string | null
  eventTimezone?: string
  /** The yearly repetition follows the lunar calendar. */
  lunarEvent?: Flag
  isShowLunar?: Flag
  birthLeapMonth?: number
  birthFebAddDays?: number
  hasAlarm?: Flag
  /** JSON in the database. */
  reminderList?: Reminder[] | string | null
  reminderAlertType?: number
  extendedProperties?: unknown
  eventStatus?: number
  /** A changed or cancelled occurrence names its series by `seriesIdOf`, and the start that it replaces. */
  originalSyncId?: RecordId | null
  originalInstanceTime?: number | null
  noteGuid?: string | null
  noteType?: string | null
  /** Exchange: the series of this occurrence. */
  seriesMasterId?: string
  // Added for the views.
  eventId?: RecordId
  calendarColor?: number | string
  eventColor?: string
  editable?: Flag
}

/** One occurrence: the event's fields with the occurrence's own start and end. */
export interface Occurrence extends EventRecord {
  dtEnd: number
}

/** The reminder of a note or to-do, as the notes hand it over. */
export interface NoteEventRecord extends EventRecord {
  noteGuid: string
  noteType: 'note' | 'todo'
}

export interface OperationResult<T = unknown> {
  success: boolean
  data?: T
  message?: string
}

export const succeeded = <T>(data: T) => ({ success: true, data, message: '成功' })
