/** What the outside calendars, their settings pages and the calendar's views tell each other. */
import type { RecordId } from '../common/records'
import type { GraphEvent } from './common/graph-events'
import type { NewAccount, OutsideAccount, Source } from './common/records'

export interface LoginRequest {
  source: Source
  /** From the CalDAV form, which has checked it. A repeated login has the stored account's `_id`. */
  account?: NewAccount | OutsideAccount
  /** The user has been asked to log in again, so the account may be known. */
  isRepeated?: boolean
}

/** The sync service's report. */
export interface SyncReport {
  account?: Partial<OutsideAccount>
  /** 1 is success. */
  result?: number
}

/** The session entry by which the CalDAV form learns that a stored account must log in again. */
export const AGAIN_LOGIN_KEY = 'caldavAgainLogin'

declare module '@/base/event-bus' {
  interface BusEvents {
    CALDAV_LOGIN: (request: LoginRequest) => void
    CALDAV_LOGIN_FINISH: () => void
    CALDAV_SYNC_START: () => void
    CALDAV_EVENT_SYNC_FINISH: (report?: SyncReport) => void
    CALDAV_ACCOUNT_FAIL: (account: Partial<OutsideAccount>, isFromSyncService?: boolean) => void
    // The views keep the occurrences of Exchange series themselves.
    exchangeRecurrenceEventInsert: (instances: GraphEvent[], calendarId: string) => void
    exchangeRecurrenceEventUpdate: (instances: GraphEvent[], calendarId: string, isSeries: boolean) => void
    exchangeRecurrenceEventDelete: (deleted: { calendarId: string; eventId: RecordId; all: boolean }) => void
    exchangeRecurrenceEventClear: () => void
  }
}
