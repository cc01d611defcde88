/** Makes the cookies of an embedded site work in its frame, and keeps them from outliving the view. */
import type { DevtoolsSession } from '../devtools-pipe'

/**
 * In a frame of another site the browser only takes cookies with `SameSite=None; Secure`. A lifetime is dropped unless
 * it deletes the cookie. This function is also sent to the page as source code, so it can't use anything outside itself.
 */
export function frameCookie(line: string): string {
  const [pair, ...attributes] = line.split(';')
  const kept = attributes.filter((attribute) => {
    const [name = '', value = ''] = attribute.trim().toLowerCase().split('=')
    if (name === 'max-age') return Number(value) <= 0
    if (name === 'expires') return Date.parse(value) <= Date.now()
    return !['samesite', 'secure', 'partitioned'].includes(name)
  })
  return [pair, ...kept, ' SameSite=None', ' Secure'].join(';')
}

/** Runs among the site's own scripts, and does the same to the cookies that they set. */
export const COOKIE_SCRIPT = `{
  const { get, set } = Object.getOwnPropertyDescriptor(Document.prototype, 'cookie')
  const frameCookie = ${frameCookie}
  Object.defineProperty(Document.prototype, 'cookie', { get, set(line) { set.call(this, frameCookie(String(line))) } })
}`

/** A time long past, in seconds. */
const EXPIRED = 1

export async function forgetCookies(browser: DevtoolsSession, hosts: string[]) {
  const { cookies } = await browser.send('Storage.getCookies', {})
  const expired = cookies
    .filter(({ domain }) => hosts.some((host) => `.${host}`.endsWith(domain.replace(/^\.?/, '.'))))
    .map(({ name, domain, path, secure }) => ({ name, domain, path, secure, value: '', expires: EXPIRED }))
  if (expired.length) await browser.send('Storage.setCookies', { cookies: expired })
}
