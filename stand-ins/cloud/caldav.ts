/**
 * The cloud's CalDAV relay, and DingTalk's sign-in. The relay asks real servers; for hosts below ".example" a small server
 * in here answers, to any name with the password "stand-in".
 */
import { escapeMarkup } from '../../src/base/common/escape-markup.ts'
import { createIcalByEvent } from '../../src/calendar/outside/common/ical/write-ical.ts'
import { json, OAuthServer, refusal } from './oauth.ts'
import type { CloudService, Routes } from './service.ts'

export const CALDAV_PASSWORD = 'stand-in'
const MOST_REDIRECTS = 5
const HOUR_MS = 3_600_000

interface RelayRequest {
  url: string
  method: string
  body: string
  header: Record<string, string>
}

const response = (href: string, properties: string) =>
  `<d:response><d:href>${escapeMarkup(href)}</d:href><d:propstat><d:prop>${properties}</d:prop></d:propstat></d:response>`

export const sampleIcal = (title: string, dtStart = Date.parse('2027-01-05T01:00Z')) =>
  createIcalByEvent({ title, dtStart, dtEnd: dtStart + HOUR_MS, reminderList: [{ method: 1, minutes: 10 }] })

export class CaldavService implements CloudService {
  readonly dingtalk = new OAuthServer()
  /** The iCalendar text of the small server's events, by file name. */
  readonly events = new Map([['planning.ics', sampleIcal('Planning')]])

  readonly routes: Routes = {
    '/api/pc/calendar/getInfo': async ({ body }) => json(await this.relay(body as RelayRequest)),
    '/oauth2/auth': (request) => this.dingtalk.consentPage('DingTalk', request, 'authCode'),
    '/v1.0/oauth2/userAccessToken': ({ body }) =>
      this.dingtalk.redeem((body as { code: string }).code)
        ? json({ accessToken: this.dingtalk.newAccessToken() })
        : refusal(400, 'invalidAuthCode'),
    '/v1.0/calendar/users/me/caldavAccounts': ({ headers }) =>
      this.dingtalk.accepts(headers['x-acs-dingtalk-access-token'])
        ? json({ username: 'u_ann', password: CALDAV_PASSWORD })
        : refusal(401, 'InvalidAuthentication'),
  }

  private async relay(request: RelayRequest): Promise<{ code: number; data?: string }> {
    const { method, body, header: headers } = request
    let url = new URL(request.url)
    if (url.hostname.endsWith('.example')) return this.serve(url, request)
    // The login form takes only dotted names, and not every system resolves these.
    if (url.hostname.endsWith('.localhost')) url.hostname = '127.0.0.1'
    // By hand, as `fetch` may drop the method, the body or the authorization on the way.
    for (let hops = 0; hops < MOST_REDIRECTS; hops++) {
      const reply = await fetch(url, { method, body, headers, redirect: 'manual' }).catch(() => undefined)
      if (!reply) break
      const location = reply.headers.get('location')
      if (!location) return { code: reply.status, data: await reply.text() }
      url = new URL(location, url)
    }
    return { code: 502 }
  }

  private serve({ hostname }: URL, { body, header }: RelayRequest) {
    const [user = '', password] = atob(header.Authorization?.replace('Basic ', '') ?? '').split(':')
    if (password !== CALDAV_PASSWORD) return { code: 401 }
    const responses = this.responses(`/${hostname}/${encodeURIComponent(user)}/`, body)
    const root =
      '<d:multistatus xmlns:d="DAV:" xmlns:c="urn:ietf:params:xml:ns:caldav" xmlns:cs="http://calendarserver.org/ns/">'
    return { code: 207, data: `<?xml version="1.0"?>\n${root}${responses.join('\n')}</d:multistatus>` }
  }

  private responses(home: string, body: string): string[] {
    const pointer = (name: string) => [response(home, `<${name}><d:href>${home}</d:href></${name}>`)]
    if (body.includes('current-user-principal')) return pointer('d:current-user-principal')
    if (body.includes('calendar-home-set')) return pointer('c:calendar-home-set')
    if (body.includes('getctag')) {
      const holds = '<c:supported-calendar-component-set><c:comp name="VEVENT"/></c:supported-calendar-component-set>'
      return [response(`${home}work/`, `<d:displayname>Work</d:displayname><cs:getctag>1</cs:getctag>${holds}`)]
    }
    // Feishu sends the data only of events that are asked for by name.
    const hasData = (href: string) => !home.includes('feishu') || body.includes(`>${escapeMarkup(href)}<`)
    return [...this.events].map(([name, text]) => {
      const href = `${home}work/${name}`
      const data = hasData(href) ? `<c:calendar-data>${escapeMarkup(text)}</c:calendar-data>` : ''
      return response(href, `<d:getetag>"${text.length}"</d:getetag>${data}`)
    })
  }
}
