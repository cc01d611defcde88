import { beforeEach, expect, test, vi } from 'vitest'
import { Storage } from '@/base/common/storage'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { DeviceType } from '@/protocol/common/vocabulary'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { MobileDevice } from '@/connection/device/mobile-device'
import { provideDeviceChannels } from '@/connection/device/helper-channels'
import { TestMirrorChannel } from '@/connection/testing/channels'
import { serveMirrorRequests } from './mirror-requests'

/** The mirroring program: it asks, and keeps what it is told. */
class Program extends TestMirrorChannel {
  private listeners = new Map<string, (payload: string) => void>()

  override on = vi.fn((name: string, listener: (payload: string) => void) => {
    this.listeners.set(name, listener)
    return () => void this.listeners.delete(name)
  })
  ask = (name: string, payload: object = {}) =>
    this.listeners.get(name)?.(JSON.stringify({ deviceId: 'T1', ...payload }))

  get told() {
    return this.sendMsg.mock.calls
  }
}
provideDeviceChannels(() => ({ quorScreenServer: new Program(), xdfsPath: '' }))
const protect = vi.fn()
eventBus.on(EVENT_BUS_ENUM.SET_PRIVACY_PROTECTION, protect)

let device: MobileDevice
let program: Program
beforeEach(() => {
  Storage.clear()
  for (const each of MobileDeviceManager.getAllDevices()) MobileDeviceManager.removeMobileDevice(each)
  device = new MobileDevice('abcd_1')
  device.device = { deviceType: DeviceType.PHONE, device_id: 'T1', mobileDeviceId: 'T1' }
  program = device.quorScreenServer as Program
  serveMirrorRequests(device)
  MobileDeviceManager.addMobileDevice(device)
})

test('tells the filters that are on: at first the classic preset, later what the user chose', () => {
  program.ask('request_image_filter')
  program.ask('set_filter_switch', { type: 'commonFilters', commonFilters: { value: '2' } })
  program.ask('request_image_filter')
  program.ask('set_filter_switch', { type: 'customFilters' })
  program.ask('request_image_filter')
  program.ask('set_filter_switch', { type: 'noFilters' })
  program.ask('request_image_filter')
  expect(program.told).toMatchObject([
    ['on_update_filters_info', { type: 'commonFilters', commonFilters: { name: 'classics-movie' } }],
    ['on_update_filters_info', { type: 'commonFilters', commonFilters: { value: '2' } }],
    ['on_update_filters_info', { type: 'customFilters', customFilters: [{ title: 'hue', value: 0 }, {}, {}, {}] }],
    ['on_update_filters_info', { type: 'noFilters', customFilters: '', commonFilters: '' }],
  ])
})

test('answers settings that were never set, and those that were', () => {
  program.ask('get_auto_network_check')
  Storage.setItem('isAutoNetworkCheck', false)
  program.ask('get_auto_network_check')
  program.ask('set_privacy_protection', { isOpen: false })
  program.ask('get_mirror_privacy_protect')
  expect(program.told.map(([, answer]) => answer)).toEqual([
    { isAutoNetworkCheck: true },
    { isAutoNetworkCheck: false },
    { mirrorPrivacyProtect: false },
  ])
  expect(protect).toHaveBeenCalledOnce()
})

test('a restart closes the program and asks the phone for its picture again', async () => {
  vi.useFakeTimers()
  const accelerated = vi.fn()
  eventBus.once(EVENT_BUS_ENUM.SET_GPU_ACC_SWITCH, accelerated)
  program.ask('screen_restart', { GpuAcc: '0' })
  await vi.advanceTimersByTimeAsync(800)
  expect(accelerated).toHaveBeenCalledWith(0)
  expect(program.close).toHaveBeenCalledWith('T1')
  expect(program.countRequest).toHaveBeenCalledOnce()
  vi.useRealTimers()
})
