/** How the sync stand-in reads an outside account's provider: through the cloud stand-in, and only as exactly as it needs. */
import {
  CALENDAR_LIST_BODY,
  calendarQueryBody,
  HOME_SET_BODY,
} from '../../src/calendar/outside/common/caldav-bodies.ts'
import { multigetBody, PRINCIPAL_BODY } from '../../src/calendar/outside/common/caldav-bodies.ts'
import { formatListing, type GoogleEvent } from '../../src/calendar/outside/common/google-events.ts'
import type { GraphEvent } from '../../src/calendar/outside/common/graph-events.ts'
import { createIcalByEvent } from '../../src/calendar/outside/common/ical/write-ical.ts'
import type { OutsideAccount } from '../../src/calendar/outside/common/records.ts'

/**
 * The common form into which the three readers bring their provider's data. The two URLs are the
 * keys by which `store` finds its rows again, so they must stay the same from sync to sync.
 * `content` is iCalendar text, except for Graph events, which are kept as JSON.
 */
export interface ReadCalendar {
  accountURL: string
  name: string
  color?: string
  canEdit?: boolean
  events: { eventURL: string; etag: string; content: string }[]
}

/**
 * A class of its own, so that the caller can tell a refused login from a provider that is failing
 * or out of reach.
 */
export class CredentialsRefused extends Error {}

function check(status: number) {
  // An OAuth token endpoint answers 400, not 401, when a refresh token is no longer valid, so both
  // count as refused.
  if (status === 400 || status === 401) throw new CredentialsRefused()
  if (status >= 300) throw new Error(`The provider answers ${status}`)
}

async function ask<T>(url: string, request: RequestInit): Promise<T> {
  const reply = await fetch(url, request)
  // The status is checked before the body is parsed, as an error reply needn't be JSON.
  check(reply.status)
  return reply.json() as T
}

/**
 * Any source other than `google` and `exchange` is read by CalDAV. That reader uses
 * `authorization`; the other two use `refresh_token`.
 */
export function readProvider(account: OutsideAccount, cloud: string): Promise<ReadCalendar[]> {
  return (account.source === 'google' ? readGoogle : account.source === 'exchange' ? readGraph : readCaldav)(
    account,
    cloud,
  )
}

/** Takes a new access token for every sync. */
async function signedIn(cloud: string, tokenPath: string, { refresh_token }: OutsideAccount) {
  const body = new URLSearchParams({ grant_type: 'refresh_token', refresh_token: refresh_token ?? '' })
  const { access_token } = await ask<{ access_token: string }>(cloud + tokenPath, { method: 'POST', body })
  // The returned function keeps the access token and takes a path, not a full URL.
  return <T>(path: string) => ask<T>(cloud + path, { headers: { authorization: `Bearer ${access_token}` } })
}

/** Stores what the real service gets from Google's CalDAV server: a series and its changed occurrences as one text. */
async function readGoogle(account: OutsideAccount, cloud: string) {
  const get = await signedIn(cloud, '/token', account)
  type Entry = { id: string; summary: string; backgroundColor: string }
  const calendars: ReadCalendar[] = []
  for (const { id, summary, backgroundColor } of (await get<{ items: Entry[] }>('/calendar/v3/users/me/calendarList'))
    .items) {
    // The pages are collected before grouping, because a changed occurrence may be on another page
    // than its series.
    const items: GoogleEvent[] = []
    // The loop runs while there is a token, so it needs a first one that isn't empty. A reply
    // without `nextPageToken` ends it.
    for (let token: string | undefined = '0'; token;) {
      const page: { items: GoogleEvent[]; nextPageToken?: string } = await get(
        `/calendar/v3/calendars/${id}/events?pageToken=${token}`,
      )
      items.push(...page.items)
      token = page.nextPageToken
    }
    const accountURL = `/caldav/v2/${encodeURIComponent(id)}/events/`
    // Single events and series have no `seriesMasterId` and form the group `undefined`; changed
    // occurrences are grouped by the id of their series. From series A, its occurrence A1 and
    // single event B come the groups `undefined`: A, B and A: A1. That makes two events, with A1
    // inside the text of A.
    const bySeries = Map.groupBy(formatListing(items, {}), ({ event }) => event.seriesMasterId)
    const events = (bySeries.get(undefined) ?? []).map(({ resource, event }) => ({
      eventURL: `${accountURL}${resource.id}%40google.com.ics`,
      etag: resource.etag!,
      content: createIcalByEvent(
        event,
        bySeries.get(resource.id)?.map((changed) => changed.event),
      ),
    }))
    // Two digits for full opacity are added to the color: `#9fe1e7` becomes `#9FE1E7FF`.
    calendars.push({ accountURL, name: summary, color: `${backgroundColor.toUpperCase()}FF`, canEdit: true, events })
  }
  return calendars
}

