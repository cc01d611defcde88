/** The account service: logins and their end, who is signed in, and the account's settings in the web build. */
import { randomUUID } from 'node:crypto'
import type { Commands } from '../control-route.ts'
import { RawAnswer, Refusal, type CloudRequest, type CloudService, type Route, type Routes } from './service.ts'
import { AVATAR, redirectPage, SITE_HEADERS, SITE_PAGE } from './account-site.ts'

/** The one account. Its id is also its user name. */
export const ACCOUNT_ID = 'ann'
export const PASSWORD = 'tolvane'

const OPEN_ID = 'quor_account_cookie_pexo_openid'
const TOKEN = 'quor_account_cookie_pexo_quortoken'
const WRONG_PASSWORD = 10_002
const UNAUTHORIZED = new RawAnswer({ status: 401, body: { code: 401, msg: 'token expired' } })

export class AccountService implements CloudService {
  user = { nickName: 'Ann', userId: '1001', phone: '', email: 'a**n@mail.example', name: ACCOUNT_ID }
  /** The token of a browser that has never signed in. Tests of other things needn't sign in first. */
  presumedToken: string | undefined = 'stand-in-token'
  /** Whose logins the browsers have: the only account, unless a test needs another. */
  openId = ACCOUNT_ID
  /** The account's settings as JSON. */
  config = ''
  /** The web build opens with the first of these modules. */
  homeOrder = ['connection', 'note']
  /** Every token seen. An unknown one is accepted, so that a login outlives a restart of the stand-in. */
  readonly tokens = new Set<string>()
  private readonly ended = new Set<string>()
  /** The one-time codes with which the site leads to the redirect page, and their tokens. */
  private readonly tickets = new Map<string, string>()
  private readonly url: () => string

  constructor(url: () => string) {
    this.url = url
  }

  readonly routes: Routes = {
    // The second brand's site lies below "/in" in one region.
    ...Object.fromEntries(
      ['/', '/in/'].flatMap((site): [string, Route][] => [
        [site, () => new RawAnswer({ body: SITE_PAGE, headers: SITE_HEADERS })],
        [`${site}sign-in`, (request) => this.signIn(request)],
      ]),
    ),
    '/account/cookie/getHtml': (request) => this.endLogin(request),
    '/account/avatar.png': async () => {
      const { default: sharp } = await import('sharp')
      const body = await sharp(Buffer.from(AVATAR)).png().toBuffer()
      return new RawAnswer({ body, headers: { 'content-type': 'image/png' } })
    },

    '/account/getUserInfo': this.checked(() => ({ smallAvatar: `${this.url()}/account/avatar.png`, ...this.user })),
    '/account/getUserCookie': this.checked((token) => token && { [OPEN_ID]: this.openId, [TOKEN]: token }),
    '/account/getTokenByQuorTokenAndOpenid': this.checked(() => ({ token: randomUUID() })),
    '/account/logout': this.checked((token) => {
      if (token) this.ended.add(token)
      const headers = { 'set-cookie': [OPEN_ID, TOKEN].map((name) => `${name}=; Path=/; Max-Age=0`) }
      return new RawAnswer({ body: { code: 0, msg: '' }, headers })
    }),
    '/account/getConfig': () => ({ config: this.config }),
    '/account/saveConfig': ({ body }) => void (this.config = (body as { config: string }).config),
    '/note-api/account/getHomeFunSort': () => JSON.stringify(this.homeOrder),
    '/note-api/account/saveHomeFunSort': ({ body }) => void (this.homeOrder = (body as { funSort: string[] }).funSort),
    '/account/initAppConfig': () => undefined,
  }

  readonly commands: Commands = {
    /** Ends every login there is. */
    expire: () => this.expire(),
  }

  expire() {
    for (const token of this.tokens) this.ended.add(token)
  }

  /** False without a login, or with one that has ended. */
  admits(request: CloudRequest): boolean {
    const token = this.tokenOf(request)
    return token !== undefined && !this.ended.has(token)
  }

  private checked(answer: (token: string | undefined) => unknown): Route {
    return (request) => {
      const token = this.tokenOf(request)
      return token && this.ended.has(token) ? UNAUTHORIZED : answer(token)
    }
  }

  /** The desktop program sends its token as a header, a browser as a cookie. */
  private tokenOf(request: CloudRequest): string | undefined {
    const token = (request.headers.token as string | undefined) ?? cookieIn(request) ?? this.presumedToken
    if (token) this.tokens.add(token)
    return token
  }

  private signIn({ body }: CloudRequest) {
    const { name, password } = body as Record<string, string>
    if (name !== ACCOUNT_ID || password !== PASSWORD) throw new Refusal(WRONG_PASSWORD, 'Wrong account or password')
    const [ticket, token] = [randomUUID(), randomUUID()]
    this.tokens.add(token)
    this.tickets.set(ticket, token)
    return new RawAnswer({ body: { code: 0, data: { ticket } }, headers: { 'set-cookie': loginCookies(token) } })
  }

  /** The gateway is another host than the site: it trades the ticket for cookies of its own, and shows their values. */
  private endLogin(request: CloudRequest) {
    const { ticket = '' } = request.query
    const traded = this.tickets.get(ticket)
    this.tickets.delete(ticket)
    if (traded)
      return new RawAnswer({ status: 302, headers: { location: 'getHtml', 'set-cookie': loginCookies(traded) } })
    const token = cookieIn(request)
    const values = token ? [ACCOUNT_ID, token, 'device', 'SG', 'checksum', ACCOUNT_ID, 'csrf'] : []
    return new RawAnswer({ body: redirectPage(values), headers: SITE_HEADERS })
  }
}

const loginCookies = (token: string) =>
  [`${OPEN_ID}=${ACCOUNT_ID}`, `${TOKEN}=${token}`].map(
    (pair) => `${pair}; Path=/; Max-Age=86400; HttpOnly; SameSite=Lax`,
  )

const cookieIn = ({ headers }: CloudRequest) => new RegExp(`${TOKEN}=([\\w-]+)`).exec(headers.cookie ?? '')?.[1]
