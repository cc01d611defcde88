/** Microsoft's sign-in and the calendar of Graph, for one user. It starts with a series that has a moved occurrence. */
import { format, type GraphEvent } from '../../src/calendar/outside/common/graph-events.ts'
import { startsInOwnZone } from '../../src/calendar/outside/common/own-zone.ts'
import type { Commands } from '../control-route.ts'
import { isOutdated, json, OAuthServer, refusal } from './oauth.ts'
import type { CloudRequest, CloudService, Routes } from './service.ts'

const USER = 'ann@exchange.example'
const CALENDAR = { id: 'AAMkAGI2=', changeKey: 'c1', name: 'Calendar', hexColor: '' }
const HOUR_MS = 3_600_000

/**
 * Seven decimals and no `Z`, as in `2027-01-05T03:00:00.0000000`; the zone stands beside the time.
 */
const utc = (instant: number) => ({
  dateTime: `${new Date(instant).toISOString().slice(0, 19)}.0000000`,
  timeZone: 'UTC',
})
const hourFrom = (time: string) => ({ start: utc(Date.parse(time)), end: utc(Date.parse(time) + HOUR_MS) })

/**
 * Only single events and series are stored whole. Occurrences are worked out anew for each request
 * from the series' rule, with the entries of `exceptions` laid over them. An occurrence's id joins
 * the series' id and its original start, and this id is also the key of its exception.
 */
export class GraphCalendar implements CloudService {
  readonly oauth = new OAuthServer()
  /** Single events and series. */
  readonly events = new Map<string, GraphEvent>()
  /** Changed occurrences by their ids; null for a deleted one. */
  readonly exceptions = new Map<string, Partial<GraphEvent> | null>()
  /** The content of each event that was created with a transaction id. */
  private readonly transactions = new Map<string, string>()
  /**
   * With one item to a page, a client has to follow the next link for any longer list.
   */
  pageSize = 1
  private version = 0

  readonly routes: Routes = {
    '/common/oauth2/v2.0/authorize': (request) => this.oauth.consentPage('Exchange', request),
    '/common/oauth2/v2.0/token': this.oauth.token,
    '/v1.0/me': this.oauth.guard(() => json({ mail: null, userPrincipalName: USER })),
    '/v1.0/me/calendars': this.oauth.guard(() => json({ value: [CALENDAR] })),
    '/v1.0/me/calendars/*': this.oauth.guard((request) => this.answer(request)),
  }

  readonly commands: Commands = {
    'graph-expire': () => this.oauth.expire(),
    'graph-revoke': () => this.oauth.revoke(),
    'graph-events': () => [...this.events.values()],
  }

  constructor() {
    const recurrence = {
      pattern: { type: 'daily', interval: 1 },
      range: {
        type: 'numbered',
        startDate: '2027-01-04',
        numberOfOccurrences: 3,
        recurrenceTimeZone: 'China Standard Time',
      },
    }
    this.store({ id: 'review', subject: 'Review', ...hourFrom('2027-01-06T06:00Z') })
    this.store({ id: 'standup', subject: 'Stand-up', ...hourFrom('2027-01-04T01:00Z'), recurrence })
    // The second of the three occurrences moves from 01:00 to 03:00 UTC. The key keeps the
    // original start.
    this.exceptions.set(`standup_${Date.parse('2027-01-05T01:00Z')}`, hourFrom('2027-01-05T03:00Z'))
  }

  store(event: GraphEvent): GraphEvent {
    const changeKey = `k${++this.version}`
    const type = event.recurrence ? 'seriesMaster' : 'singleInstance'
    // The start is stored in UTC below, so the zone in which the series repeats would be lost if
    // it weren't written into the range. A zone that is already there stays, also when the event
    // is stored again.
    if (event.recurrence) event.recurrence.range.recurrenceTimeZone ??= event.start?.timeZone
    const { dtStart, dtEnd } = format(event, {})
    // The event's own fields come first, so a version, an etag or a type from the client is
    // replaced by the new one.
    this.events.set(event.id, {
      ...event,
      start: utc(dtStart),
      end: utc(dtEnd!),
      type,
      changeKey,
      '@odata.etag': `W/"${changeKey}"`,
      iCalUId: `uid-${event.id}`,
    })
    return this.events.get(event.id)!
  }

  private answer(request: CloudRequest) {
    const body = request.body as GraphEvent
    const [calendarId, kind, id, instances] = request.path.split('/').slice(4).map(decodeURIComponent)
    if (calendarId !== CALENDAR.id) return refusal(404, 'ErrorItemNotFound')
    if (body?.timezone) return refusal(400, 'UnableToDeserializePostBody')
    // Compares the date as written in the start's own zone: a start of `2027-01-04T09:00:00` needs
    // the start date `2027-01-04`.
    if (body?.recurrence && body.recurrence.range.startDate !== body.start?.dateTime.slice(0, 10))
      return refusal(400, 'ErrorPropertyValidationFailure')
    // Must come before the branches below, or a request for a series' instances would be answered
    // with the series itself.
    if (kind === 'calendarView' || instances) return this.listOccurrences(request, id)
    if (request.method === 'POST') return this.create(body)
    return id ? this.answerAbout(id, request, body) : this.page(request, [...this.events.values()])
  }

