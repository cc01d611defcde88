/** `CaldavWebDB`: the web build's outside accounts, calendars and events, over the browser database. */
import { Pending, type RecordId } from '../../common/records'
import type { AccountName, CalendarChange, EventChange, Frequency } from '../common/operations'
import { nextUnsent } from '../common/unsent-edits'
import { asListed, type EventRow, type NewAccount, type OutsideAccount } from '../common/records'
import { syncList } from '../sync-list'
import { accountCrypto } from './account-crypto'
import type { OutsideTables } from './tables'
import { accountKey, CaldavWebStore, resultOf, unsentMarks } from './web-store'

/**
 * Without `sent` every stored row passes. With it, the row must still carry the same mark and
 * content, so a row that was edited after `sent` was read is left as it is.
 */
const isAsSent = (sent?: EventRow) => (stored: Partial<EventRow>) =>
  !sent || (stored.synced === sent.synced && stored.content === sent.content)

export class CaldavWebDB extends CaldavWebStore implements OutsideTables {
  /** Returns the account's key. */
  async insertAccount(account: NewAccount) {
    // `getAccountList` finds the accounts by this field, so it has to be set before the row is
    // stored.
    const tagged = { ...account, openid: this.openid }
    const _id = await this.add({ dbName: 'caldavAccount', data: await accountCrypto.encryptAccount(tagged) })
    // The client is kept under the key that the database has just returned, so the row has to be
    // added first. It gets the account unencrypted.
    syncList.add({ ...tagged, _id })
    return _id
  }

  async deleteAccount({ _id }: { _id?: RecordId }) {
    if (!_id) return
    // The client ends before its rows go. The account's own row goes last: when removing the
    // calendars and events fails, the account is still there and the deletion can be repeated.
    syncList.delete(_id)
    await this.deleteCalendarAndEventByAccount(_id)
    await this.delete({ dbName: 'caldavAccount', key: _id })
  }

  async updateRefreshToken(account: OutsideAccount) {
    await this.update({ dbName: 'caldavAccount', data: await accountCrypto.encryptAccount(account) })
  }

  setFrequency({ _id, frequency }: Frequency) {
    return this.change('caldavAccount', { _id, frequency })
  }

  async isLogin({ account, source }: AccountName) {
    return Boolean(await this.get({ dbName: 'caldavAccount', key: accountKey(account, source, this.openid) }))
  }

  async getAccountList() {
    const accounts = await this.search({ dbName: 'caldavAccount', index: 'openid', value: this.openid })
    return Promise.all(accounts.map((account) => accountCrypto.decryptAccount(account)))
  }

  /** @public */
  async getAccountItem(key: RecordId): Promise<Partial<OutsideAccount>> {
    const account = await this.get({ dbName: 'caldavAccount', key })
    // An unknown key gives an empty object, so callers have to test a field and not the result
    // itself.
    return account ? accountCrypto.decryptAccount(account) : {}
  }

  async getCalendarList() {
    const calendars = await this.search({ dbName: 'caldavCalendar', index: 'openid', value: this.openid })
    // The calendar's URL, which is also its key in the table, serves as its `guid`.
    return calendars.map((calendar) => ({ ...asListed(calendar), guid: calendar.accountURL }))
  }

  getCalendarListByAccount(accountId: RecordId) {
    return this.search({ dbName: 'caldavCalendar', index: 'account_id', value: accountId })
  }

  async getAccountIdByCalendarId(accountURL: string) {
    return (await this.get({ dbName: 'caldavCalendar', key: accountURL }))?.account_id
  }

  getEventListByCalendar(accountURL: string) {
    return this.search({ dbName: 'caldavEvent', index: 'accountURL', value: accountURL })
  }

  /** @public */
  getEventListNoCalendar() {
    return this.getAll({ dbName: 'caldavEvent' })
  }

  /** Counts the first calendar that has any. */
  async countEventByAccount(accountId: RecordId) {
    for (const { accountURL } of await this.getCalendarListByAccount(accountId)) {
      const { length } = await this.getEventListByCalendar(accountURL)
      // The result tells whether the account has events, not how many: calendars with 0, 4 and 7
      // events give 4.
      if (length) return length
    }
    return 0
  }

  async getPendingEvents() {
    const rows = await this.search({ dbName: 'caldavEvent', index: 'synced', value: unsentMarks() })
    // An earlier version could store a few fields of an event that was gone.
    const whole = rows.filter(({ accountURL }) => accountURL)
    // An event's account is looked up through its calendar's row. When that row is gone,
    // `account_id` is undefined and the event is still returned.
    return Promise.all(
      whole.map(async (row) => ({ ...row, account_id: await this.getAccountIdByCalendarId(row.accountURL) })),
    )
  }

  storeCalendar(change: CalendarChange) {
    return this.change('caldavCalendar', change)
  }

  storeNewEvent(data: EventRow) {
    return this.add({ dbName: 'caldavEvent', data })
  }

  storeEvent({ accountURL, edits, sent, ...change }: EventChange, asSent?: EventRow) {
    return this.handleData(['caldavEvent'], async (store) => {
      // A missing row starts from its `accountURL` alone. Without that URL nothing is written, so
      // no event comes into being that belongs to no calendar. For a row that exists, the stored
      // URL stays.
      const stored: EventRow | undefined = (await resultOf(store.get(change.localId))) ?? (accountURL && { accountURL })
      if (!stored || !isAsSent(asSent)(stored)) return
      // A change that sets the mark to `NONE` clears the unsent edits. Any other, also one without
      // a mark, works them out from the row as it was before the change.
      const unsent = change.synced === Pending.NONE ? undefined : nextUnsent(stored, edits, sent)
      // The order matters: the change wins over the stored fields, and the new `unsent` over both.
      store.put({ ...stored, ...change, unsent })
    })
  }

  removeEvent(key: string, sent?: EventRow) {
    return this.handleData(['caldavEvent'], async (store) => {
      // A missing row counts as one without mark and content.
      if (isAsSent(sent)((await resultOf(store.get(key))) ?? {})) store.delete(key)
    })
  }
}
