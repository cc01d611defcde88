/** What each build's store of outside calendars offers. Accounts go in and come out with their credentials in the clear. */
import type { RecordId } from '../../common/records'
import type { AccountName, CalendarChange, EventChange, Frequency, OwnedEventRow } from '../common/operations'
import type { EventRow, NewAccount, OutsideAccount, OutsideCalendar } from '../common/records'

export interface OutsideTables {
  /** Also starts the account's client. */
  insertAccount(account: NewAccount): Promise<unknown>
  /** Also stops the account's client. */
  deleteAccount(account: { _id?: RecordId }): Promise<unknown>
  updateRefreshToken(account: OutsideAccount): Promise<unknown>
  setFrequency(change: Frequency): Promise<unknown>
  isLogin(name: AccountName): Promise<boolean | undefined>
  getAccountList(): Promise<OutsideAccount[]>

  getCalendarList(): Promise<OutsideCalendar[]>
  getCalendarListByAccount(accountId: RecordId): Promise<OutsideCalendar[]>
  getEventListByCalendar(accountURL: string): Promise<EventRow[]>
  /** Above 0 exactly when the account has events. */
  countEventByAccount(accountId: RecordId): Promise<number | undefined>
  /** The rows with a change that the provider hasn't taken yet, and may take. */
  getPendingEvents(): Promise<OwnedEventRow[]>

  // These write the given fields and no others. Each takes its place among the writes as soon as it is called.
  storeCalendar(change: CalendarChange): Promise<unknown>
  storeNewEvent(row: EventRow): Promise<unknown>
  /**
   * An event stays in its calendar. The calendar's address is for one that a sync has removed meanwhile: it comes back.
   * After a send, `sent` is the row as it was sent: one that was changed in another tab meanwhile stays as it is.
   */
  storeEvent(change: EventChange, sent?: EventRow): Promise<unknown>
  removeEvent(localId: string, sent?: EventRow): Promise<unknown>
}
