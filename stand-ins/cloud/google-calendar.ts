/** Google's sign-in and Calendar API, for one user with one calendar. It starts with a series that has exceptions. */
import type { GoogleEvent, GoogleTime } from '../../src/calendar/outside/common/google-events.ts'
import { basicForm, instantOf } from '../../src/calendar/outside/common/wall-time.ts'
import type { Commands } from '../control-route.ts'
import { isOutdated, json, OAuthServer, refusal } from './oauth.ts'
import type { CloudRequest, CloudService, Routes } from './service.ts'

const USER = 'ann@google.example'
const PALETTE: Record<string, string> = { 1: '#ac725e', 7: '#42d692', 14: '#9fe1e7', 16: '#4986e7' }

type StoredEvent = GoogleEvent & { attendees?: { email: string }[] }

const shanghai = (time: string) => ({ dateTime: `${time}:00+08:00`, timeZone: 'Asia/Shanghai' })
/**
 * The hour goes in without padding, so it must lie between 10 and 22.
 */
const hourFrom = (day: string, hour: number) => ({
  start: shanghai(`${day}T${hour}:00`),
  end: shanghai(`${day}T${hour + 1}:00`),
})

/** Google takes a clock time with its zone, and hands out an instant. */
function settled(time?: GoogleTime): GoogleTime | undefined {
  // Exactly 19 characters, as in `2027-01-04T10:00:00`, means a clock time without an offset.
  // Times with an offset or a `Z` are longer, and all-day dates have no `dateTime`; both pass
  // unchanged.
  if (time?.dateTime?.length !== 19) return time
  return { ...time, dateTime: new Date(instantOf(basicForm(time.dateTime), time.timeZone ?? 'UTC')).toISOString() }
}

export class GoogleCalendar implements CloudService {
  readonly oauth = new OAuthServer()
  /**
   * One object that is changed in place, so the list and the single request show the same state.
   */
  readonly calendar = {
    id: USER,
    etag: '"0"',
    summary: USER,
    backgroundColor: PALETTE[14],
    selected: true,
    accessRole: 'owner',
    defaultReminders: [{ method: 'popup', minutes: 10 }],
  }
  readonly events = new Map<string, StoredEvent>()
  /** Fewer than were asked for, as Google may send. */
  pageSize = 2
  /**
   * Shared by the calendar's and the events' etags and by the ids of events that come without one.
   */
  private version = 0

  readonly routes: Routes = {
    '/o/oauth2/v2/auth': (request) => this.oauth.consentPage('Google', request),
    '/token': this.oauth.token,
    '/oauth2/v3/userinfo': this.oauth.guard(() => json({ email: USER })),
    '/calendar/v3/colors': this.oauth.guard(() =>
      json({ calendar: Object.fromEntries(Object.entries(PALETTE).map(([id, background]) => [id, { background }])) }),
    ),
    '/calendar/v3/users/me/calendarList': this.oauth.guard(() => json({ items: [this.calendar] })),
    '/calendar/v3/users/me/calendarList/*': this.oauth.guard(({ method, headers, body }) => {
      if (method === 'GET') return json(this.calendar)
      // Comes before the version is raised, so a refused update leaves the calendar and its etag
      // as they were.
      if (isOutdated(headers, this.calendar.etag)) return refusal(412, 'conditionNotMet')
      // What the update leaves out is reset.
      const { selected, colorId, defaultReminders = [] } = body as { colorId: string } & Record<string, unknown>
      const etag = `"${++this.version}"`
      return json(Object.assign(this.calendar, { selected, defaultReminders, backgroundColor: PALETTE[colorId], etag }))
    }),
    '/calendar/v3/calendars/*': this.oauth.guard((request) => this.answer(request)),
  }

  readonly commands: Commands = {
    'google-expire': () => this.oauth.expire(),
    'google-revoke': () => this.oauth.revoke(),
    'google-events': () => [...this.events.values()],
  }

  constructor() {
    const occurrence = (day: string) => ({ recurringEventId: 'weekly', originalStartTime: shanghai(`${day}T10:00`) })
    const attendees = [{ email: 'bob@google.example' }]
    // Stored ahead of its series on purpose of order: with two events to a page, the first page
    // holds this cancelled occurrence and then the series, and the moved occurrence comes only on
    // the second.
    this.store({ ...occurrence('2027-01-11'), status: 'cancelled' })
    this.store({
      id: 'weekly',
      summary: 'Weekly',
      ...hourFrom('2027-01-04', 10),
      recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=MO'],
      attendees,
    })
    this.store({ ...occurrence('2027-01-18'), summary: 'Weekly, moved', ...hourFrom('2027-01-19', 15) })
    this.store({ id: 'lunch', summary: 'Lunch', ...hourFrom('2027-01-05', 12), attendees })
  }

  /** An occurrence's id follows from its series and its original start, so a second one replaces the first. */
  store(event: StoredEvent): StoredEvent {
    const [start, end, originalStartTime] = [event.start, event.end, event.originalStartTime].map(settled)
    // The original start as an instant, whatever form it was sent in. For 10:00 in Shanghai on
    // 2027-01-11 the id becomes `weekly_1799632800000`.
    const replaced = originalStartTime && Date.parse(originalStartTime.date ?? originalStartTime.dateTime!)
    const etag = `"${++this.version}"`
    const id = replaced ? `${event.recurringEventId}_${replaced}` : (event.id ?? `event${this.version}`)
    // The settled times, the id and the etag come after the event's own fields and replace them,
    // while the status is only a default.
    const stored = { status: 'confirmed', ...event, start, end, originalStartTime, id, etag }
    // An event that is stored again keeps its place in the map, so an update doesn't shift the
    // pages.
    this.events.set(id, stored)
    return stored
  }

  private answer({ method, path, query, headers, body }: CloudRequest) {
    // Splitting comes before decoding, so an escaped slash inside an id doesn't divide it. The
    // skipped segment is the one between the calendar's id and the event's.
    const [calendarId, , id] = path.split('/').slice(4).map(decodeURIComponent)
    if (calendarId !== USER || (id && !this.events.has(id))) return refusal(404, 'notFound')
    const sent = body as StoredEvent
    // A client that names its own id and sends the event twice gets a conflict and no second
    // event.
    if (method === 'POST')
      return sent.id && this.events.has(sent.id) ? refusal(409, 'duplicate') : json(this.store(sent))
    // Stands before all the branches that read, replace or delete an event, so an outdated etag
    // changes nothing.
    if (id && isOutdated(headers, this.events.get(id)!.etag)) return refusal(412, 'conditionNotMet')
    // Replaces the whole event: fields that aren't sent are gone afterwards.
    if (method === 'PUT') return json(this.store({ ...sent, id }))
    if (!id) {
      // The page token is simply the index of the next event. Of the four events at the start, the
      // first page takes 0 and 1 and hands out "2"; the second ends at 4, so it has no token.
      const from = Number(query.pageToken ?? 0)
      const to = from + this.pageSize
      return json({
        items: [...this.events.values()].slice(from, to),
        ...(to < this.events.size && { nextPageToken: String(to) }),
      })
    }
    if (method === 'GET') return json(this.events.get(id))
    // Deleting a series takes its stored exceptions along, while deleting an exception removes
    // only that one. A map may lose entries while it is being walked.
    for (const event of this.events.values())
      if (event.id === id || event.recurringEventId === id) this.events.delete(event.id!)
    return json('', 204)
  }
}
