/*
 * Runs the device registry against the connection store and `Storage`, with test channels in place
 * of the helper programs. Tests fill the registry through `add` and then check lookup, removal,
 * free places or stored filter settings. Registry and `Storage` are shared by the whole module, so
 * both are emptied after each test.
 */
import { afterEach, expect, test } from 'vitest'
import { Storage } from '@/base/common/storage'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from './device-registry'
import { getDeviceSetting, setStorageInfo } from './device-settings'
import { MobileDevice } from './mobile-device'
import { provideTestChannels } from '../testing/channels'

// The `MobileDevice` constructor throws when no channel provider has been set.
provideTestChannels()

afterEach(() => {
  // `getAllDevices` returns a new array, so removing devices during the loop skips none.
  MobileDeviceManager.getAllDevices().forEach(MobileDeviceManager.removeMobileDevice)
  Storage.clear()
})

/**
 * `fields` is spread last, so a test can override the defaults. Without a device type the registry
 * makes the device a phone.
 */
function add(id: string, fields: DeviceRecord = {}) {
  const added = new MobileDevice(id)
  added.device = { mobileDeviceId: id, device_id: id, mobileDeviceName: id, ...fields }
  MobileDeviceManager.addMobileDevice(added)
  return added
}

// The pad is added first, yet an empty query finds the phone, because phones are searched first.
// In the last case the type narrows the list before the id is compared, so the pad's id finds
// nothing among phones.
test.each([
  [{}, 'phone'],
  [{ deviceType: 'pad' }, 'pad'],
  [{ deviceType: 'pc' }, undefined],
  [{ mobileDeviceId: 'known to helpers' }, 'pad'],
  [{ deviceType: 'phone', mobileDeviceId: 'pad' }, undefined],
])('%j finds %s', (query, id) => {
  add('pad', { deviceType: DeviceType.PAD, appMobileDeviceId: 'known to helpers' })
  add('phone')
  expect(MobileDeviceManager.getMobileDevice(query)?.device.mobileDeviceId).toBe(id)
})

test('a device that is removed by its id leaves the screen to the next, and the list of those at the cable', () => {
  const { device } = add('first', { connectFlag: CONNECT_MODE.USB, adb_serial_id: 'S1' })
  add('second')
  ConnectionStore.setUsbPreConnectDevicesList([{ id: 'usb#S1#0' }, { id: 'S2' }])

  // The listed `first` is a phone, so the wrong type matches nothing and both devices stay.
  MobileDeviceManager.deleteMobileDeviceById('first', DeviceType.PAD)
  expect(MobileDeviceManager.getAllDevices()).toHaveLength(2)
  // Only a removal that is given the USB record clears the cable list: `usb#S1#0` contains the
  // serial `S1`, while `S2` doesn't.
  MobileDeviceManager.deleteMobileDeviceById('first', DeviceType.PHONE, device)
  expect(ConnectionStore.getCurrentShowPhone()?.mobileDeviceId).toBe('second')
  expect(ConnectionStore.getUsbPreConnectDevicesList()).toEqual([{ id: 'S2' }])
})

test('a device whose old connection is still ending takes one place, and so does each device without an id', () => {
  add('first')
  add('first')
  expect(MobileDeviceManager.hasRoom()).toBe(true)
  add('')
  expect(MobileDeviceManager.hasRoom()).toBe(false)

  // Both entries of `first` go, which leaves one device without an id. The next one makes two,
  // since empty ids are not merged.
  MobileDeviceManager.deleteMobileDeviceById('first')
  add('')
  expect(MobileDeviceManager.hasRoom()).toBe(false)
})

test('only a device that connects for the first time is given filters', () => {
  const filtersOf = (id: string) => [
    getDeviceSetting(id, 'commonFiltersStorage'),
    getDeviceSetting(id, 'customFiltersStorage'),
    getDeviceSetting(id, 'activeCommonFilterStorage')?.name,
  ]
  add('a')
  expect(filtersOf('a')).toEqual([true, false, 'classics-movie'])

  // A stored `false` is still an entry, so `a` counts as known and the new general switch changes
  // nothing for it.
  setStorageInfo('a', 'commonFiltersStorage', false)
  Storage.setItem('customFilters', true)
  add('a')
  add('b')
  expect(filtersOf('a')).toEqual([false, false, 'classics-movie'])
  expect(filtersOf('b')).toEqual([false, true, undefined])
})
