/** `GoogleClient`: one Google account, through the Calendar API (version 3). */
import { formatListing, mergeUpdate, type GoogleEvent } from '../common/google-events'
import { defaultColor, isHolidayCalendar } from '../common/records'
import type { EventRow, OutsideAccount, OutsideCalendar } from '../common/records'
import { parseContent } from '../common/stored-content'
import { flatMapInSlices, logFailure } from '../helpers'
import { GOOGLEINFO } from '../providers'
import { JSON_BODY } from './http'
import { isResource, isUnanswered, OAuthClient } from './oauth-client'
import type { ClientHost, Taken } from './outside-calendar-client'

interface CalendarListEntry {
  id: string
  etag: string
  summary?: string
  backgroundColor?: string
  selected?: boolean
  accessRole: string
}

const PAGE_SIZE = 2500
const EVENT_FILE_SUFFIX = '@google.com.ics'

export class GoogleClient extends OAuthClient {
  /** Google's palette for calendars; empty until it has been read. */
  colors: { colorId: string; color: string }[] = []

  constructor(account: OutsideAccount, host: ClientHost) {
    super(account, host)
    this.#readColors()
    this.init()
  }

  override renew(account: OutsideAccount) {
    super.renew(account)
    this.#readColors()
  }

  async getCalendars() {
    return (await this.#list<CalendarListEntry>(GOOGLEINFO.URL.calendarList)).map(({ summary = '', ...entry }) =>
      this.ownCalendar({
        accountURL: entry.id,
        accountDisplayName: summary,
        ctag: entry.etag,
        color: entry.backgroundColor || defaultColor,
        visible: Number(Boolean(entry.selected) && !isHolidayCalendar(summary)),
        canEdit: Number(['owner', 'writer'].includes(entry.accessRole)),
      }),
    )
  }

  async getEvents(calendar: OutsideCalendar) {
    const items = await this.#list<GoogleEvent>(`${this.#eventsUrl(calendar)}?maxResults=${PAGE_SIZE}`)
    return flatMapInSlices(formatListing(items, calendar), ({ resource, event }) => [
      { accountURL: calendar.accountURL, eventURL: resource.id, etag: resource.etag, content: JSON.stringify(event) },
    ])
  }

  override async insertEvent(row: EventRow, taken: Taken<EventRow>) {
    const eventId = await this.#write(row, this.#eventsUrl(row), 'POST', parseContent(row.content).body, taken)
    // The user may have deleted occurrences before the series could be sent.
    if (eventId) await this.#cancelOccurrences(row, eventId)
  }

  override async updateEvent(row: EventRow, taken: Taken<EventRow>) {
    const { body } = parseContent(row.content)
    const atGoogle = await this.request<GoogleEvent>(this.#eventUrl(row))
    if (!isResource(atGoogle)) return
    await this.#write(row, this.#eventUrl(row), 'PUT', mergeUpdate(atGoogle, body), taken)
    await this.#cancelOccurrences(row, this.getEventId(row.eventURL!))
  }

  /** An event that Google refuses to delete comes back with the next sync. */
  override async deleteEvent(row: EventRow, taken: Taken<EventRow>) {
    if (!isUnanswered(await this.request(this.#eventUrl(row), 'DELETE'))) await taken(row)
  }

  override async updateCalendar(calendar: OutsideCalendar, taken: Taken<OutsideCalendar>) {
    const body = JSON.stringify({
      selected: Boolean(calendar.visible),
      colorId: this.getColorIdByColor(calendar.color),
    })
    const url = `${GOOGLEINFO.URL.calendarList}/${encodeURIComponent(this.getCalendarId(calendar.accountURL))}`
    if (!isUnanswered(await this.request(url, 'PUT', body, JSON_BODY))) await taken(calendar)
  }

  async getColors() {
    const reply = await this.request<{ calendar?: Record<string, { background: string }> }>(GOOGLEINFO.URL.colors)
    if (!isResource(reply)) return
    this.colors = Object.entries(reply.calendar ?? {}).map(([colorId, { background }]) => ({
      colorId,
      color: background,
    }))
  }

  getColorIdByColor(color: string | undefined): string {
    return this.colors.find((entry) => entry.color === color)?.colorId ?? '1'
  }

  /** The sync service reads Google over CalDAV, and stores addresses in place of ids. */
  getCalendarId(accountURL: string): string {
    const address = decodeURIComponent(accountURL)
    return address.includes('caldav') ? address.replace('/caldav/v2/', '').replace('/events/', '') : address
  }

  getEventId(eventURL: string): string {
    const address = decodeURIComponent(eventURL)
    const file = address.includes('caldav') ? address.split('/events/')[1] : undefined
    return file?.replace(EVENT_FILE_SUFFIX, '') ?? address
  }

  protected refreshGrant(): [string, Record<string, string>] {
    return [GOOGLEINFO.URL.token, { client_id: GOOGLEINFO.client_id, client_secret: GOOGLEINFO.client_secret }]
  }

  #readColors() {
    this.getColors().catch(logFailure("Google's palette"))
  }

  #eventsUrl({ accountURL }: { accountURL: string }) {
    return `${GOOGLEINFO.URL.calendars}/${encodeURIComponent(this.getCalendarId(accountURL))}/events`
  }

  #eventUrl(row: EventRow) {
    return `${this.#eventsUrl(row)}/${encodeURIComponent(this.getEventId(row.eventURL!))}`
  }

  async #list<Item>(url: string): Promise<Item[]> {
    const pageUrl = (token: string) => `${url}${url.includes('?') ? '&' : '?'}pageToken=${encodeURIComponent(token)}`
    const pages = await this.readPages<{ items?: Item[]; nextPageToken?: string }>(
      url,
      ({ nextPageToken }) => nextPageToken && pageUrl(nextPageToken),
    )
    return pages.flatMap(({ items = [] }) => items)
  }

  /** Gives the event's id when Google has taken it. */
  async #write(row: EventRow, url: string, method: string, body: string, taken: Taken<EventRow>) {
    const reply = await this.request<GoogleEvent>(url, method, body, JSON_BODY)
    if (!isResource(reply)) return undefined
    await taken({ ...row, eventURL: reply.id, etag: reply.etag })
    return reply.id
  }

  /** The replies aren't read: Google refuses those that it has from an earlier update. */
  async #cancelOccurrences(row: EventRow, eventId: string) {
    const { childs } = parseContent(row.content, eventId)
    await Promise.allSettled(childs.map((child) => this.request(this.#eventsUrl(row), 'POST', child, JSON_BODY)))
  }
}
