import { expect, test } from 'vitest'
import { answerCommand } from '@/platform/main/recorded-commands'
import { PathUtil } from './paths'
import { is_quor, maskPcName, MD5 } from './phone-brand'
import { findProcessPath } from './processes'

test('names of computers are masked in the middle only', () => {
  const names = ['DESKTOP-ABCDEFG', 'ABCDEFG', 'ABCDEF', '', undefined]
  expect(names.map(maskPcName)).toEqual(['DES****EFG', 'ABC****EFG', 'ABCDEF', '', undefined])
})

test('brands count with their case, digests are made of low bytes', () => {
  expect(['Quor', 'pexo', 'kzt'].map(is_quor)).toEqual([false, true, true])
  expect(MD5('abc')).toBe('900150983cd24fb0d6963f7d28e17f72')
  expect(MD5('\u0161')).toBe(MD5('a'))
})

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
