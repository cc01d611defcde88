import { expect, test } from 'vitest'
import { headersForFrame } from './requests'

const FOR_FRAME = '; SameSite=None; Secure'

test.each([
  ['set-cookie', 'a=1=2; Path=/; SameSite=Strict; secure; HttpOnly', `a=1=2; Path=/; HttpOnly${FOR_FRAME}`],
  ['set-cookie', 'a=1; Max-Age=3600; Expires=Fri, 01 Jan 2100 00:00:00 GMT', `a=1${FOR_FRAME}`],
  ['set-cookie', 'a=; Max-Age=0', `a=; Max-Age=0${FOR_FRAME}`],
  ['set-cookie', 'a=; Expires=Thu, 01 Jan 1970 00:00:00 GMT', `a=; Expires=Thu, 01 Jan 1970 00:00:00 GMT${FOR_FRAME}`],
  ['content-security-policy', "frame-ancestors 'none';script-src 'self'", "script-src 'self'"],
  ['x-frame-options', 'DENY', undefined],
])('%s: %s', (name, value, expected) => {
  expect(headersForFrame(new Headers([[name, value]]))[0]?.value).toBe(expected)
})
