import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { installedIn } from '@/platform/main/app-paths'
import { pretend } from '@/platform/main/facts'
import { ApiConfig } from './api-config'

test.each([true, false])('the switch file says which servers to use (APP_DIR is set: %s)', (isSet) => {
  const folder = mkdtempSync(join(tmpdir(), 'switch-'))
  const application = join(folder, 'a', 'b')
  mkdirSync(application, { recursive: true })
  vi.stubEnv('APP_DIR', isSet ? application : undefined)
  installedIn(isSet ? application : folder)
  const restore = pretend({ platform: 'win32' })
  const config = ApiConfig.getInstance()
  const file = join(folder, 'switch_host.ini')
  expect([config.getEnvURL(), config.getCurrentHost()]).toEqual(['', 'prod'])
  writeFileSync(file, '[Brolane]\r\nHost = https://test-api.quor.example\r\n')
  expect([config.getEnvURL(), config.getCurrentHost()]).toEqual(['https://test-api.quor.example', 'test'])
  writeFileSync(file, '[Other]\nHost = https://test-api.quor.example')
  expect(config.getCurrentHost()).toBe('prod')
  restore()
})
