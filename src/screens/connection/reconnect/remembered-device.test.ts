// @vitest-environment node
/** Where a click on a remembered device leads, with stand-ins for the phone and the connect service. */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { ConnectionStore } from '@/connection/connection-store'
import { startGround, type Ground } from '@/connection/testing/ground'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE, CONNECT_STATE, DeviceType } from '@/protocol/common/vocabulary'
import { ConnectDeviceMixin } from './remembered-device'

/**
 * PHONE is what the searches report now, and record is what was remembered. As it stands, record
 * leads over WLAN to PHONE, which findLastWay looks up by id.
 */
const PHONE = { id: '61314232', deviceId: '61314232', deviceName: 'Stand-in T1', deviceType: DeviceType.PHONE }
const record: DeviceRecord = { deviceType: DeviceType.PHONE, connectFlag: CONNECT_MODE.WLAN, wlan: PHONE }

let ground: Ground
beforeEach(async () => {
  ground = await startGround()
  // With the device in the local network list and the Bluetooth list emptied, the unchanged record
  // finds its way, and one switched to BLE finds none.
  ConnectionStore.setLocalNetworkDevicesList([PHONE])
  ConnectionStore.setBleDevicesList([])
})
afterEach(() => ground.close())

const NOT_FOUND = { type: 'deviceScan', dynamicTitle: 'Phone not found. Searching again' }

// A row holds its name, what to prepare, the changes to the record, and the page and data expected
// in the connection dialog. The preparations are functions because ground is set only in
// beforeEach, after the table has been built.
test.each<[string, () => unknown, Partial<DeviceRecord>, string, Record<string, unknown>]>([
  ['connects it where it is now', () => {}, {}, 'connectSuccess', {}],
  [
    'looks for it when it has gone',
    () => {},
    { connectFlag: CONNECT_MODE.BLE, ble: PHONE },
    'MULTI_CONNECT',
    NOT_FOUND,
  ],
  [
    'connects one of the same account over its link',
    () => ConnectionStore.setPreConnectDevicesList([{ ...PHONE, isConnected: true }]),
    { isPreConnect: true, pre: PHONE, wlan: undefined },
    'connectSuccess',
    {},
  ],
  [
    "says that its user has refused, and not that it wasn't found",
    () => ground.service.tell('connectSSDP', { error: -10_004 }),
    {},
    'connectRefused',
    {},
  ],
  ['shows a code to scan again', () => {}, { connectFlag: CONNECT_MODE.SCAN }, 'MULTI_CONNECT', { type: 'qrcode' }],
  [
    'asks for the cable while a VPN is on',
    () => (ground.service.adapters.vpn = true),
    {},
    'usbGuide',
    { guideInfo: { guide: 'vpn' } },
  ],
  [
    'has the code scanned in a company network',
    () => (ground.service.adapters.ssid = 'Quor-Guest'),
    {},
    'MULTI_CONNECT',
    { type: 'qrcode', isDynamicTitle: true },
  ],
  [
    'connects it though nothing is known of the network',
    () => ground.service.tell('queryAdapter', 'gone'),
    {},
    'connectSuccess',
    {},
  ],
])('%s', async (_, prepare, changes, pageName, data) => {
  prepare()
  await ConnectDeviceMixin().startConnect({ ...record, ...changes })
  // toMatchObject compares only the keys named, so a row with {} checks the page and leaves its
  // data open.
  expect(ConnectionStore.getconnectionModal()).toMatchObject({ show: true, pageName, data })
})

test('tells when a device of the other type is being connected by itself', () => {
  const { autoConnectMsgTip, getDeviceStatus } = ConnectDeviceMixin()
  // The tip needs all three: automatic connecting, a state that is under way, and a device of the
  // other type. For the pad that other type is phone, which matches; for the phone record it is
  // pad, which doesn't.
  ConnectionStore.setIsAutoConnect(true)
  ConnectionStore.connect_state(CONNECT_STATE.CONNECTING)
  ConnectionStore.phoneReadytoConnect(record)
  expect(autoConnectMsgTip({ deviceType: DeviceType.PAD })).toBe(true)
  expect(autoConnectMsgTip(record)).toBe(false)
  const { SUCCESS, CONNECTING, UNCONNECT } = CONNECT_STATE
  // CONNECTING gives 'Connecting' only because automatic connecting was switched on above; without
  // it the text would be 'Not connected'.
  expect([SUCCESS, CONNECTING, UNCONNECT].map(getDeviceStatus)).toEqual(['Connected', 'Connecting', 'Not connected'])
})
