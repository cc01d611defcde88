/** The operations of the calendar database that a page can run, each with its one argument and its answer. */
import type { AppInfo } from '@/data/common/app-info'
import type { WriteResult } from '@/data/common/write-result'
import type { PaletteEntry } from './colors.ts'
import type { EventsPart } from './packed-events.ts'
import type { CalendarRecord, EventRecord, NoteEventRecord, Occurrence, RecordId } from './records.ts'

/** A row of the table `Events`. */
export interface EventRow extends EventRecord {
  _id: number
  calendar_id: number
  isModified?: number
}

export interface TimeRange {
  rStart: number
  rEnd: number
}

export interface ReportingTimeRow {
  id: number
  reportTime: number
  openId: string
  reportContent: string
}

/** `lastSyncId` is the `Sync` row that tells the sync service of the change. A refusal has its reason as `data`. */
export type WriteReply<Id = number> = WriteResult<{ lastSyncId?: Id } | string | []>

export interface CalendarOperations {
  queryCalendars(): CalendarRecord[]
  queryVisibleCalendars(): CalendarRecord[]
  /** Always answers the notes' calendar, or an empty object. */
  queryCalendarByAccountName(accountName?: string): CalendarRecord
  queryColors(accountName?: string): PaletteEntry[]
  queryEvents(): EventRecord[]
  /** How all events are best divided, and one part's events as JSON; see `packed-events.ts`. */
  queryEventParts(): EventsPart[]
  queryPackedEvents(part: EventsPart): string
  queryEventsByIds(ids: RecordId[]): EventRow[]
  getCalendarEvents(): EventRow[]
  getEventsByCalendarId(calendarId: RecordId): EventRow[]
  getEventDetail(eventId: RecordId): EventRow | undefined
  queryNoteEvent(noteGuids: string[]): EventRow[]
  queryEventsByTitle(query: TimeRange & { keyWord: string }): Occurrence[]
  queryEventsByIdAndTime(query: { eventId: RecordId; rStart: number }): Occurrence[]
  queryEventsByTimeRange(range: TimeRange): Occurrence[]
  queryQuorDaysMatter(range: TimeRange): Occurrence[]

  getReportingTime(): void
  /** `reportObj` is empty when the account's row had to be created. */
  queryReportingTimeByOpendId(account: { openId: string }): { reportObj: ReportingTimeRow | ''; appInfo?: AppInfo }
  updateReportingTime(report: { reportObj: ReportingTimeRow | '' }): WriteResult<{ updres: WriteResult }>

  insertCalendars(calendar: CalendarRecord): WriteReply
  updateCalendars(calendar: CalendarRecord): WriteReply
  setCalendarVisible(change: { calendarId: RecordId; visible: number }): WriteReply
  deleteCalendars(calendarId: RecordId): WriteReply
  insertEvent(event: EventRecord): WriteReply
  updateEvent(change: { eventItem: EventRecord }): WriteReply
  /** `eventItem.id` is the series. */
  updateChildEvent(change: { eventItem: EventRecord; originalInstanceTime: number; newEvent?: EventRecord }): WriteReply
  deleteEvent(event: { eventId: RecordId }): WriteReply<number[]>
  deleteChildEvent(occurrence: { eventId: RecordId; originalInstanceTime: number }): WriteReply
  /**
   * For occurrences that were changed or cancelled before their series had a cloud id: they go up once it has one.
   * Answers their `Sync` rows.
   */
  linkToUploadedSeries(): number[]

  /** These three answer the guids of the notes that they have handled. */
  createNoteEvent(records: NoteEventRecord[]): string[]
  updateNoteEvent(records: NoteEventRecord[]): string[]
  deleteNoteEvent(noteGuids?: string[]): string[]

  /** Returns the number of rows settled, or an empty list when it has failed. */
  handleEventSyncedItems(): number | []
}

export type OperationName = keyof CalendarOperations

/** The named operations as the main process implements them. */
export type Implemented<Names extends OperationName = OperationName> = {
  [Name in Names]: (...argument: Parameters<CalendarOperations[Name]>) => Promise<ReturnType<CalendarOperations[Name]>>
}
