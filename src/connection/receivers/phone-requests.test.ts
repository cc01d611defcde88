// @vitest-environment node
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { Storage } from '@/base/common/storage'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { startConnectService } from '../../../stand-ins/connect-service'
import type { StandInConnectService } from '../../../stand-ins/connect-service/service'
import { startPhone, type StandInPhone } from '../../../stand-ins/phone'
import { ConnectBuryingPoint } from '../attempt/attempt-record'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { DEVICE_TIMES, MobileDevice } from '../device/mobile-device'
import { ConnectionModal } from '../dialog/connection-modal'
import { stopNetworkShare } from '../services/connect-service-notices'
import { connectSilently } from '../modes/auto-connect-manager'
import { chooseForScan, forgetScanChoice } from '../modes/scan-choice'
import { endDevices, startDevices, startPage, tellPage, toldOn } from '../testing/computer'

startPage()

let service: StandInConnectService
beforeAll(async () => {
  service = await startConnectService({ search: async () => [], notify: async () => ({ code: '000000' }) })
  const [first, second] = service.ports.map((port) => `http://127.0.0.1:${port}/`)
  // The service's ports are known only once it has started, so the addresses are written into the
  // shared constants here, before any test connects.
  Object.assign(ConnectionConstants, { DUNMERE_SERVER_URL: first, DUNMERE_MTP_URL: second })
})
afterAll(() => service.stop())

let phone: StandInPhone
let pad: StandInPhone
beforeEach(async () => {
  ;[phone, pad] = await startDevices()
  // Emptied in place, so that `reported()` counts from the first call of the current test.
  service.requests.length = 0
})
afterEach(() => endDevices([phone, pad]))

const connected = () => MobileDeviceManager.getAllDevices().map(({ device }) => device)
/**
 * Each entry is the pair that the page reports: the result, then the `connSeq` of the call. 0
 * means connected, -2 that the attempt failed, and -3 that the call was turned away because a
 * device was connected or connecting.
 */
const reported = () =>
  service.requests.filter(({ event }) => event === 'reportNFCConnectResult').map(({ args }) => args)

/**
 * Not reset between tests, so every tap in the file has its own `connSeq`, and a late report of an
 * earlier test can't pass for one of the current test.
 */
let taps = 0
/** A phone is held to the computer's tag. */
function tap({ host, facts }: StandInPhone, connectFlag: CONNECT_MODE | '' = CONNECT_MODE.BLE) {
  // `deviceId` comes back as the record's `passiveId`. With an empty `connectFlag` the handler
  // falls back to WLAN.
  tellPage(ConnectionRendererEvent.ON_CONNECT_REQEUST, {
    hostnameFromService: host,
    nameFromService: facts.mobileDeviceName,
    isUsbFromService: false,
    connSeq: ++taps,
    connectFlag,
    deviceId: '61314232',
    isAutoConnect: false,
    quorAccount: 'ann',
    deviceType: facts.deviceType,
  })
  return taps
}

async function status(deviceType = 'phone') {
  // The number of earlier answers is the index of the next one. Reading it right after `tellPage`
  // works because the page answers within the same call, without waiting for anything.
  const asked = toldOn('GET_CONNECT_STATUS').length
  tellPage(ConnectionRendererEvent.GET_CONNECT_STATUS, { deviceType })
  return toldOn('GET_CONNECT_STATUS')[asked]![0]
}

