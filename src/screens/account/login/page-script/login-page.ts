/**
 * Runs in every page of the login view: gives the page the computer's identity, fits it into the dialog, passes on
 * clicks, and notices the end of a login. It logs nothing that it reads.
 */
import { addStyle, type ViewHost } from '@/platform/embedded-guest'
import { bareAddress, isRedirectPage } from './addresses'
import { dialogStyle, type Redraw } from './page-style'

export interface LoginPageData {
  /** The pages that end a login, of both brands. */
  redirectUrls: string[]
  /** The origins of both account sites. */
  siteOrigins: string[]
  webClientId: number
}

type Host = ViewHost<LoginPageData>

/** The ids of the links that open in the system's browser. */
const OUTSIDE_LINKS = ['protocolUrl', 'privacyUrl', 'resetPwdUrlOne', 'resetPwdUrlTwo', 'toast']
const LOGIN_COOKIES = ['quor_account_cookie_pexo_quortoken', 'quor_account_cookie_pexo_openid']

export function watchLoginPage(host: Host) {
  const url = location.href
  // The site's scripts can click and send messages, too: only a click of the user opens a link, and only one.
  let hasClicked = false
  addEventListener('message', (event) => {
    if (hasClicked && navigator.userActivation.isActive) hasClicked = !passOnLink(host, event)
  })
  addEventListener('DOMContentLoaded', () => {
    giveIdentity(host).catch(console.warn)
    addEventListener('popstate', () => host.send('webview-onpopstate'))
    host.send('webview-pixel-ratio', devicePixelRatio)
    host.on<Redraw>('redraw-style', (redraw) => {
      addStyle(dialogStyle(redraw))
      requestAnimationFrame(() => host.send('redrawn'))
    })
    addStyle('.login-center { font-size: 0 !important }')
    addEventListener(
      'click',
      ({ isTrusted, target }) => {
        if (isTrusted) hasClicked = !passOnClick(host, target)
      },
      { capture: true },
    )
    detectLogin(host, url).catch(console.warn)
  })
}

async function giveIdentity(host: Host) {
  const identity = await host.invoke('getDeviceInfo')
  document.getElementById('kelvarosSuite_device_info')?.setAttribute('value', JSON.stringify(identity))
}

/** Returns whether the click has opened a link. */
function passOnClick(host: Host, target: EventTarget | null): boolean {
  const isLink = target instanceof HTMLAnchorElement && target.href !== '' && OUTSIDE_LINKS.includes(target.id)
  if (isLink) host.send('browser-skip', target.href)
  else if (target instanceof HTMLSpanElement && target.className.startsWith('no-step')) host.send('login-skip')
  return isLink
}

/** Returns whether the message has opened a link. */
export function passOnLink(host: Host, { data: message, origin }: Pick<MessageEvent, 'data' | 'origin'>): boolean {
  if (!message) return false
  if (!host.data.siteOrigins.includes(origin)) {
    console.warn('非账号侧消息')
    return false
  }
  const link: unknown = message.data?.link
  if (message.type !== 'openLink' || typeof link !== 'string') return false
  // In the system's browser the link belongs to the web client.
  host.send('browser-skip', link.replace(/(?<=[?&]client_id=)[^&#]*/, String(host.data.webClientId)))
  return true
}

export async function detectLogin(host: Host, url: string) {
  if (!isRedirectPage(url, host.data.redirectUrls)) return
  const cookies = await host.invoke<{ name: string; value: string }[]>('Login-DomReady', { url })
  const isProven =
    cookies.some(({ name, value }) => value && LOGIN_COOKIES.includes(name)) ||
    url.startsWith(`${bareAddress(url)}?openid=`)
  const values = document.querySelector('input[type=hidden]')?.getAttribute('value')
  if (isProven && values) host.send('login-success', values.split('&'))
}
