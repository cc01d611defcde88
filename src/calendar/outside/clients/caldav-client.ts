/** `CaldavClient`: one CalDAV account, which is only read. On the desktop it stays idle: the sync service reads there. */
import { isWeb } from '@/base/common/build'
import { eventBus } from '@/base/event-bus'
import { CALENDAR_LIST_BODY, calendarQueryBody, HOME_SET_BODY, multigetBody } from '../common/caldav-bodies'
import type { OutsideAccount, OutsideCalendar, ProviderEvent } from '../common/records'
import { logFailure } from '../helpers'
import { followed } from './http'
import { askPrincipal, davHeaders, getHttpData } from './caldav-relay'
import { xmlToCalendarHomeSetHref, xmlToCurrentUserPrincipalHref, xmlToDisplayNameArr } from './multistatus'
import { OutsideCalendarClient, type ClientHost } from './outside-calendar-client'

export class CaldavClient extends OutsideCalendarClient {
  /** The path of the collection that holds the account's calendars; empty until it has been found. */
  displaynameUrl = ''

  constructor(account: OutsideAccount, host: ClientHost) {
    super(account, host)
    if (isWeb) void this.initCaldavSync()
  }

  override renew(account: OutsideAccount) {
    // It may be another user or server now.
    this.displaynameUrl = ''
    super.renew(account)
  }

  async initCaldavSync() {
    try {
      await this.discover()
      this.init()
    } catch (error) {
      logFailure('The discovery of a CalDAV account')(error)
      // The account list waits for the first sync of a new account.
      eventBus.emit('CALDAV_EVENT_SYNC_FINISH')
      // The next sync looks again. That of a new account would come at once, and fail in the same way.
      this.init(Boolean(this.account.lastSyncTime))
    }
  }

  async getCalendars() {
    if (!this.displaynameUrl) await this.discover()
    const home = this.displaynameUrl
    const calendars = await xmlToDisplayNameArr(
      await this.ask('PROPFIND', home, CALENDAR_LIST_BODY),
      'displayname',
      home,
    )
    // The server's root is only a guess, and no reason to believe that the calendars are gone.
    if (!home && !calendars.length) throw new Error("The CalDAV server doesn't say where the calendars are")
    return calendars.map((calendar) => this.ownCalendar(calendar))
  }

  async getEvents({ accountURL }: OutsideCalendar) {
    const { source } = this.account
    const events = await this.report(accountURL, calendarQueryBody(source))
    return source === 'feishu' && events.length ? this.getEventContent(events, accountURL) : events
  }

  /** Feishu lists its events without their data. */
  getEventContent(events: ProviderEvent[], accountURL: string) {
    return this.report(accountURL, multigetBody(events.map(({ eventURL }) => eventURL!)))
  }

  /** Returns the server's reply, which names the user's principal. */
  async checkLogin(url: string): Promise<string> {
    const reply = await askPrincipal(url, this.account.authorization)
    if (typeof reply !== 'string') throw this.refused(reply.errorCode)
    return reply
  }

  getHomeSetXml(principalUrl: string) {
    return getHttpData(principalUrl, 'PROPFIND', HOME_SET_BODY, davHeaders(this.account.authorization, '0'))
  }

  private async report(accountURL: string, body: string) {
    return xmlToDisplayNameArr(await this.ask('REPORT', accountURL, body), 'calendarData', accountURL)
  }

  private async discover() {
    const principal = xmlToCurrentUserPrincipalHref(await this.checkLogin(this.account.syncURL))
    const homeSet = await this.getHomeSetXml(this.urlOf(principal))
    const href = typeof homeSet === 'string' ? xmlToCalendarHomeSetHref(homeSet) : ''
    // A large service sends each user to a host of their own.
    const elsewhere = /^https?:\/\//.test(href) ? new URL(followed(href, this.account.syncURL)) : undefined
    if (elsewhere) this.account.syncURL = elsewhere.origin
    this.displaynameUrl = elsewhere?.pathname ?? href
  }

  /** Without the slash an href such as ".evil.example/" would change the host that gets the password. */
  private urlOf(href: string): string {
    return this.account.syncURL + (href && href.replace(/^\/?/, '/'))
  }

  private async ask(method: string, href: string, body: string): Promise<string> {
    const reply = await getHttpData(this.urlOf(href), method, body, davHeaders(this.account.authorization, '1'))
    if (typeof reply !== 'string') throw this.refused(reply.errorCode)
    return reply
  }
}