test('a phone that calls is connected, and the connect service hears how each call ended', async () => {
  expect(await status()).toMatchObject({ isConnectBusy: false, connectStatus: '' })
  // The delay keeps the first attempt running while the status is asked for and the second device
  // calls.
  phone.behaviour.delay = 30
  const first = tap(phone)
  // The question is about a tablet, but a running attempt blocks any type, so the answer names the
  // phone that is being connected.
  expect(await status('pad')).toMatchObject({ isConnectBusy: true, connectStatus: 'connecting', deviceType: 'phone' })
  const meanwhile = tap(pad)
  // The later call is reported first: it is refused at once, whereas the first is reported only
  // when its attempt has ended.
  await vi.waitFor(() =>
    expect(reported()).toEqual([
      [-3, meanwhile],
      [0, first],
    ]),
  )
  expect(connected()).toMatchObject([
    {
      connectFlag: 'BLE',
      ip: phone.host,
      passive: true,
      passiveId: '61314232',
      ble: { id: '61314232', account: 'ann' },
    },
  ])
  expect(await status()).toMatchObject({
    connectStatus: 'connected',
    phoneInfo: { bluetoothAddress: '02:00:00:00:00:01', IPAddress: phone.host },
  })

  // A phone is connected, so another phone is refused with -3 before any attempt. The tablet is of
  // a free type and gets its attempt, which then fails over its version answer and gives -2.
  const again = tap(phone)
  pad.behaviour.versionAnswer = '0010'
  // The empty flag matters here: an attempt recorded without a mode would never be seen to end,
  // and the start time checked below would not go back to 0.
  const refused = tap(pad, '')
  await vi.waitFor(() =>
    expect(reported().slice(2)).toEqual([
      [-3, again],
      [-2, refused],
    ]),
  )
  expect(ConnectBuryingPoint.getInstance().getStartTime(), 'the next may call').toBe(0)
})

test('a phone that calls is connected while another one is coming by itself', async () => {
  // Without an answer to this request, the automatic attempt stays open for the rest of the test.
  service.tell('preconnect_connect', 'silence')
  void connectSilently({ id: 'other', deviceType: 'phone', isConnected: true })
  expect(ConnectBuryingPoint.getInstance().getStartTime()).not.toBe(0)
  // An attempt has started, as the line above proves, but nobody asked for it, so it doesn't count
  // as busy and a tap may take over.
  expect(await status()).toMatchObject({ isConnectBusy: false })
  const call = tap(phone)
  await vi.waitFor(() => expect(reported()).toEqual([[0, call]]))
  // The automatic attempt must be called off at the connect service too, and not just be overtaken
  // in the page.
  expect(service.requests.map(({ event }) => event)).toContain('preconnect_cancel')
})

test('a phone that scans the code takes the place of the connected one', async () => {
  tap(phone)
  await vi.waitFor(() => expect(connected()).toHaveLength(1))
  await ConnectionModal.showQRcodeScanModal({ isNeedAutoKMCS: true })
  tellPage(ConnectionRendererEvent.PHONE_QRCODE_REQEUST, {
    phoneIp: [pad.host, '10.0.0.9'],
    deviceName: 'Ann\'s "$(phone)" 📱',
    quorAccount: '13800138000',
  })
  await vi.waitFor(() => expect(connected()).toMatchObject([{ connectFlag: 'SCAN', ip: pad.host }]))
  expect(phone.sockets.size).toBe(0)
  expect(phone.frames, 'the replaced phone is told').toContain('close')
  expect(MobileDeviceManager.getConnectMobileDevice()!.isNeedAutoKMCS, 'as the page with the code wants it').toBe(true)
  // Quotes, `$` and the emoji must come through unchanged, while the account is stored masked:
  // 13800138000 becomes 138****000.
  expect(ConnectionStore.get_phoneReadytoConnect()).toMatchObject({
    mobileDeviceName: 'Ann\'s "$(phone)" 📱',
    quorAccount: '138****000',
  })
})

/**
 * A function, because the devices are connected only when a case runs; the table itself is built
 * before that.
 */
const second = () => MobileDeviceManager.getAllDevices()[1]

