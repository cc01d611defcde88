import { expect, test } from 'vitest'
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
