import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { pretend } from '@/platform/main/facts'
import { answerCommand } from '@/platform/main/recorded-commands'
import { fakeLogByWeb } from '../common/log'
import { memoryBackend, Storage, setStorageBackend, type StorageKey } from '../common/storage'
import { getIniData } from './config-ini'
import { getDeviceId } from './device-id'
import { isv3flagFn } from './first-mirroring'
import { parseIni, writeIniValue, readIni } from './ini-file'
import { getCountryCodeByOsLocaleSet } from './region'
import { getSysVersion, getSysVersionByRegistry } from './system-version'

let userData = ''
beforeEach(() => {
  globalThis.__log = fakeLogByWeb()
  setStorageBackend(memoryBackend())
  const folder = mkdtempSync(join(os.tmpdir(), 'tolvane-'))
  vi.stubEnv('TOLVANE_DATA', folder)
  userData = join(folder, 'halvorn')
  mkdirSync(userData)
  return pretend({ platform: 'win32' })
})

const stored = (...keys: StorageKey[]) => keys.map((key) => Storage.getItem(key))

test.each([
  ['BuriedPointConfigure=0\nLanguageID=2052', ['0', 'zh_CN', false]],
  ['LanguageID=3073', [0, 'ar_EG', true]],
  ['LanguageID=7', [0, 'en_US', false]],
  [undefined, [1, undefined, undefined]],
])('config.ini with %j chooses reports, language and direction', async (lines, expected) => {
  if (lines) writeFileSync(join(userData, 'config.ini'), `[halvorn]\n${lines}\n`)
  await getIniData()
  expect(stored('reportGameSwitch', 'currentLanguage', 'isRtl')).toEqual(expected)
})

test('reports that were switched off stay off without config.ini', async () => {
  Storage.setItem('reportGameSwitch', 0)
  await getIniData()
  expect(stored('reportGameSwitch')).toEqual([0])
})

test('a chosen language outlives config.ini', async () => {
  Storage.setItem('currentLanguage', 'th_TH')
  writeFileSync(join(userData, 'config.ini'), '[halvorn]\nLanguageID=2052\n')
  await getIniData()
  expect(stored('currentLanguage')).toEqual(['th_TH'])
})

test('changing one value of an ini file keeps everything else', async () => {
  const file = join(userData, 'config.ini')
  writeFileSync(file, '; ours\n[other]\nkey=1\n[halvorn]\nkey=2\nlast=x=y\n')
  await writeIniValue(file, 'halvorn', 'key', '3')
  await writeIniValue(file, 'new', 'key', '4')
  expect(await readIni(file)).toMatchObject({
    other: { key: '1' },
    halvorn: { key: '3', last: 'x=y' },
    new: { key: '4' },
  })
  expect(parseIni('[__proto__]\na=1')).toMatchObject({})
  expect({}).not.toHaveProperty('a')
})

test.each([
  ['IN', ['in', true, true, 'in']],
  ['CN', ['cn', true, false, 'asia']],
  ['DE', ['de', false, true, 'eu1']],
])('the country %s decides the server room', async (country, expected) => {
  const forget = answerCommand('reg', `    Name    REG_SZ    ${country}\r\n`)
  await getCountryCodeByOsLocaleSet()
  forget()
  expect(stored('countryCode', 'isSupportPexo', 'isStrictComp', 'serverRoomLabel')).toEqual(expected)
})

test('without a country and without the mirroring program nothing is stored', async () => {
  const forget = answerCommand('reg', new Error('No such value'))
  expect(await getCountryCodeByOsLocaleSet()).toBe('CN')
  forget()
  expect(stored('countryCode', 'serverRoomLabel')).toEqual([undefined, undefined])
})

test('the mirroring program is told once that this one was updated', () => {
  const told = [undefined, { updateDir: '' }].map((record) => {
    Storage.setItem('updateDir', record)
    return isv3flagFn()
  })
  Storage.setItem('isv3flagFn', { value: false })
  expect([...told, isv3flagFn()]).toEqual([false, true, false])
})

test('the device id is made once, and an older one is kept beside it', () => {
  Storage.setItem('deviceId', 'old')
  const id = getDeviceId()
  expect(id).toMatch(/^[0-9a-f]{64}[0-9A-F-]{36}$/)
  const forget = answerCommand('wmic', new Error('gone'))
  expect(getDeviceId()).toBe(id)
  expect(stored('deviceId', 'newDeviceId')).toEqual(['old', id])
  setStorageBackend(memoryBackend())
  expect(getDeviceId()).toMatch(/^[0-9a-f]{32}$/)
  forget()
})

test.each([
  ['Windows 10 Pro', '10.0.22631', 10],
  ['Windows 7', '6.1.7601', '7'],
])('%s counts as version %s', (version, release, expected) => {
  const stop = [pretend({ version, release }), answerCommand('wmic', 'Caption\r\r\nMicrosoft Windows 7\r\r\n')]
  expect(getSysVersion()).toBe(expected)
  for (const end of stop) end()
})

test.each([
  ['    CurrentMajorVersionNumber    REG_DWORD    0xa\r\n', 10],
  ['', 6],
  [new Error('no such value'), 6],
])('the registry answering %j makes it Windows %i', async (answer, expected) => {
  const stop = [pretend({ release: '6.3.9600' }), answerCommand('reg', answer)]
  expect(await getSysVersionByRegistry()).toBe(expected)
  for (const end of stop) end()
})
