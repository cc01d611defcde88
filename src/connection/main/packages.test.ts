import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import type { StandInPhone } from '../../../stand-ins/phone'
import { MD5 } from './install-args'
import { installApk, startInstallPro, uploadSimpleFile } from './packages'
import { TestCables } from '../testing/main/cables'
import { getBluetoothAddress, getIPAddress, hasScreenLocked, startObserver } from './usb-questions'

const folder = mkdtempSync(join(tmpdir(), 'packages-'))
const apk = join(folder, 'app.apk')
let cables: TestCables
let phone: StandInPhone

beforeAll(async () => {
  writeFileSync(apk, Buffer.alloc(100_000, 'apk'))
  cables = await TestCables.lay()
  phone = await cables.phone('A')
  await phone.plugIn(cables.server.port)
  await vi.waitFor(() => expect(cables.listed()).toHaveLength(1))
})
afterAll(async () => {
  await cables.clear()
  rmSync(folder, { recursive: true })
})

const installs = () => phone.commands.filter(([, action]) => action === 'install').map((words) => words[3]!.slice(0, 2))

test.each([
  { brand: 'quor', takes: '-V', tried: ['-V'] },
  { brand: 'quor', takes: '-v', tried: ['-V', '-v'] },
  { brand: 'other', takes: '', tried: ['/d'] },
])('a phone of $brand that takes "$takes" is given its package', async ({ brand, takes, tried }) => {
  phone.commands.length = 0
  phone.installed.length = 0
  phone.behaviour.installSwitch = takes
  phone.facts.properties['ro.product.brand'] = brand
  await startInstallPro(cables.manager, 'A', apk)
  expect(installs()).toEqual(tried)
  expect(phone.installed).toEqual([100_000])
})

test('the authorisation is digested from low bytes', () => {
  expect(MD5('abc')).toBe('900150983cd24fb0d6963f7d28e17f72')
  expect(MD5('\u0161')).toBe(MD5('a'))
})

test('a refused package is tried no third time, and without authorisation no second', async () => {
  phone.commands.length = 0
  phone.behaviour.installSwitch = '-x'
  phone.facts.properties['ro.product.brand'] = 'other'
  await expect(startInstallPro(cables.manager, 'A', apk)).rejects.toThrow('INSTALL_FAILED')
  phone.facts.properties['ro.product.brand'] = 'quor'
  await expect(startInstallPro(cables.manager, 'A', apk)).rejects.toThrow('INSTALL_FAILED')
  expect(installs()).toEqual(['/d', '-V', '-v'])
})

test('the package that comes with the program is missed, and the window hears of it', async () => {
  phone.facts.properties['ro.product.brand'] = 'other'
  await expect(installApk(cables.manager, { id: 'A', type: 'phone' })).rejects.toThrow('ENOENT')
  expect(cables.told.at(-1)).toEqual([ConnectionRendererEvent.CONNECT_BURIED_POINT, -11001])
})

test('a file is posted whole', async () => {
  await phone.joinNetwork()
  const url = `http://127.0.0.1:${phone.port}`
  expect(await uploadSimpleFile(apk, `${url}/upload/install-apk`)).toContain('0000')
  expect(phone.requests.at(-1)).toMatchObject({ body: { size: 100_000 } })
  await expect(uploadSimpleFile(apk, `${url}/nowhere`)).rejects.toThrow('uploadSimpleFile response failed')
})

test('the phone tells what the window asks, and a missing one counts as locked', async () => {
  const { manager } = cables
  const text = (output: Uint8Array | 'error') => (output === 'error' ? output : Buffer.from(output).toString().trim())
  expect(await hasScreenLocked(manager, 'A')).toBe(false)
  expect(text(await getBluetoothAddress(manager, 'A'))).toBe('address: 02:00:00:00:00:01')
  expect(text(await getIPAddress(manager, 'A'))).toContain('inet 127.0.0.1/24')
  phone.behaviour.screenLocked = true
  expect(await hasScreenLocked(manager, 'A')).toBe(true)
  expect(await hasScreenLocked(manager, 'B')).toBe(true)
  expect(await getIPAddress(manager, 'B')).toBe('error')
  await startObserver(manager, { id: 'A', type: 'phone' })
  await vi.waitFor(() => expect(phone.commands.slice(-2).map(([program]) => program)).toEqual(['monkey', 'am']))
})
