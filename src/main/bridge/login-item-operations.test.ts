import { mkdtempSync, readFileSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { fakeLogByWeb } from '@/base/common/log'
import * as commands from '@/platform/main/commands'
import { loginItemOperations } from './login-item-operations'

// Elsewhere the items would be those of the user who runs the test.
test.runIf(process.platform === 'linux')('another program is started now and at login, and then neither', async () => {
  const config = mkdtempSync(join(os.tmpdir(), 'tolvane-test-'))
  vi.stubEnv('XDG_CONFIG_HOME', config)
  globalThis.__log = fakeLogByWeb()
  const start = vi.spyOn(commands, 'startProgram').mockReturnValue({ on: () => ({ unref() {} }) } as never)
  const item = () => readFileSync(join(config, 'autostart', 'Tray.desktop'), 'utf8')
  const request = { name: 'Tray', path: 'Tray.exe', isSyncSwitch: true }
  const set = (openAtLogin: boolean) =>
    loginItemOperations.setLoginOtherSettings!({ ...request, openAtLogin }, () => {}, undefined as never)

  await set(true)
  expect(item()).toMatch(/Exec=.*Tray\.exe"? "?start/)
  await set(false)
  expect(item).toThrow('ENOENT')
  expect(start.mock.calls.map(([, args]) => args)).toEqual([['start'], ['exit']])
})
