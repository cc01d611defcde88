/*
 * Checks how `useDeviceLists` sorts and filters what the store holds. Each test fills the store
 * through `ConnectionStore` and reads the computed lists, which follow the store whether it is
 * filled before or after they are created. The three lists depend on each other: a connected
 * device must vanish from the other two, matched by its ids for the network and by its serial
 * number for the cable.
 */
import { afterEach, expect, test } from 'vitest'
import { HistoryPhoneUtil } from '@/connection/device/device-history'
import { ConnectionStore } from '@/connection/connection-store'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { useDeviceLists } from './device-lists'

afterEach(() => ConnectionStore.setCurrentShowDeviceList([]))

/**
 * The record's own id serves as the connection id, so every device passed in needs a
 * `mobileDeviceId`.
 */
const show = (...devices: DeviceRecord[]) =>
  ConnectionStore.setCurrentShowDeviceList(devices.map((device) => ({ connectionId: device.mobileDeviceId!, device })))

test('connected devices are listed newest first, and nowhere else', () => {
  const { connectedDevices, devicesCanConnect, usbDevicesCanConnect } = useDeviceLists()
  show(
    { mobileDeviceId: 'old', lastSuccessTime: 1, bleId: 'ble-1' },
    { mobileDeviceId: 'new', lastSuccessTime: 2, pre: { id: 'ble-2' }, adb_serial_id: 'SERIAL' },
  )
  // 'ble-1' matches the old device's `bleId` and 'ble-2' the new one's `pre.id`, so only 'ble-3'
  // is left to connect.
  ConnectionStore.setPreConnectDevicesList(['ble-1', 'ble-2', 'ble-3'].map((id) => ({ id, isConnected: true })))
  ConnectionStore.adb_devices_list(['SERIAL', 'OTHER'].map((id) => ({ id, type: 'phone' })))
  expect(connectedDevices.value.map(({ mobileDeviceId }) => mobileDeviceId)).toEqual(['new', 'old'])
  expect(devicesCanConnect.value.map(({ id }) => id)).toEqual(['ble-3'])
  expect(usbDevicesCanConnect.value.map(({ id }) => id)).toEqual(['OTHER'])
})

test('linked devices come before reachable ones, the last connected first of all, and unreachable ones not at all', () => {
  const last = { bleId: 'last', deviceType: DeviceType.PHONE, connectFlag: CONNECT_MODE.WLAN }
  HistoryPhoneUtil.getLastConnectSuccDevice = () => last
  const { devicesCanConnect } = useDeviceLists()
  // What counts is whether `failReasons` is there, not what it holds: an empty array already makes
  // an entry unreachable. 'linked' has one too, but stays because `isConnected` is checked first.
  ConnectionStore.setPreConnectDevicesList([
    { id: 'reachable' },
    { id: 'unreachable', failReasons: [] },
    { id: 'last' },
    { id: 'linked', isConnected: true, failReasons: [] },
  ])
  expect(devicesCanConnect.value.map(({ id }) => id)).toEqual(['last', 'linked', 'reachable'])
})

test('a device at a cable that both services see is one row, and adb tells what it is', () => {
  const { usbDevicesCanConnect } = useDeviceLists()
  // 'A' is in both lists. It keeps its place before 'B' from this one, and takes its model from
  // adb's list.
  ConnectionStore.setUsbPreConnectDevicesList([{ id: 'A', model: 'seen' }, { id: 'B' }])
  ConnectionStore.adb_devices_list([{ id: 'A', type: 'phone', model: 'known', sdkVer: 34 }])
  expect(usbDevicesCanConnect.value).toMatchObject([{ id: 'A', model: 'known', sdkVer: 34 }, { id: 'B' }])
})
