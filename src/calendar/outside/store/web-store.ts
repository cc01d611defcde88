/** `CaldavWebStore`: the browser database in which the web build keeps the outside calendars. */
import { toHex } from '@/base/common/hex'
import { settings } from '@/base/common/settings'
import { isSameId, Pending, type RecordId } from '../../common/records'
import { getOpenId } from '../../helpers'
import type { SyncChanges } from '../common/compare'
import type { EventRow, OutsideAccount, OutsideCalendar, ProviderEvent } from '../common/records'
import { newLocalId, sha256 } from '../helpers'

/** Every account that logs in with this browser shares the database. `openid` is a digest that tells whose a record is. */
type Tagged<T> = T & { openid?: string }

interface Records {
  caldavAccount: Tagged<OutsideAccount>
  caldavCalendar: Tagged<OutsideCalendar>
  caldavEvent: EventRow
}
type StoreName = keyof Records

/** Each store's key, and its other indexes. */
const LAYOUT = {
  caldavAccount: [
    '_id',
    'openid account source authorization refresh_token syncURL frequency lastSyncTime status syncToken',
  ],
  caldavCalendar: ['accountURL', 'openid account_id accountDisplayName source ctag color syncToken canEdit visible'],
  caldavEvent: ['localId', 'eventURL accountURL etag content synced'],
} as const

/** The marks of the events whose change is still to be sent. */
export const unsentMarks = () => IDBKeyRange.bound(Pending.ADD, Pending.DELETE)

/** The page can't draw while it packs or unpacks records. */
const REQUESTS_AT_ONCE = 25

export const resultOf = <T>(request: IDBRequest<T>) =>
  new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

export const accountKey = (account?: string, source?: string, openid?: string) => `${account}:${source}:${openid}`

export class CaldavWebStore {
  readonly DBINFO = {
    NAME: 'Calendar',
    VERSION: 1,
    CALDAVACCOUNT: 'caldavAccount',
    CALDAVCALENDAR: 'caldavCalendar',
    CALDAVEVENT: 'caldavEvent',
  } as const
  DB: IDBDatabase | undefined
  openid = ''

  /** Waits for as long as nobody is logged in. */
  async openDb() {
    const opening = indexedDB.open(this.DBINFO.NAME, this.DBINFO.VERSION)
    opening.onupgradeneeded = () => {
      for (const [name, [keyPath, indexes]] of Object.entries(LAYOUT)) {
        const store = opening.result.createObjectStore(name, { keyPath })
        store.createIndex(keyPath, keyPath, { unique: true })
        for (const field of indexes.split(' ')) store.createIndex(field, field)
      }
    }
    this.DB = await resultOf(opening)
    await this.initDb()
  }

  /** Drops the calendars and events of whoever used this browser before. Their accounts stay, hidden by the tag. */
  async initDb() {
    this.openid = toHex(await sha256((await getOpenId()) + settings.outsideCalendars.accountTagSuffix))
    const calendars = await this.getAll({ dbName: 'caldavCalendar' })
    if (calendars.some(({ openid }) => openid !== this.openid)) await this.clearData()
  }

  /** Returns the record's key. */
  add<N extends StoreName>({ dbName, data }: { dbName: N; data: Partial<Records[N]> }) {
    const { account, source, openid } = data as Partial<Records['caldavAccount']>
    const record = dbName === 'caldavAccount' ? { ...data, _id: accountKey(account, source, openid) } : data
    return this.handleData([dbName], (store) => resultOf(store.add(record)) as Promise<string>)
  }

  delete({ dbName, key }: { dbName: StoreName; key: RecordId }) {
    return this.handleData([dbName], (store) => resultOf(store.delete(key)))
  }

  /** Puts the given fields over the stored record, or makes a record of them. */
  update<N extends StoreName>({ dbName, data }: { dbName: N; data: Partial<Records[N]> }) {
    return this.change(dbName, data, {})
  }

  /**
   * As `update`, but a sync or another tab may have removed the record, and a few fields alone would be no whole one: it
   * comes back only together with `others`.
   */
  change<N extends StoreName>(dbName: N, data: Partial<Records[N]>, others?: Partial<Records[N]>) {
    const key = (data as Record<string, RecordId>)[LAYOUT[dbName][0]]!
    return this.handleData([dbName], async (store) => {
      const stored = (await resultOf(store.get(key))) ?? others
      if (stored) store.put({ ...stored, ...data })
    })
  }

  get<N extends StoreName>({ dbName, key }: { dbName: N; key: RecordId }): Promise<Records[N] | undefined> {
    return this.handleData([dbName], (store) => resultOf(store.get(key)))
  }

  getAll<N extends StoreName>({ dbName }: { dbName: N }): Promise<Records[N][]> {
    return this.handleData([dbName], (store) => resultOf(store.getAll()))
  }

