/** `GoogleClient`: one Google account, through the Calendar API (version 3). */
import { toHex } from '@/base/common/hex'
import { formatListing, mergeUpdate, type GoogleEvent } from '../common/google-events'
import { defaultColor, isHolidayCalendar } from '../common/records'
import type { EventRow, OutsideAccount, OutsideCalendar, OutsideEvent } from '../common/records'
import { parseContent } from '../common/stored-content'
import { flatMapInSlices, logFailure } from '../helpers'
import { GOOGLEINFO } from '../providers'
import { JSON_BODY } from './http'
import { hasStatus, isGone, isResource, mustGoAgain, OAuthClient, type Failure } from './oauth-client'
import type { ClientHost, Taken } from './outside-calendar-client'

interface CalendarListEntry {
  id: string
  etag: string
  summary?: string
  backgroundColor?: string
  selected?: boolean
  accessRole: string
}

type Reply = GoogleEvent | Failure | string

const PAGE_SIZE = 2500
const EVENT_FILE_SUFFIX = '@google.com.ics'
const ID_IN_USE = 409

/** Google lets the sender choose a new event's id. With the same id at every attempt, it can't create the event twice. */
const chosenId = ({ localId }: EventRow) => toHex(new TextEncoder().encode(localId))

const formatEvent = (resource: GoogleEvent, event: OutsideEvent, { accountURL }: OutsideCalendar) => ({
  accountURL,
  eventURL: resource.id,
  etag: resource.etag,
  content: JSON.stringify(event),
})

export class GoogleClient extends OAuthClient {
  /** Google's palette for calendars; empty until it has been read. */
  colors: { colorId: string; color: string }[] = []

  constructor(account: OutsideAccount, host: ClientHost) {
    super(account, host)
    this.readColors()
    this.init()
  }

  override renew(account: OutsideAccount) {
    super.renew(account)
    this.readColors()
  }

  async getCalendars() {
    return (await this.list<CalendarListEntry>(GOOGLEINFO.URL.calendarList)).map(({ summary = '', ...entry }) =>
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
    const items = await this.list<GoogleEvent>(`${this.eventsUrl(calendar)}?maxResults=${PAGE_SIZE}`)
    return flatMapInSlices(formatListing(items, calendar), ({ resource, event }) => [
      formatEvent(resource, event, calendar),
    ])
  }

  override async insertEvent(row: EventRow, taken: Taken<EventRow>): Promise<Reply> {
    const sent = { ...row, eventURL: chosenId(row) }
    // The event may reach Google although no answer comes, or the program ends first. A sync must know it as this row's.
    await this.host.tables.storeEvent({ localId: row.localId, eventURL: sent.eventURL })
    const reply = await this.create(row)
    // An earlier attempt has arrived after all.
    if (hasStatus(reply, ID_IN_USE)) return this.updateEvent(sent, taken)
    if (isResource(reply)) await this.finish(sent, reply, taken)
    return reply
  }

  override async updateEvent(row: EventRow, taken: Taken<EventRow>): Promise<Reply> {
    const { body } = parseContent(row.content)
    const reply = await this.change<GoogleEvent>(this.eventUrl(row), 'PUT', async (atGoogle) =>
      // Of a deleted event Google may hand out only the id.
      mergeUpdate(atGoogle, atGoogle.status === 'cancelled' ? body : await this.changesOf(row, body, atGoogle)),
    )
    // It was deleted there, and comes back as a new event with the user's change.
    if (isGone(reply) && row.eventURL !== chosenId(row)) return this.insertEvent(row, taken)
    // The insert that got no answer never arrived.
    const written = isGone(reply) ? await this.create(row) : reply
    // The new tag would vouch for fields that others have changed, and that the next sync has yet to read.
    if (isResource(written)) await this.finish(row, isGone(reply) ? written : { ...written, etag: row.etag }, taken)
    return written
  }

  /** An event that Google refuses to delete comes back with the next sync. */
  override async deleteEvent(row: EventRow, taken: Taken<EventRow>) {
    // Its insertion may have arrived, although nothing of it was heard here.
    const eventURL = row.eventURL || chosenId(row)
    const reply = await this.request(this.eventUrl({ ...row, eventURL }), 'DELETE')
    if (!mustGoAgain(reply)) await taken(row)
    return reply
  }

  override async updateCalendar(calendar: OutsideCalendar, taken: Taken<OutsideCalendar>) {
    const url = `${GOOGLEINFO.URL.calendarList}/${encodeURIComponent(this.getCalendarId(calendar.accountURL))}`
    const changes = { selected: Boolean(calendar.visible), colorId: this.getColorIdByColor(calendar.color) }
    // The entry is replaced whole, and also holds the user's default reminders and own name for the calendar.
    const reply = await this.change<CalendarListEntry>(url, 'PUT', (entry) => JSON.stringify({ ...entry, ...changes }))
    if (!mustGoAgain(reply)) await taken(calendar)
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

  private readColors() {
    this.getColors().catch(logFailure("Google's palette"))
  }

  private eventsUrl({ accountURL }: { accountURL: string }) {
    return `${GOOGLEINFO.URL.calendars}/${encodeURIComponent(this.getCalendarId(accountURL))}/events`
  }

  private eventUrl(row: EventRow) {
    return `${this.eventsUrl(row)}/${encodeURIComponent(this.getEventId(row.eventURL!))}`
  }

  private async list<Item>(url: string): Promise<Item[]> {
    const pageUrl = (token: string) => `${url}${url.includes('?') ? '&' : '?'}pageToken=${encodeURIComponent(token)}`
    const pages = await this.readPages<{ items?: Item[]; nextPageToken?: string }>(
      url,
      ({ nextPageToken }) => nextPageToken && pageUrl(nextPageToken),
    )
    return pages.flatMap(({ items = [] }) => items)
  }

  private create(row: EventRow) {
    const body = JSON.stringify({ ...JSON.parse(parseContent(row.content).body), id: chosenId(row) })
    return this.request<GoogleEvent>(this.eventsUrl(row), 'POST', body, JSON_BODY)
  }

  /** Cancels the excluded occurrences. The change counts as taken once Google has the event and has heard of them all. */
  private async finish(row: EventRow, written: GoogleEvent, taken: Taken<EventRow>) {
    const { childs } = parseContent(row.content, this.getEventId(row.eventURL!))
    const replies = await Promise.all(
      childs.map((child) => this.request(this.eventsUrl(row), 'POST', child, JSON_BODY)),
    )
    // A refusal is no failure: Google refuses the cancellations that it has from an earlier update.
    if (!replies.some(mustGoAgain)) await taken({ ...row, eventURL: written.id, etag: written.etag })
  }
}
