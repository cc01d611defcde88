/** `ExchangeClient`: one Exchange account, through Microsoft Graph. It also answers the views' questions about series. */
import { showToast } from '@/ui-kit/feedback/message'
import { format, type GraphEvent } from '../common/graph-events'
import { AccountStatus, defaultColor, isHolidayCalendar } from '../common/records'
import type { EventRow, OutsideAccount, OutsideCalendar, ProviderEvent } from '../common/records'
import { flatMapInSlices } from '../helpers'
import { EXCHANGEINFO } from '../providers'
import { JSON_BODY } from './http'
import { isFailure, isGone, isResource, mustGoAgain, OAuthClient, type Failure } from './oauth-client'
import type { ClientHost, Taken } from './outside-calendar-client'

interface GraphCalendar {
  id: string
  changeKey: string
  name?: string
  hexColor?: string
}

type EventAddress = Pick<ProviderEvent, 'accountURL' | 'eventURL'>

const OFFLINE_NOTICE_EVERY_MS = 300_000
/** The session entry in which the views keep the period on screen: start, "~", end. */
const PERIOD_KEY = 'caldavEventTimePeriod'
const SELECT = `$select=${EXCHANGEINFO.select}`
const TOP = '$top=1000'

const CALENDARS = `${EXCHANGEINFO.URL.syncURL}/me/calendars`
const calendarUrl = (id: string) => `${CALENDARS}/${encodeURIComponent(id)}`
const eventsUrl = ({ accountURL }: EventAddress) => `${calendarUrl(accountURL)}/events`
const eventUrl = (event: EventAddress) => `${eventsUrl(event)}/${encodeURIComponent(event.eventURL!)}`
const period = (start = '', end = '') =>
  `startDateTime=${encodeURIComponent(start)}&endDateTime=${encodeURIComponent(end)}`

export class ExchangeClient extends OAuthClient {
  /** When the user was last told that the computer is offline. */
  lastTime = 0

  constructor(account: OutsideAccount, host: ClientHost) {
    super(account, host)
    this.init()
  }

  async getCalendars() {
    return (await this.getData<GraphCalendar>(CALENDARS)).map(({ id, changeKey, name = '', hexColor }) =>
      this.ownCalendar({
        accountURL: id,
        accountDisplayName: name,
        ctag: changeKey,
        color: hexColor || defaultColor,
        visible: Number(!isHolidayCalendar(name)),
        canEdit: 0,
      }),
    )
  }

  /** Single events and series, without occurrences. */
  async getEvents({ accountURL }: OutsideCalendar) {
    return flatMapInSlices(await this.getData(`${eventsUrl({ accountURL })}?${SELECT}&${TOP}`), (event) => [
      { accountURL, eventURL: event.id, etag: event['@odata.etag'], content: JSON.stringify(event) },
    ])
  }

  /** The occurrences of all series in a period; with a search text, those whose title holds it. @public */
  async getCalendarView(calendar: OutsideCalendar, start: string, end: string, searchText = '') {
    if (!navigator.onLine) this.tellOffline()
    if (!navigator.onLine || this.account.status === AccountStatus.REFUSED) return []
    const search = searchText && ` and contains(subject,'${searchText.replaceAll("'", "''")}')`
    const filter = encodeURIComponent(`(type eq 'occurrence' or type eq 'exception')${search}`)
    const query = `${period(start, end)}&${SELECT}&$filter=${filter}&${TOP}`
    const events = await this.getData(`${calendarUrl(calendar.accountURL)}/calendarView?${query}`)
    return events.map((event) => format(event, calendar))
  }

  /** The occurrences of one series in the period on screen. */
  async getEventInstances(accountURL: string, eventURL: string) {
    const shown = sessionStorage.getItem(PERIOD_KEY)?.split('~')
    if (!shown?.[0]) return []
    return this.getData(`${eventUrl({ accountURL, eventURL })}/instances?${period(...shown)}&${SELECT}&${TOP}`)
  }

  /** @public */
  getEventDetail(accountURL: string, eventURL: string) {
    return this.request<GraphEvent>(`${eventUrl({ accountURL, eventURL })}?${SELECT}`)
  }

