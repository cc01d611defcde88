/** `syncList`: the client of each outside account. */
import type { RecordId } from '../common/records'
import { CaldavClient } from './clients/caldav-client'
import { ExchangeClient } from './clients/exchange-client'
import { GoogleClient } from './clients/google-client'
import type { ClientHost, OutsideCalendarClient } from './clients/outside-calendar-client'
import type { OutsideAccount } from './common/records'

/**
 * Holds one client for each account id. `open` has to come before `add`, because the clients need
 * its host; `CaldavWebDB` then adds and deletes clients as accounts come and go.
 */
class SyncList {
  /** By the account's `_id` as a string. */
  readonly list = new Map<string, OutsideCalendarClient>()
  private host: ClientHost | undefined

  /** Starts the clients of the stored accounts. */
  async open(host: ClientHost) {
    this.host = host
    // An account that already has a client keeps it, so opening again doesn't replace a client
    // that is in use.
    for (const account of await host.tables.getAccountList()) if (!this.get(account._id)) this.add(account)
  }

  get(accountId: RecordId | null | undefined) {
    // As a string, 7 and "7" find the same client.
    return this.list.get(String(accountId))
  }

  get accounts(): OutsideAccount[] {
    return [...this.list.values()].map(({ account }) => account)
  }

  add(account: OutsideAccount) {
    if (!this.host) throw new Error('The outside calendars are not loaded')
    // Any source other than these two is treated as CalDAV.
    const Client =
      account.source === 'exchange' ? ExchangeClient : account.source === 'google' ? GoogleClient : CaldavClient
    this.list.set(String(account._id), new Client(account, this.host))
  }

  delete(accountId: RecordId) {
    // Ends the client while the list still has it; an unknown id does nothing.
    this.get(accountId)?.end()
    this.list.delete(String(accountId))
  }
}

export const syncList = new SyncList()
