/**
 * What the clients of all providers share: the account, its timer and its sync. On the desktop the sync service reads
 * the providers and keeps the time; in the web build the client does both.
 */
import { isWeb } from '@/base/common/build'
import type { SyncServiceMessage } from '@/base/common/sync-messages'
import { eventBus } from '@/base/event-bus'
import { isSameId } from '../../common/records'
import { sendToSyncService } from '../../database'
import { getRandomInt } from '../../helpers'
import '../bus-events'
import { compareCalendar, compareEvent, type SyncChanges } from '../common/compare'
import { AccountStatus, DEFAULT_FREQUENCY } from '../common/records'
import type { EventRow, OutsideAccount, OutsideCalendar, ProviderEvent } from '../common/records'
import { logFailure } from '../helpers'
import type { OutsideTables } from '../store/tables'

/** Injected, because the store in turn starts and uses the clients. */
export interface ClientHost {
  tables: OutsideTables
  /** Stores the outcome of a sync in the page. */
  handleMany(changes: SyncChanges): Promise<unknown>
  /** Reads the store into memory again. */
  setCaldavData(): Promise<void>
  /** Sends the changes that haven't reached their provider yet. */
  pushPending(): void
}

/** Called, and awaited, once the provider has taken a change. */
export type Taken<T> = (record: T) => unknown

export type ListedCalendar = Omit<OutsideCalendar, 'source' | 'account_id'>

/** Accounts that have synced before don't all start at once. */
const FIRST_RUN_MS = [30_000, 900_000] as const

/** With these a provider refuses the credentials. Any other failure may pass by itself. */
const REFUSALS = new Set([400, 401, 403])

export abstract class OutsideCalendarClient {
  inverval: ReturnType<typeof setInterval> | undefined
  private firstRun: ReturnType<typeof setTimeout> | undefined
  private lastTurn: Promise<unknown> = Promise.resolve()
  private isEnded = false

  constructor(
    /** The live record, which the account pages show. */
    readonly account: OutsideAccount,
    protected readonly host: ClientHost,
  ) {}

  /** Both reject unless the listing is complete: what is missing from it gets deleted here. */
  abstract getCalendars(): Promise<OutsideCalendar[]>
  abstract getEvents(calendar: OutsideCalendar): Promise<ProviderEvent[]>

  // Absent where the provider is only read.
  insertEvent?(row: EventRow, taken: Taken<EventRow>): Promise<unknown>
  updateEvent?(row: EventRow, taken: Taken<EventRow>): Promise<unknown>
  deleteEvent?(row: EventRow, taken: Taken<EventRow>): Promise<unknown>
  updateCalendar?(calendar: OutsideCalendar, taken: Taken<OutsideCalendar>): Promise<unknown>

  /** Starts the timer of the web build. */
  init(first = true) {
    this.clear()
    if (!isWeb || this.account.status || this.isEnded) return
    // The failure is logged, and the next period tries again.
    const sync = () => this.syncByAccount().catch(() => {})
    const start = () => {
      if (first) void sync()
      const seconds = this.account.frequency || DEFAULT_FREQUENCY
      if (seconds > 0) this.inverval = setInterval(sync, seconds * 1000)
    }
    this.firstRun = setTimeout(start, this.account.lastSyncTime ? getRandomInt(...FIRST_RUN_MS) : 0)
  }

  clear() {
    clearTimeout(this.firstRun)
    clearInterval(this.inverval)
  }

  reset(frequency: number) {
    this.account.frequency = frequency
    if (frequency > 0) this.init()
    else this.clear()
  }

  /** Goes on with the credentials of a new login. */
  renew(account: OutsideAccount) {
    Object.assign(this.account, account)
    this.isEnded = false
    this.init()
  }

  /** The account is deleted: a sync that is under way stores nothing. */
  end() {
    this.isEnded = true
    this.clear()
  }

  private async hasEnded(): Promise<boolean> {
    // Another tab may have deleted it.
    if (isWeb && !this.isEnded && !(await this.host.tables.isLogin(this.account))) this.end()
    return this.isEnded
  }

  /** Syncs and pushes of one account take turns. Side by side they would store or send an event twice. */
  inTurn<T>(work: () => Promise<T>): Promise<T> {
    const turn = this.lastTurn.then(work)
    this.lastTurn = turn.catch(() => {})
    return turn
  }

  /** The desktop hands the message to the sync service, and waits for its report for as long as the service runs. */
  async syncByAccount(message?: SyncServiceMessage): Promise<void> {
    if (!isWeb) return this.askSyncService(message)
    try {
      await this.inTurn(() => this.syncInPage())
      this.host.pushPending()
    } catch (error) {
      logFailure(`The sync of a ${this.account.source} account`)(error)
      throw error
    } finally {
      eventBus.emit('CALDAV_EVENT_SYNC_FINISH')
    }
  }

  async compareNewAndOld(): Promise<SyncChanges> {
    const { tables } = this.host
    const { _id } = this.account
    const all = await this.getCalendars()
    // A calendar's address is its key. One that two accounts share stays with the account that brought it first.
    const others = (await tables.getCalendarList()).filter(({ account_id }) => !isSameId(account_id, _id))
    const listed = all.filter(({ accountURL }) => !others.some((other) => other.accountURL === accountURL))

    const calendarChanges = compareCalendar(listed, await tables.getCalendarListByAccount(_id))
    const changes: SyncChanges = { ...calendarChanges, eventAddList: [], eventEditList: [], eventDeleteList: [] }
    for (const { accountURL } of changes.calendarDeleteList) {
      changes.eventDeleteList = changes.eventDeleteList.concat(await tables.getEventListByCalendar(accountURL))
    }
    for (const calendar of listed) {
      const events = await this.getEvents(calendar)
      const stored = await tables.getEventListByCalendar(calendar.accountURL)
      compareEvent(events, stored, changes.eventAddList, changes.eventEditList, changes.eventDeleteList)
    }
    return changes
  }

  protected ownCalendar(calendar: ListedCalendar): OutsideCalendar {
    return { ...calendar, source: this.account.source, account_id: this.account._id }
  }

  protected async storeAccount() {
    if (!(await this.hasEnded())) await this.host.tables.updateRefreshToken(this.account)
  }

  /** Asks for a new login, and gives the error with which the work ends. The status is that of the HTTP reply. */
  protected refused(status: number | string): Error {
    if (REFUSALS.has(Number(status))) {
      this.account.status = AccountStatus.REFUSED
      this.clear()
    }
    eventBus.emit('CALDAV_ACCOUNT_FAIL', this.account)
    return new Error('登录凭证过期')
  }

  private async syncInPage() {
    if (await this.hasEnded()) throw new Error('The account has been deleted')
    const changes = await this.compareNewAndOld()
    if (await this.hasEnded()) return
    await this.host.handleMany(changes)
    // Also when nothing was new: another tab may have stored it first.
    await this.host.setCaldavData()
    this.account.lastSyncTime = Date.now()
    await this.storeAccount()
  }

  private askSyncService(message?: SyncServiceMessage) {
    return new Promise<void>((resolve, reject) => {
      const stop = eventBus.on('CALDAV_EVENT_SYNC_FINISH', (report) => {
        if (!isSameId(report?.account?._id, this.account._id)) return
        stop()
        if (report?.result === 1) resolve()
        else reject(new Error('The sync service reports a failure'))
      })
      sendToSyncService(message, () => {
        stop()
        reject(new Error('The sync service is down'))
      })
    })
  }
}