  search<N extends StoreName>(query: {
    dbName: N
    index: string
    value: RecordId | IDBKeyRange
  }): Promise<Records[N][]> {
    return this.handleData([query.dbName], async (store) => {
      const keys = await resultOf(store.index(query.index).getAllKeys(query.value))
      return inBatches<IDBValidKey, Records[N]>(keys, (key) => store.get(key))
    })
  }

  /** Stores the outcome of one sync: all of it or nothing. */
  handleMany(changes: SyncChanges) {
    return this.handleData(['caldavCalendar', 'caldavEvent'], async (calendars, events) => {
      const { openid } = this
      for (const { accountURL } of changes.calendarDeleteList) calendars.delete(accountURL)
      // Another tab may have stored the same sync meanwhile.
      const present = [...changes.calendarAddList, ...changes.calendarEditList]
      const stored = await inBatches(present, ({ accountURL }) => calendars.get(accountURL))
      for (const [at, calendar] of present.entries())
        calendars.put({ ...calendar, ...unsentChoices(stored[at]), openid })

      // The user may have changed an event since it was compared. Only the end of its calendar overrules that.
      const pending = new Set(await resultOf(events.index('synced').getAllKeys(unsentMarks())))
      const ended = new Set(changes.calendarDeleteList.map(({ accountURL }) => accountURL))
      const mayChange = ({ localId, accountURL }: EventRow) => !pending.has(localId) || ended.has(accountURL)
      const namesakes = await inBatches(
        changes.eventAddList,
        ({ eventURL }) => events.index('eventURL').getAll(eventURL!) as IDBRequest<EventRow[]>,
      )
      const isNew = ({ accountURL }: ProviderEvent, at: number) =>
        !namesakes[at]!.some((row) => row.accountURL === accountURL)
      await inBatches(changes.eventAddList.filter(isNew), (event) => events.add({ ...event, localId: newLocalId() }))
      await inBatches(changes.eventDeleteList.filter(mayChange), ({ localId }) => events.delete(localId))
      await inBatches(changes.eventEditList.filter(mayChange), (row) => events.put(row))
    })
  }

  async deleteCalendarAndEventByAccount(accountId: RecordId) {
    const calendars = await this.getAll({ dbName: 'caldavCalendar' })
    const keys = calendars
      .filter(({ account_id }) => isSameId(account_id, accountId))
      .map(({ accountURL }) => accountURL)
    // Events first: they can only be found through their calendar.
    await this.deleteEventByCalendar(keys)
    await this.handleData(['caldavCalendar'], (store) => inBatches(keys, (key) => store.delete(key)))
  }

  deleteEventByCalendar(accountURLs: string[]) {
    return this.handleData(['caldavEvent'], async (store) => {
      for (const accountURL of accountURLs) {
        await inBatches(await resultOf(store.index('accountURL').getAllKeys(accountURL)), (key) => store.delete(key))
      }
    })
  }

  clearData() {
    return this.handleData(['caldavEvent', 'caldavCalendar'], async (...stores) =>
      stores.forEach((each) => each.clear()),
    )
  }

  /** One transaction. The work may wait for nothing but its requests, or the browser commits early. */
  async handleData<T>(names: StoreName[], work: (...stores: IDBObjectStore[]) => Promise<T>): Promise<T> {
    if (!this.DB) throw new Error('The browser database is not open')
    const transaction = this.DB.transaction(names, 'readwrite')
    const ended = new Promise((resolve) => (transaction.oncomplete = transaction.onabort = resolve))
    try {
      const result = await work(...names.map((name) => transaction.objectStore(name)))
      if (((await ended) as Event).type === 'abort') throw transaction.error
      return result
    } catch (cause) {
      // A request that fails aborts the transaction by itself; a record that can't be stored at all doesn't.
      if (!transaction.error) transaction.abort()
      throw new Error(`transaction error: ${transaction.error ?? cause}`, { cause })
    }
  }
}

/** What the user has chosen here and the provider doesn't know. Only Google is ever told, and has colours to choose. */
function unsentChoices({ source, synced, visible, color }: Partial<OutsideCalendar> = {}) {
  return synced ? { synced, visible, ...(source === 'google' && { color }) } : {}
}

/** Makes one request for each item, and gives the results. */
async function inBatches<T, R>(items: T[], ask: (item: T) => IDBRequest<R>): Promise<R[]> {
  const results: R[] = []
  for (let at = 0; at < items.length; at += REQUESTS_AT_ONCE) {
    const requests = items.slice(at, at + REQUESTS_AT_ONCE).map(ask)
    // They are answered in order.
    await resultOf(requests.at(-1)!)
    results.push(...requests.map(({ result }) => result))
  }
  return results
}
