/*
 * Checks the row texts and name rules at their limits, against a clock set to one moment in local
 * time.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { formatDate, formatFileSize, HOUR_MS, remainDate, replaceExt, subBLen } from './texts'

// Months count from 0, so this is 1 March 2024, and 25 hours earlier is 29 February.
vi.setSystemTime(new Date(2024, 2, 1, 10, 5))
afterAll(() => vi.useRealTimers())
const hoursAgo = (hours: number) => Date.now() - hours * HOUR_MS

test.each([
  [-1, '0 秒前'],
  [0.5, '30 分钟前'],
  [2, '今天 08:05'],
  [23, '昨天 11:05'],
  [25, '2024年02月29日 09:05'],
])('%d hours ago is "%s"', (hours, text) => expect(formatDate(hoursAgo(hours))).toBe(text))

test('days left, sizes and names are rounded and cut at the right places', () => {
  // After 59.5 of 60 days, the half day left rounds up to 1.
  expect([0, 59.5 * 24].map((hours) => remainDate(hoursAgo(hours)))).toEqual([60, 1])
  expect([0, 1023, 1536, 1_048_575].map(formatFileSize)).toEqual(['0 B', '1023 B', '1.5 KB', '1024 KB'])
  expect([subBLen('文档a', 3), subBLen('a😀', 4)]).toEqual(['文', 'a'])
  expect(replaceExt('docx', 'a.docx-final.docx')).toBe('a.docx-final')
})
