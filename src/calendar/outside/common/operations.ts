/** What a page can ask of the main process for the outside calendars: the operations of `caldavDao`, and a sign-in. */
import type { WriteResult } from '@/data/common/write-result'
import type { RecordId } from '../../common/records.ts'
import type { EventRow, NewAccount, OutsideAccount, OutsideCalendar, UnsentEdits } from './records.ts'

export type Frequency = Pick<OutsideAccount, '_id' | 'frequency'>
export type AccountName = Pick<NewAccount, 'account' | 'source'>
export type CalendarChange = Pick<OutsideCalendar, 'accountURL'> & Partial<OutsideCalendar>
export type EventChange = Pick<EventRow, 'localId'> &
  Partial<Omit<EventRow, 'unsent'>> & {
    /** These join what is still to be sent. */
    edits?: UnsentEdits
    /** These have been sent. One that the user has changed again meanwhile stays to be sent. */
    sent?: UnsentEdits
  }
export type OwnedEventRow = EventRow & { account_id?: RecordId | null }

/** Columns that only the sync service reads. */
export interface ServiceColumns {
  active?: number
  reminder_lastupdate?: number
}

export interface CaldavOperations {
  insertAccount(account: NewAccount): WriteResult<OutsideAccount>
  /** Sets every column: what the record lacks becomes null. */
  updateRefreshToken(account: OutsideAccount): OutsideAccount
  setFrequency(change: Frequency): Frequency
  /** The account's calendars and events stay until the sync service removes them. */
  deleteAccount(account: Pick<OutsideAccount, '_id'>): WriteResult<Pick<OutsideAccount, '_id'>>
  getAccountList(): OutsideAccount[]
  getAccountBySeriesMasterId(eventURL: string): Pick<OutsideCalendar, 'account_id' | 'accountURL'>[]
  isLogin(name: AccountName): boolean

  getCalendarList(accountId?: RecordId): OutsideCalendar[]
  updateCalendar(change: CalendarChange): CalendarChange

  /** All events of the calendar, or the next `limit` of them: thousands in one reply would hold the main process up. */
  getEventListByCalendar(calendar: string | { accountURL: string; afterId: number; limit: number }): EventRow[]
  getEventList(filter?: { isPending: true }): OwnedEventRow[]
  countEventByAccount(accountId: RecordId): number
  addEvent(row: EventRow & ServiceColumns): EventRow
  updateEvent(change: EventChange & ServiceColumns): EventChange
  deleteEvent(row: Pick<EventRow, 'localId'>): WriteResult<Pick<EventRow, 'localId'>>
}

declare module '@/base/common/bridge' {
  interface BridgeMethods {
    /** Shows a provider's sign-in page. Returns the address that it ends at, or nothing when the user closes it. */
    'calendar/signIn': (page: { url: string; redirect: string }) => string | undefined
  }
}
