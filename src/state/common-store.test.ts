/*
 * Checks the store `common` through its public methods and getters: what it reads from storage at
 * the start, what it copies, how it merges and which fallbacks its getters use. Each test begins
 * with an empty storage and a new Pinia, so no state passes from one to the next.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { memoryBackend, setStorageBackend } from '@/base/common/storage'
import { DeviceType } from '@/protocol/common/vocabulary'
import { useCommonStore } from './common-store'
import { useScreenshareStore } from './screenshare-store'

/**
 * The storage has to be in place before the store is made, because the initial state reads it at
 * that moment.
 */
function startPage(stored: Record<string, unknown> = {}) {
  setStorageBackend(memoryBackend(stored))
  setActivePinia(createPinia())
  return useCommonStore()
}

beforeEach(() => void startPage())

// A stored empty list counts as an order of its own; only a value that isn't a list gives the
// default.
test.each([
  [undefined, ['note', 'calendar', 'album']],
  [['info', 'note'], ['note']],
  [[], []],
])('the order of the modules stored as %j is %j', (moduleSort, order) => {
  expect(startPage({ moduleSort }).moduleOrderList).toEqual(order)
})

test('the store keeps a copy of a record, and of a device to be closed the device itself', () => {
  const store = useCommonStore()
  const phone = { mobileDeviceName: 'Z', scanDeviceInfo: { ip: '10.0.0.2' } }
  store.SET_DATA_GENERAL({ key: 'currentShowPhone', data: phone })
  // The change is made one level down, where a shallow copy would still share the object.
  phone.scanDeviceInfo.ip = 'changed'
  expect(store.currentShowPhone?.scanDeviceInfo?.ip).toBe('10.0.0.2')

  class LiveDevice {
    connectionId = 'a'
    device = {}
    self = this
    disconnect() {}
  }
  const live = new LiveDevice()
  // `toBe` compares identity, so a copy or a reactive proxy of the device would fail here.
  store.SET_DISCONNECT_DEVICE_STATUS(live)
  expect(store.disconnectDevice).toBe(live)
})

test('merging keeps what the new value lacks', () => {
  const store = useCommonStore()
  store.PATCH_DATA({ key: 'wifi_frequency', value: { a: 2412 } })
  store.PATCH_DATA({ key: 'wifi_frequency', value: { b: 5180 } })
  expect(store.wifi_frequency).toEqual({ a: 2412, b: 5180 })
})

test('an empty folder setting falls back to the next one', () => {
  const store = useCommonStore()
  const recordings = store.getBackupDir
  expect(recordings).toMatch(/halvorn.recordings$/)
  expect(store.getHighLightPlaybackDir).toBe(recordings)
  // The playback folder falls back to this one, while the backup folder goes straight to the
  // default.
  store.SET_SCREEN_RECORD_DIR('/videos')
  expect([store.getHighLightPlaybackDir, store.getBackupDir]).toEqual(['/videos', recordings])
})

test('settings of the coordination screens outlive the page', () => {
  const stored = memoryBackend()
  setStorageBackend(stored)
  useCommonStore().SET_COORDINATION_SET_DLG_OPENED(true)
  // A new Pinia drops the store but not the storage, so `true` can only come from `stored`.
  setActivePinia(createPinia())
  expect(useCommonStore().coordinationSetDlgOpened).toBe(true)
  expect(useCommonStore().selectDeviceType).toBe(DeviceType.PHONE)
})

// The zone counts only when it is switched on and not empty.
test.each([
  [{ timeZoneOn: 0, timeZoneType: 'Europe/Rome' }, 'Asia/Shanghai'],
  [{ timeZoneOn: 1, timeZoneType: 'Europe/Rome' }, 'Europe/Rome'],
  [{ timeZoneOn: 1, timeZoneType: '' }, 'Asia/Shanghai'],
])('with the settings %j the time zone is %s', (value, zone) => {
  useCommonStore().PATCH_DATA({ key: 'appInfo', value })
  expect(useCommonStore().timeZones).toBe(zone)
})

test('the screen share store keeps a copy under any key', () => {
  const value = { width: 720 }
  useScreenshareStore().SET_DATA({ key: 'size', value })
  value.width = 0
  expect(useScreenshareStore().$state).toEqual({ size: { width: 720 } })
})