  override async insertEvent<Row extends ProviderEvent & Partial<EventRow>>(
    row: Row,
    taken?: Taken<Row>,
  ): Promise<GraphEvent | Failure | string> {
    const { timezone, ...event }: GraphEvent = JSON.parse(row.content)
    const create = (transactionId?: string) =>
      this.request<GraphEvent>(eventsUrl(row), 'POST', JSON.stringify({ ...event, transactionId }), JSON_BODY)
    // Graph answers a repeated `transactionId` with the event of the first attempt, whose reply may have been lost.
    let reply = await create(row.localId)
    if (isFailure(reply) && reply.text?.includes('ErrorDuplicateTransactionId')) {
      // But it refuses one whose content the user has changed since.
      const eventURL = await this.findEarlier(row)
      // An event that was deleted there meanwhile comes back with the change, each time with a new id.
      reply = await (eventURL
        ? this.updateEvent({ ...row, eventURL, localId: undefined })
        : create(`${row.localId}+${Date.now()}`))
    }
    if (!isResource(reply)) return reply
    reply.timezone = timezone
    if (taken) {
      await this.dropTwin(row, reply.id)
      await taken({ ...row, eventURL: reply.id, etag: reply.changeKey, content: JSON.stringify(reply) })
    }
    await this.host.setCaldavData()
    return reply
  }

  override async updateEvent<Row extends ProviderEvent & Partial<EventRow>>(
    row: Row,
    taken?: Taken<Row>,
  ): Promise<GraphEvent | Failure | string> {
    const { timezone: _timezone, ...event }: GraphEvent = JSON.parse(row.content)
    const reply = await this.change<GraphEvent>(eventUrl(row), 'PATCH', (atGraph) =>
      this.changesOf(row, JSON.stringify(event), atGraph),
    )
    // It was deleted there, and comes back as a new event with the user's change.
    if (isGone(reply) && row.localId) return this.insertEvent(row, taken)
    if (isResource(reply)) await taken?.(row)
    return reply
  }

  override async deleteEvent<Row extends EventAddress & Partial<EventRow>>(row: Row, taken?: Taken<Row>) {
    const earlier = row.eventURL ? undefined : await this.findEarlier(row)
    const eventURL = row.eventURL || earlier
    const reply = eventURL ? await this.request(eventUrl({ ...row, eventURL }), 'DELETE') : ''
    if (mustGoAgain(reply)) return reply
    await taken?.(row)
    if (earlier) {
      await this.dropTwin(row, earlier)
      await this.host.setCaldavData()
    }
    return reply
  }

  /** Between two attempts a sync may have found the event, and stored it as somebody else's. */
  private async dropTwin({ accountURL }: EventAddress, id: string) {
    const rows = await this.host.tables.getEventListByCalendar(accountURL)
    const twins = rows.filter(({ eventURL, synced }) => eventURL === id && !synced)
    await Promise.all(twins.map(({ localId }) => this.host.tables.removeEvent(localId)))
  }

  /** The id of an event that Graph has, although the reply to its insertion was lost. */
  private async findEarlier({ accountURL, localId }: EventAddress & Partial<EventRow>): Promise<string | undefined> {
    const events = await this.getData(`${eventsUrl({ accountURL })}?$select=id,transactionId&${TOP}`)
    return events.find(({ transactionId }) => localId && transactionId?.startsWith(localId))?.id
  }

  /** The items of all pages. */
  async getData<Item = GraphEvent>(url: string): Promise<Item[]> {
    const pages = await this.readPages<{ value?: Item[]; '@odata.nextLink'?: string }>(
      url,
      (page) => page['@odata.nextLink'],
    )
    return pages.flatMap(({ value = [] }) => value)
  }

  protected override accountHeaders() {
    return { ...super.accountHeaders(), Prefer: 'outlook.timezone="UTC", outlook.body-content-type=text' }
  }

  protected refreshGrant(): [string, Record<string, string>] {
    return [EXCHANGEINFO.URL.token, { client_id: EXCHANGEINFO.client_id, scope: EXCHANGEINFO.scopes }]
  }

  private tellOffline() {
    if (Date.now() - this.lastTime <= OFFLINE_NOTICE_EVERY_MS) return
    this.lastTime = Date.now()
    showToast('网络未连接，部分日程同步失败')
  }
}
