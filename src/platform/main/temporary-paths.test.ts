import { existsSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { appPaths } from './app-paths'
import { removeLeftPaths, temporaryPath } from './temporary-paths'

test('what a killed run had not finished is removed by the next one, wherever it lies', async () => {
  vi.stubEnv('TOLVANE_DATA', mkdtempSync(join(os.tmpdir(), 'tolvane-test-')))
  mkdirSync(appPaths.userData)
  await removeLeftPaths()
  const { path } = temporaryPath(mkdtempSync(join(os.tmpdir(), 'tolvane-test-')))
  mkdirSync(path)
  writeFileSync(join(path, 'half'), '')
  await removeLeftPaths()
  expect(existsSync(path)).toBe(false)
})
