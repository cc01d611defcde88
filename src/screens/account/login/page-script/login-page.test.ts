import { expect, test, vi } from 'vitest'
import type { ViewHost } from '@/platform/embedded-guest'
import { detectLogin, passOnLink, type LoginPageData } from './login-page'

const SITE = 'https://account.example'
const REDIRECT = 'https://gateway.example/account/cookie/getHtml'
const TOKEN = { name: 'quor_account_cookie_pexo_quortoken', value: 't' }

function hostWith(cookies: object[] = []) {
  const data = { redirectUrls: [REDIRECT], siteOrigins: [SITE], webClientId: 131 }
  return { data, send: vi.fn(), on: vi.fn(), invoke: async () => cookies } as ViewHost<LoginPageData>
}

test.each([
  [`${REDIRECT}?x=1`, [TOKEN], 'a&&c', ['a', '', 'c']],
  [`${REDIRECT}?openid=a`, [], 'a&b', ['a', 'b']],
  [REDIRECT, [{ ...TOKEN, value: '' }], 'a&b', undefined],
  [REDIRECT, [TOKEN], '', undefined],
  [`https://foreign.example/?to=${REDIRECT}?openid=a`, [TOKEN], 'a&b', undefined],
  [`${REDIRECT}.foreign/?openid=a`, [TOKEN], 'a&b', undefined],
])('the login on %s with cookies %j and the value "%s"', async (url, cookies, value, expected) => {
  document.body.innerHTML = `<input type="hidden" value="${value}">`
  const host = hostWith(cookies)
  await detectLogin(host, url)
  expect(vi.mocked(host.send).mock.calls).toEqual(expected ? [['login-success', expected]] : [])
})

test("only the account site can have a link opened, and the link gets the web client's id", () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const host = hostWith()
  const data = { type: 'openLink', data: { link: `${SITE}/?client_id=222&next=client_id=222` } }
  passOnLink(host, { data, origin: 'https://foreign.example' })
  passOnLink(host, { data, origin: SITE })
  expect(host.send).toHaveBeenCalledExactlyOnceWith('browser-skip', `${SITE}/?client_id=131&next=client_id=222`)
})
