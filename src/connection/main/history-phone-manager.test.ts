import { expect, test } from 'vitest'
import { memoryBackend } from '@/base/common/storage'
import { CONNECT_STATE, DeviceType } from '@/protocol/common/vocabulary'
import { HistoryPhoneManager } from './history-phone-manager'

const phone = { device_id: 'p1', deviceType: DeviceType.PHONE, connectState: CONNECT_STATE.SUCCESS }
const pad = { device_id: 't1', deviceType: DeviceType.PAD, autoConnect: true }

test('the last phone and the last pad are remembered across runs', () => {
  const store = memoryBackend()
  const first = new HistoryPhoneManager(store)
  expect(first.getLastConnectDevice()).toEqual({})
  expect(first.isHistoryDeviceEmpty()).toBe(true)

  first.setLastConnectDevice({ ...phone })
  first.setLastConnectDevice({ ...pad }, true)
  const next = new HistoryPhoneManager(store)
  expect(next.isHistoryDeviceEmpty()).toBe(false)
  expect(next.getLastConnectDeviceType()).toBe('phone')
  expect(next.getLastConnectDevice()).toEqual({ ...phone, connectState: CONNECT_STATE.UNCONNECT })
  next.setLastConnectDevice({ ...pad })
  expect(next.getLastConnectDeviceType()).toBe('pad')
  expect([undefined, DeviceType.PAD].map(next.haveAutoConnectDevice)).toEqual([false, true])
  expect(next.getAutoConnectDevice()).toBe(null)
  next.setAutoConnectDevice({ ...phone })
  expect(next.getAutoConnectDevice(), 'a phone that never told its id').toBe(null)
  next.setAutoConnectDevice({ ...phone, mobileDeviceId: 'p1' })
  expect(next.getAutoConnectDevice()).toMatchObject({ device_id: 'p1' })
})

test('a device in the list is told by its id or by the id of its mode', () => {
  const history = new HistoryPhoneManager(memoryBackend())
  history.addHistoryPhone({ device_id: '' })
  history.addHistoryPhone({ device_id: 'p1', ble: { id: 'b1' }, autoConnect: true })
  history.addHistoryPhone({ device_id: 'p1', wlan: { deviceId: 'w1' } })
  expect(history.getAllHistoryPhones()).toHaveLength(2)
  expect(history.isPhoneExistInHistory('')).toBe(false)
  expect(history.isPhoneExistInHistory('w1', 'wlan')).toBe(true)
  expect(history.isPhoneExistInHistory('b1', 'wlan')).toBe(false)
  history.setPhoneAutoConnect('p1', false)
  expect(history.getAllHistoryAutoConnectPhones()).toEqual([])
  history.deleteHistoryPhone('p1')
  expect(history.getAllHistoryPhones()).toEqual([{ device_id: '' }])
})
