import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { pretend } from '@/platform/main/facts'
import { ApiConfig } from './api-config'

test('the switch file two folders above the application says which servers to use', () => {
  const folder = mkdtempSync(join(tmpdir(), 'switch-'))
  const application = join(folder, 'a', 'b')
  mkdirSync(application, { recursive: true })
  vi.stubEnv('APP_DIR', application)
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
