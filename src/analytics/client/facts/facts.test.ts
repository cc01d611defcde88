import { expect, test, vi } from 'vitest'
import { state } from '../state'
import { desensitize } from './desensitize'
import { getBrowser, getOSInfo } from './user-agent'
import { checkIsFirstDayVisit } from './visits'

test.each([
  ['(Windows NT 10.0; Win64) Chrome/114.0 Safari/537', 'Windows 10, Chrome 114'],
  ['(Windows NT 6.1; Trident/7.0; rv:11.0)', 'Windows 7, IE 11'],
  ['(Windows NT 6.3) Chrome/64.0 Edge/18.1', 'Windows 8.1, Opera 18'],
  ['(Macintosh; Intel Mac OS X 10_15_7) Version/17.1 Safari/605', 'Mac OS X 10_15_7, Safari 17'],
  ['(iPhone; CPU iPhone OS 16_1 like Mac OS X) Safari/604', 'iOS 16.1.0, Safari 604'],
  ['(Linux; Android 13) Firefox/120', 'Android 13, Firefox 120'],
  ['(X11; CrOS x86_64) Chrome/99', 'Chrome OS -, Chrome 99'],
])('the user agent %s', (userAgent, expected) => {
  const agent = { userAgent, appVersion: userAgent, appName: 'Netscape' }
  const found = [getOSInfo(agent), getBrowser(agent)].map(({ name, version }) => `${name} ${version}`)
  expect(found.join(', ')).toBe(expected)
})

test.each([
  [{ creditCard: 'remove', idCard: 'fixedMask' }, 'id 11010519491231002X', 'id 11010519491231**2*'],
  [{ phoneNum: 'fixedMask' }, '+8613812345678, 010-12345678, 15412345678', '1381********, 010-********, 15412345678'],
  [{ email: 'fixedMask' }, 'ann.lee@mail.org', 'ann.***@mail.org'],
  [{ creditCard: 'fixedMask' }, '1234567890123456', '123456**********'],
  [{ url: 'remove' }, '<https://ann:pw@a.b.com:80/p?q=%20> <10.0.0.1>', '<> <>'],
  [{ email: 'hmacSha256' }, 'a@b.org', expect.stringMatching(/^[\da-f]{64}$/)],
  [{ email: 'unknown', unknown: 'mask' }, 12, 12],
  [{ name: 'mask' }, 12, '12'],
  [{ name: 'mask' }, 0, 0],
])('masking by %j of %j', async (rules, value, expected) => {
  expect(JSON.parse(await desensitize(JSON.stringify({ value }), JSON.stringify(rules)))).toEqual({ value: expected })
})

test('the first day ends at midnight, and never comes again', () => {
  const isFirstDay = (time: string) => {
    vi.setSystemTime(new Date(time))
    checkIsFirstDayVisit(true)
    return state.para.evts.fd
  }
  const times = ['2030-01-01T22:00', '2030-01-01T23:59', '2030-01-02T00:00', '2030-01-03T12:00']
  expect(times.map(isFirstDay)).toEqual([true, true, false, false])
  vi.useRealTimers()
})