  /** The occurrences of a period: of all series, or of the one with this id. */
  private listOccurrences(request: CloudRequest, id: string | undefined) {
    const { startDateTime, endDateTime, $filter = '' } = request.query
    // Quotes are doubled inside the filter, so `contains(subject,'Ann''s day')` looks for `Ann's
    // day`. Without a filter the title is empty, which every subject contains.
    const title = /contains\(subject,'(.*)'\)/.exec($filter)?.[1]?.replaceAll("''", "'") ?? ''
    const isAsked = ({ seriesMasterId, subject = '' }: GraphEvent) =>
      (!id || seriesMasterId === id) && subject.includes(title)
    return this.page(request, this.occurrences(Date.parse(startDateTime!), Date.parse(endDateTime!)).filter(isAsked))
  }

  private create(body: GraphEvent) {
    const { transactionId = '' } = body
    const content = JSON.stringify(body)
    const known = this.transactions.get(transactionId)
    // The same transaction id with the same content is a repeated request and gets the event made
    // the first time; with other content it is refused.
    if (known && known !== content) return refusal(400, 'ErrorDuplicateTransactionId')
    if (transactionId) this.transactions.set(transactionId, content)
    const earlier = known && [...this.events.values()].find((each) => each.transactionId === transactionId)
    // The number is the version before `store` raises it. Two events are stored at the start, so
    // the first one created is `event2`. A repeated request whose event has been deleted meanwhile
    // creates a new one.
    return json(earlier || this.store({ ...body, id: `event${this.version}` }), 201)
  }

  /** Reads, changes or deletes one event, or one occurrence of a series. */
  private answerAbout(id: string, { method, headers }: CloudRequest, body: GraphEvent) {
    const event = this.events.get(id)
    // An id such as `standup_1799110800000` isn't among the events, so it is split into the series
    // and the original start.
    const [seriesId = '', start] = id.split('_')
    const known = event ?? this.events.get(seriesId)
    if (!known) return refusal(404, 'ErrorItemNotFound')
    // An occurrence carries the etag of its series, so it is checked against that one.
    if (isOutdated(headers, known['@odata.etag'])) return refusal(412, 'ErrorIrresolvableConflict')
    if (method === 'DELETE') {
      // If nothing was deleted, the id is that of an occurrence, and null marks it as left out of
      // its series.
      if (!this.events.delete(id)) this.exceptions.set(id, null)
      return json('', 204)
    }
    // A change is merged into the stored event, and `store` gives it a new etag.
    if (event) return json(method === 'PATCH' ? this.store({ ...event, ...body, id }) : event)
    // Set before the occurrence is looked up, so that the reply shows the change. Earlier changes
    // to the same occurrence are kept.
    if (method === 'PATCH') this.exceptions.set(id, { ...this.exceptions.get(id), ...body })
    // A period of one millisecond is enough, as it is held against the original start, which is
    // part of the id.
    const occurrence = this.occurrences(Number(start), Number(start) + 1).find((each) => each.id === id)
    return occurrence ? json(occurrence) : refusal(404, 'ErrorItemNotFound')
  }

  private occurrences(from: number, to: number): GraphEvent[] {
    return [...this.events.values()].flatMap((series) => {
      const event = format(series, { source: 'exchange' })
      const { dtStart, dtEnd, rule } = event
      // An event without a rule has no occurrences, so single events don't appear in a period's
      // list. The start of the period is included, its end isn't.
      const starts = rule
        ? startsInOwnZone(dtStart, event, from, to).filter((start) => start >= from && start < to)
        : []
      return starts.flatMap((start): GraphEvent[] => {
        const id = `${series.id}_${start}`
        // Undefined means an unchanged occurrence, null a deleted one.
        const changes = this.exceptions.get(id)
        // The length is that of the series unless the changes bring times of their own. The ids
        // come last, so a change can't alter them.
        const own = { start: utc(start), end: utc(start + dtEnd! - dtStart), ...changes, id, seriesMasterId: series.id }
        return changes === null
          ? []
          : [{ ...series, ...own, recurrence: null, type: changes ? 'exception' : 'occurrence' }]
      })
    })
  }

  private page({ path, query }: CloudRequest, items: GraphEvent[]) {
    // With two items and one to a page, the first reply links to `$skip` 1 and the second has no
    // link. The link repeats the rest of the query, so the period, the filter and the selection
    // hold for later pages too.
    const from = Number(query.$skip ?? 0)
    const to = from + this.pageSize
    const next = `https://graph.microsoft.example${path}?${new URLSearchParams({ ...query, $skip: String(to) })}`
    // A field such as `transactionId` comes only when it is named.
    const isAsked = (name: string) =>
      query.$select ? `@odata.etag,${query.$select}`.split(',').includes(name) : name !== 'transactionId'
    const asked = (event: GraphEvent) => Object.fromEntries(Object.entries(event).filter(([name]) => isAsked(name)))
    return json({ value: items.slice(from, to).map(asked), ...(to < items.length && { '@odata.nextLink': next }) })
  }
}