async function readGraph(account: OutsideAccount, cloud: string) {
  const get = await signedIn(cloud, '/common/oauth2/v2.0/token', account)
  async function list<T>(path: string): Promise<T[]> {
    const { value, '@odata.nextLink': next } = await get<{ value: T[]; '@odata.nextLink'?: string }>(path)
    // The next link is a full URL of the provider, but `get` puts the cloud's address in front.
    // Cutting off the origin leaves the path and query. The call repeats until a page has no link.
    return next ? [...value, ...(await list<T>(next.slice(new URL(next).origin.length)))] : value
  }
  const calendars: ReadCalendar[] = []
  for (const { id, name } of await list<{ id: string; name: string }>('/v1.0/me/calendars')) {
    const items = await list<GraphEvent>(`/v1.0/me/calendars/${id}/events`)
    const events = items.map((event) => ({
      eventURL: event.id,
      etag: event.changeKey!,
      content: JSON.stringify(event),
    }))
    // Without `color` and `canEdit`, `store` gives the calendar the default color and marks it as
    // not editable.
    calendars.push({ accountURL: id, name, events })
  }
  return calendars
}

/**
 * Finds elements with or without a namespace prefix; `\1` demands the same prefix in the closing
 * tag. `<d:href>/a</d:href>` gives `/a` for `href`, while a self-closing `<d:href/>` gives
 * nothing. The match ends at the first closing tag, so an element nested in one of the same name
 * would cut it short.
 */
const elements = (xml: string, name: string) =>
  [...xml.matchAll(new RegExp(`<((?:\\w+:)?${name})(?: [^>]*[^/])?>([^]*?)</\\1>`, 'g'))].map((found) => found[2]!)

/**
 * Takes the first such element, or an empty text if there is none. `&amp;` is replaced last:
 * `&amp;lt;` must become `&lt;`, and in the reverse order it would end as `<`.
 */
const textOf = (xml: string, name: string) =>
  (elements(xml, name)[0] ?? '').replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&amp;', '&')

async function readCaldav({ syncURL, authorization, source }: OutsideAccount, cloud: string) {
  // The request for the provider travels as JSON inside a POST to the cloud. Hence there are two
  // statuses: `ask` checks the cloud's own, and `check(code)` the provider's.
  async function dav(method: string, path: string, Depth: string, body: string) {
    const header = { Depth, Authorization: authorization, 'Content-Type': 'application/xml' }
    const { code, data } = await ask<{ code: number; data: string }>(`${cloud}/api/pc/calendar/getInfo`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ url: new URL(path, syncURL), method, body, header }),
    })
    check(code)
    return data
  }
  // Looks for the `href` inside the named element, since a response also has an `href` of its own
  // for the resource that was asked about.
  const pointer = (xml: string, name: string) => textOf(elements(xml, name)[0] ?? '', 'href')
  // Discovery takes three steps, each needing the address from the one before: the user's
  // principal, the home of the calendars, then the list. Depth 0 asks about the resource itself,
  // depth 1 also about its children.
  const principal = pointer(await dav('PROPFIND', '/.well-known/caldav', '0', PRINCIPAL_BODY), 'current-user-principal')
  const home = pointer(await dav('PROPFIND', principal, '0', HOME_SET_BODY), 'calendar-home-set')

  const calendars: ReadCalendar[] = []
  for (const entry of elements(await dav('PROPFIND', home, '1', CALENDAR_LIST_BODY), 'response')) {
    const accountURL = textOf(entry, 'href')
    // With depth 1 the home is listed among its own children, and collections that don't mention
    // `VEVENT`, such as task lists, hold no events to read.
    if (accountURL === home || !entry.includes('VEVENT')) continue
    const report = async (body: string) => elements(await dav('REPORT', accountURL, '1', body), 'response')
    // The first report serves to learn the addresses of the events; the second fetches their etags
    // and texts by those addresses.
    const hrefs = (await report(calendarQueryBody(source))).map((event) => textOf(event, 'href'))
    const events = (await report(multigetBody(hrefs))).map((event) => ({
      eventURL: textOf(event, 'href'),
      etag: textOf(event, 'getetag'),
      content: textOf(event, 'calendar-data'),
    }))
    calendars.push({ accountURL, name: textOf(entry, 'displayname'), color: textOf(entry, 'calendar-color'), events })
  }
  return calendars
}
