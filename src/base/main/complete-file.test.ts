import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import os from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { pretend } from '@/platform/main/facts'
import { completeFile, safeFileName } from './complete-file'

test('a file that could not be written to its end leaves the earlier one as it was, and nothing else', async () => {
  const folder = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
  const path = join(folder, 'a.txt')
  writeFileSync(path, 'earlier')
  const halfWritten = completeFile(path, async (file) => {
    await writeFile(file, 'ha')
    throw new Error('ENOSPC')
  })
  await expect(halfWritten).rejects.toThrow('ENOSPC')
  expect(readdirSync(folder)).toEqual(['a.txt'])
  expect(readFileSync(path, 'utf8')).toBe('earlier')
  await completeFile(path, (file) => writeFile(file, 'new'))
  expect(readFileSync(path, 'utf8')).toBe('new')
})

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
