/*
 * Checks on a real disk that unfinished files don't outlast a new start or a failed write. The
 * first test plays two runs in one process by calling `removeLeftPaths` twice.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import os from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { appPaths } from './app-paths'
import { completeFile, removeLeftPaths, temporaryPath } from './temporary-paths'

test('what a killed run had not finished is removed by the next one, wherever it lies', async () => {
  vi.stubEnv('TOLVANE_DATA', mkdtempSync(join(os.tmpdir(), 'tolvane-test-')))
  mkdirSync(appPaths.userData)
  // Connects the journal. Before this call `temporaryPath` records its paths nowhere, so the
  // second call would have nothing to find.
  await removeLeftPaths()
  const { path } = temporaryPath(mkdtempSync(join(os.tmpdir(), 'tolvane-test-')))
  mkdirSync(path)
  writeFileSync(join(path, 'half'), '')
  await removeLeftPaths()
  expect(existsSync(path)).toBe(false)
})

test('a file that could not be written to its end leaves the earlier one as it was, and nothing else', async () => {
  const folder = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
  const path = join(folder, 'a.txt')
  writeFileSync(path, 'earlier')
  const halfWritten = completeFile(path, async (file) => {
    // Some bytes are written before the failure, so there is a partial file to remove.
    // `readdirSync` would list it despite its leading dot.
    await writeFile(file, 'ha')
    throw new Error('ENOSPC')
  })
  await expect(halfWritten).rejects.toThrow('ENOSPC')
  expect(readdirSync(folder)).toEqual(['a.txt'])
  expect(readFileSync(path, 'utf8')).toBe('earlier')
  await completeFile(path, (file) => writeFile(file, 'new'))
  expect(readFileSync(path, 'utf8')).toBe('new')
})
