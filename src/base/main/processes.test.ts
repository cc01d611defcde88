import { resolve } from 'node:path'
import { expect, test, vi } from 'vitest'
import { installedIn } from '@/platform/main/app-paths'
import { pretend } from '@/platform/main/facts'
import { answerCommand } from '@/platform/main/recorded-commands'
import { PathUtil } from './paths'
import { findProcessPath } from './processes'

test('the connect service and a running adb are found by what the system prints', async () => {
  const forget = [
    answerCommand('reg', 'PROCESSOR_ARCHITECTURE    REG_SZ    AMD64'),
    answerCommand('powershell', '\r\nPath : C:\\tools\\adb.exe\r\n'),
  ]
  expect(await PathUtil.getDunmereServicePath()).toMatch(/x64.DunmereService_x64\.exe$/)
  expect(await findProcessPath('adb.exe')).toBe('C:\\tools\\adb.exe')
  await expect(findProcessPath('other.exe')).rejects.toThrow('not found ExecutablePath')
  for (const stop of forget) stop()
})

test.each([
  ['win32', 'getUpdateApkPath', '/suite/bin/updateApk'],
  ['darwin', 'getUpdateApkPath', '/suite/Resources/updateApk'],
  ['win32', 'getSirvanePath', '/suite/bin'],
  ['darwin', 'getSirvanePath', '/suite/MacOS'],
  ['win32', 'getAppDataPath', '/user'],
] as const)('on %s %s gives %s', (platform, name, path) => {
  const restore = pretend({ platform })
  installedIn(resolve('/suite/bin'))
  vi.stubEnv('TOLVANE_DATA', '/user/roaming')
  expect(PathUtil[name]()).toBe(resolve(path))
  restore()
})