/** The numbers stand for the devices: a phone, the tablet, and two more phones, of which the last one scans the code. */
test.each([
  ['the second phone', [0, 2], () => chooseForScan(second()), [0, 3]],
  ['the tablet', [0, 1], () => chooseForScan(second()), [0, 3]],
  ['none', [0], () => chooseForScan(), [0, 3]],
  ['one that has gone since', [0], () => chooseForScan(new MobileDevice('gone')), [0, 3]],
  ['one of two phones where the user was not asked', [0, 2], forgetScanChoice, [2, 3]],
])(
  'a scanning phone replaces the device that the user has named, and no other: %s',
  async (_, before, choose, after) => {
    // Each further phone needs an id of its own, or it could be taken for one that is connected
    // already.
    const facts = (mobileDeviceId: string) => ({ mobileDeviceId, mobileDeviceName: mobileDeviceId })
    const others = await Promise.all([
      startPhone({ host: '127.0.0.4', port: phone.port, facts: facts('T2') }),
      startPhone({ host: '127.0.0.5', port: phone.port, facts: facts('T3') }),
    ])
    const hosts = [phone, pad, ...others].map(({ host }) => host)
    const scan = (index: number) => {
      const deviceType = index === 1 ? 'pad' : 'phone'
      tellPage(ConnectionRendererEvent.PHONE_QRCODE_REQEUST, {
        phoneIp: [hosts[index]!],
        deviceType,
        connectionId: `${index}`,
      })
    }
    // Choosing none lets the first devices connect side by side. Otherwise phone 2 would push out
    // phone 0, being of the same type.
    chooseForScan()
    // Connected one at a time, so that the order of the devices is that of `before` and `second()`
    // finds the intended one.
    for (const [at, index] of before.entries()) {
      scan(index)
      await vi.waitFor(() => expect(connected()).toHaveLength(at + 1))
    }

    choose()
    scan(3)
    // A slow phone calls again.
    scan(3)
    // The repeated scan carries the same `connectionId` and is dropped, so phone 3 appears once.
    // In the last row no choice is left, so a device of the same type goes: [0, 2] becomes [2, 3].
    await vi.waitFor(() => expect(connected().map(({ ip }) => ip)).toEqual(after.map((index) => hosts[index])))
    forgetScanChoice()
    await endDevices(others)
  },
)

test('another program hears why its device is not connected', async () => {
  // The unknown id is an ordinary result with its own code and reason; 1000 is kept for an error
  // that is thrown. The `eventId` is handed back with the answer.
  tellPage(ConnectionRendererEvent.CONNECT_DEVICE, { eventId: 'e1', deviceId: 'unknown' })
  const reason = '未在预连接设备列表中找到当前设备'
  await vi.waitFor(() => expect(toldOn('CONNECT_DEVICE_REPLY')).toEqual([[{ eventId: 'e1', code: 1002, reason }]]))
})

test('an id that is a number, from the phone or in the store, keeps no phone from connecting', async () => {
  // The number and the `null` break the declared type on purpose, hence the cast. Neither may stop
  // the connection, and the phone's 42 must end up as the string '42' in both id fields.
  Storage.setItem('commonFiltersStorage', [{ deviceId: 7, value: true }, null] as never)
  Object.assign(phone.facts, { mobileDeviceId: 42 })
  tap(phone)
  await vi.waitFor(() => expect(reported()).toEqual([[0, taps]]))
  expect(connected()).toMatchObject([{ mobileDeviceId: '42', device_id: '42' }])
})

test('an attempt ends when the phone never completes the websocket', async () => {
  const { opening } = DEVICE_TIMES
  DEVICE_TIMES.opening = 50
  phone.behaviour.status['/ws/heart-beat'] = 0
  tap(phone)
  // The times are shared by all devices, so the old value is put back even if the wait fails.
  await vi.waitFor(() => expect(reported()).toEqual([[-2, taps]])).finally(() => (DEVICE_TIMES.opening = opening))
  // The failed attempt must also release the page, or every later call would be refused as busy.
  expect(await status()).toMatchObject({ isConnectBusy: false })
})

test('the connect service gets its notices as plain text', async () => {
  const sent = vi.spyOn(globalThis, 'fetch')
  await stopNetworkShare(['a'])
  expect(sent.mock.lastCall?.[1]).toMatchObject({ headers: { 'Content-Type': 'text/plain' } })
  sent.mockRestore()
})
