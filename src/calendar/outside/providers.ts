/** The providers' addresses and what identifies the program to them. The hosts, ids and secrets are settings. */
import { isWeb } from '@/base/common/build'
import { settings } from '@/base/common/settings'

/**
 * Builds one constant per provider from `settings.outsideCalendars`, once, as the module loads, so
 * a later change of those settings doesn't reach them. Each has a `source` tag and a `URL` table
 * with a `syncURL`; the ones with an OAuth sign-in add a client id and a redirect address.
 * `MESSAGE` gives undefined for a status it doesn't list, so its reader has to fall back to
 * `other`.
 */
const { dingtalk, icloud, feishu, google, exchange } = settings.outsideCalendars

/** In the web build a sign-in ends on the program's own page, where `getAuthCode` takes the code. */
const redirectTo = (desktopAddress: string) => (isWeb ? location.origin + location.pathname : desktopAddress)

/**
 * In the web build `redirect_uri` is the page's origin and path, without query or hash. `events`
 * covers the primary calendar only.
 */
export const DINGTALKINFO = {
  source: 'dingtalk',
  client_id: dingtalk.clientId,
  clientSecret: dingtalk.clientSecret,
  device: dingtalk.device,
  redirect_uri: redirectTo(dingtalk.redirect),
  URL: {
    syncURL: dingtalk.caldav,
    login: dingtalk.login,
    userAccessToken: `${dingtalk.api}/v1.0/oauth2/userAccessToken`,
    caldavAccounts: `${dingtalk.api}/v1.0/calendar/users/me/caldavAccounts`,
    calendars: `${dingtalk.api}/v1.0/calendar/users/me/calendars`,
    events: `${dingtalk.api}/v1.0/calendar/users/me/calendars/primary/events`,
  },
} as const

export const ICLOUDINFO = { source: 'icloud', URL: { syncURL: icloud.caldav } } as const

export const FEISHUINFO = { source: 'feishu', URL: { syncURL: feishu.caldav } } as const

/**
 * OAuth takes the scopes as one string parted by spaces, so 'calendar' becomes
 * `${google.api}/auth/calendar`, followed by a space and the next.
 */
export const GOOGLEINFO = {
  source: 'google',
  client_id: google.clientId,
  client_secret: google.clientSecret,
  scope: ['calendar', 'calendar.events', 'userinfo.email'].map((name) => `${google.api}/auth/${name}`).join(' '),
  redirect_uri: redirectTo(google.redirect),
  URL: {
    syncURL: google.caldav,
    login: `${google.accounts}/o/oauth2/v2/auth`,
    client: `${google.accounts}/gsi/client`,
    token: `${google.oauth}/token`,
    userinfo: `${google.api}/oauth2/v3/userinfo`,
    calendarList: `${google.api}/calendar/v3/users/me/calendarList`,
    calendars: `${google.api}/calendar/v3/calendars`,
    colors: `${google.api}/calendar/v3/colors`,
  },
} as const

/**
 * Without `offline_access` Microsoft issues no refresh token. `select` names the event fields
 * parted by commas.
 */
export const EXCHANGEINFO = {
  source: 'exchange',
  client_id: exchange.clientId,
  scopes: 'offline_access user.read Calendars.ReadWrite',
  select:
    'id,subject,isAllDay,isReminderOn,body,location,recurrence,end,start,reminderMinutesBeforeStart,seriesMasterId,iCalUId,type',
  redirect_uri: redirectTo(`${exchange.login}/common/oauth2/nativeclient`),
  URL: {
    syncURL: `${exchange.graph}/v1.0`,
    login: `${exchange.login}/common`,
    token: `${exchange.login}/common/oauth2/v2.0/token`,
  },
} as const

/** What an outside server's HTTP status means to the user. */
export const MESSAGE: Record<number, string | undefined> & { other: string } = {
  502: '服务器地址格式错误',
  500: '服务器无应答',
  404: '服务器地址错误',
  401: '账号密码错误',
  403: '连接被拒绝',
  other: '未知错误',
}
