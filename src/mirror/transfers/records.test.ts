import { expect, test, vi } from 'vitest'
import { byteFormatter } from '@/base/common/number-texts'
import { setLocale } from '@/base/texts'
import { dateFormatter, splitFileName } from './formatters'
import { drawnRange, rowsOf } from './record-rows'

test('records are grouped by five minutes from the newest of each group', () => {
  const record = { id: '', fileName: '', fileSize: 0, from: 'T1', to: 'pc', status: 0, savePath: '' }
  const received = [0, 600_000, 300_000, 299_999].map((ts) => ({ ...record, ts }))
  const rows = rowsOf([...received, { ...record, ts: 1, from: 'pc', to: 'T1' }], 'receive')
  const shown = rows.map((row) => (row.isShowTime ? `at ${row.ts}` : row.record.ts))
  expect(shown).toEqual(['at 600000', 600_000, 300_000, 'at 299999', 299_999, 0])
})

test('the drawn rows follow the scroll position, also when the list has shrunk', () => {
  expect(drawnRange(130, 100)).toEqual({ start: 2, end: 9, startOffset: 120 })
  expect(drawnRange(5000, 3)).toMatchObject({ start: 0, startOffset: 0 })
})

test('sizes, names and times are written as the list shows them', async () => {
  const sizes = [0, 1023, 1536, 2 ** 30, 2 ** 40].map(byteFormatter)
  expect(sizes).toEqual(['0K', '1023B', '1.50KB', '1.00G', '1024.00G'])
  const names = ['report.pdf', 'a.txt', '.profile', 'sun🌞.png', 'تقرير.pdf'].map((name) =>
    splitFileName(name).join('|'),
  )
  expect(names).toEqual(['repor|t.pdf', 'a.txt|', '.profile|', 'sun|🌞.png', 'تقرير|.pdf'])

  await setLocale('zh_CN')
  vi.setSystemTime(new Date(2026, 0, 20, 12, 5))
  const times = [10, 30, 50].map((hours) => dateFormatter(Date.now() - hours * 3_600_000))
  expect(times).toEqual(['02:05', '昨天 06:05', '2天前 10:05'])
})
