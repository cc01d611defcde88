import { expect, test } from 'vitest'
import { pretend } from '@/platform/main/facts'
import { safeFileName } from './file-name'

test.each([
  ['../../etc/passwd', 'passwd'],
  ['..\\..\\Startup\\a.bat', 'a.bat'],
  ['photo: "1"?.jpg. ', 'photo_ _1__.jpg'],
  ['COM1.txt', '_COM1.txt'],
  ['..', 'file'],
  ['a/', 'file'],
  ['Dr. Jekyll and Mr. Hyde, a reading of the whole book', 'Dr. Jekyll and Mr. Hyde, a reading of the whole book'],
  [`${'拓'.repeat(1_000_000)}.jpeg`, `${'拓'.repeat(83)}.jpeg`],
])('a received name becomes one that a file may have: %.30s', (given, name) => {
  const restore = pretend({ platform: 'win32' })
  expect(safeFileName(given)).toBe(name)
  restore()
})
