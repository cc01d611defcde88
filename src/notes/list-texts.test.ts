/*
 * Checks the texts of the note list together with the attachment order and several small
 * utilities. All tests share one frozen clock, which decides what counts as today or this year and
 * also ends up in the generated file name. The logger test comes last because it sets a global
 * switch and leaves it on.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { orderBySpecifyValues } from './list-helpers'
import { formatMonthDate, formatMonthDateForConflictTime, getSubTitle, matchEmoji } from './list-texts'
import { configLog, generateFileName, safeJsonParse, xssFilter } from './utilities'

// Months count from 0, so this is 7 May 2024, 15:04:09.005 local time.
vi.useFakeTimers({ now: new Date(2024, 4, 7, 15, 4, 9, 5) })
afterAll(() => vi.useRealTimers())

// One date each from today, from this year and from an earlier year.
test.each([
  [new Date(2024, 4, 7, 9, 5), '09:05', '今天 09:05'],
  [new Date(2024, 0, 7, 9, 5), '1月7日', '1月7日 09:05'],
  [new Date(2023, 4, 7, 9, 5), '2023年5月7日', '2023年5月7日 09:05'],
])('%s', (date, inList, ofConflict) => {
  expect([formatMonthDate(date), formatMonthDateForConflictTime(String(+date))]).toEqual([inList, ofConflict])
})

test('a long text is cut into one line or two', () => {
  const texts = ['a'.repeat(30), 'b'.repeat(170)]
  // The second line ends at character 118 of the joined text, which leaves 118 - 30 = 88 for it.
  expect(getSubTitle(texts)).toEqual({ subTitle: texts[0], otherContent: 'b'.repeat(88) })
  expect(getSubTitle(texts, true)).toEqual({ subTitle: texts[0] + 'b'.repeat(90) })
})

test('attachments are ordered by kind, unknown ones first, then by age', () => {
  // Gives the ages 9, 8, 7 and 6 in list order. `other` isn't in the order, ranks -1 and comes
  // first; the two videos then go 7 before 9.
  const files = ['video', 'image', 'video', 'other'].map((clientType, at) => ({ clientType, createTime: 9 - at }))
  expect(orderBySpecifyValues(files, ['image', 'video']).map(({ createTime }) => createTime)).toEqual([6, 8, 7, 9])
})

test('emoji are found whole', () => {
  // The bare digits stay out; only the 1 with its keycap mark counts.
  expect(matchEmoji('a😀 1 1\uFE0F\u20E3🇩🇪☀\uFE0F©')).toEqual(['😀', '1\uFE0F\u20E3', '🇩🇪', '☀\uFE0F', '©'])
})

test("an attachment's name", () => {
  expect(generateFileName('IMG', 'g', 'a.b.png')).toBe('IMG_20240507_15040905_guid(g).png')
})

test.each([
  ['https://a.example/x', 'https://a.example/x'],
  ['https://a.example/<script>', 'https://a.example/&lt;script&gt;'],
  ['ftp://a.example', ''],
  ['https://example', ''],
  ['https://a.example/ x', ''],
])('the address %s', (text, filtered) => expect(xssFilter(text)).toBe(filtered))

test('what is no JSON gives the fallback, the text itself, or on request the error', () => {
  // The last case shows that a parsed 0 isn't mistaken for a failure.
  expect([safeJsonParse('{', { errorFallback: null }), safeJsonParse('{'), safeJsonParse('0')]).toEqual([null, '{', 0])
  expect(() => safeJsonParse('{', { isErrorThrow: true })).toThrow(SyntaxError)
})

test('the console logger is silent until a developer switches it on', () => {
  const printed = vi.spyOn(console, 'log').mockReturnValue()
  const logger = configLog({ prefix: 'share', logColor: 'red' })
  logger.log('unseen')
  logger.groupLog('heading', 'unseen')
  globalThis.info_module_is_dev = true
  logger.log('seen')
  expect(printed.mock.calls).toEqual([['%c[share] LOG:', 'color: red', 'seen']])
})
