import { afterAll, expect, test, vi } from 'vitest'
import { formatMonthDate, formatMonthDateForConflictTime, matchEmoji } from './list-texts'
import { generateFileName, xssFilter } from './utilities'

vi.useFakeTimers({ now: new Date(2024, 4, 7, 15, 4, 9, 5) })
afterAll(() => vi.useRealTimers())

test.each([
  [new Date(2024, 4, 7, 9, 5), '09:05', '今天 09:05'],
  [new Date(2024, 0, 7, 9, 5), '1月7日', '1月7日 09:05'],
  [new Date(2023, 4, 7, 9, 5), '2023年5月7日', '2023年5月7日 09:05'],
])('%s', (date, inList, ofConflict) => {
  expect([formatMonthDate(date), formatMonthDateForConflictTime(String(+date))]).toEqual([inList, ofConflict])
})

test('emoji are found whole', () => {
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
