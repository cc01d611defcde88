import { EventEmitter } from 'node:events'
import { beforeEach, expect, test, vi } from 'vitest'
import { Storage } from '@/base/common/storage'
import { startProgram } from '@/platform/main/commands'
import { displays } from '@/platform/main/displays'
import * as facts from '@/platform/main/facts'
import { QuorScreenProcessMain } from './quor-screen-process'

vi.mock('@/platform/main/commands')

const params = {
  ip: '10.0.0.7',
  port: 21381,
  deviceName: 'T1',
  appMobileDeviceId: 'app',
  product: 'Q1',
  widthPixels: 1080,
  heightPixels: 2400,
  naviState: '1',
  clickTime: '5',
  mirrorScreenPort: '19198',
  deviceId: 'id',
}

async function launch(given: unknown = params): Promise<string[]> {
  vi.mocked(startProgram).mockReturnValue(new EventEmitter() as never)
  await QuorScreenProcessMain.getInstance().launchProcess('quorScreenid', given as never, () => {})
  return vi.mocked(startProgram).mock.lastCall![1]!
}

beforeEach(() => {
  Storage.clear()
  displays.report({ ...displays.primary, scaleFactor: 1.25 })
  const getBounds = () => ({ x: 0, y: 8, width: 1361, height: 800 })
  globalThis.__mainWindow = { isDestroyed: () => false, getBounds } as never
})

test('the first start has the defaults; later ones have the settings', async () => {
  const [ip, port, logFolder, ...first] = await launch()
  expect([ip, port, logFolder]).toEqual(['10.0.0.7', '21381', expect.stringMatching(/mirrorscreen_log$/)])
  expect(first.join(' ')).toBe(
    'com.quor.halvorn T1 25 10 1000 1701.25 pixels:2 no_audio:0 top_mirror_window:0 show_touch_spot:0 quorScreenid ' +
      '19198 app pc_clipboard_switch:1 Q1 widthPixels:1080 heightPixels:2400 naviState:1 isUpdateV3:false ' +
      'isFirstInstall:true winHandle:0 GpuAcc:1 encodingMode:0 switchReportStatus:0  showInternetInfo:1 ' +
      'networkCompatibility:0 room:asia country:cn lang:en_US clickTime:5',
  )
  Storage.setItem('no_audioStorage', [{ deviceId: 'id', value: 'no_audio:1' }])
  Storage.setItem('openHardwareAcceleration', 0)
  Storage.setItem('pc_clipboard_switch', 0)
  const changed = (await launch()).slice(3).filter((argument) => !first.includes(argument))
  expect(changed).toEqual(['no_audio:1', 'pc_clipboard_switch:0', 'isFirstInstall:false', 'GpuAcc:0'])
})

test('stored values of the wrong type give the defaults, as they do on the settings pages', async () => {
  await launch()
  const defaults = await launch()
  const keys = ['no_audioStorage', 'openHardwareAcceleration', 'encodingMode', 'showInternetInfo'] as const
  for (const key of keys) Storage.setItem(key, 7 as never)
  expect(await launch()).toEqual(defaults)
})

test('a Mac gets 28 arguments, unscaled and without the clipboard', async () => {
  using _mac = vi.spyOn(facts, 'isMac').mockReturnValue(true)
  const args = await launch()
  expect([args.length, args[5], args[16]]).toEqual([28, '20', 'pc_clipboard_switch:0'])
})

test('parameters that are no object start nothing', async () => {
  await expect(launch(null)).rejects.toThrow('Parameter type error')
})
