// @vitest-environment node
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { $message } from '@/ui-kit/feedback/message'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { ErrorX } from '@/protocol/common/connection-error'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE, CONNECT_STATE, DeviceType } from '@/protocol/common/vocabulary'
import type { StandInPhone } from '../../../stand-ins/phone'
import { ConnectBuryingPoint } from '../attempt/attempt-record'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { MODAL_PAGE } from '../dialog/modal-pages'
import { bringDevicesBack, RETURNING_TIMES } from './returning'
import { ScanToUSB } from './scan-to-usb'
import { mainProcess, shownPage, startGround, tellPage, type Ground } from '../testing/ground'
import { USB_TIMES, UsbMode } from './usb-mode'
import { LocalNetWorkMode } from './wlan-mode'

Object.assign(USB_TIMES, { reconnecting: 5 })
const toast = vi.fn()
vi.spyOn($message, 'error').mockImplementation(toast)

const usb = UsbMode.getInstance()
const scanToUsb = ScanToUSB.getInstance()
const attempts = ConnectBuryingPoint.getInstance()
const ENTRY = { id: 'STANDIN0001', type: 'phone', model: 'Stand-in T1', brand: 'quor' }

let ground: Ground
let stopReturning: () => void
let phone: StandInPhone
/** Brings the phone up, as the main process does over adb. */
const bringUp = vi.fn()
let isLocked: boolean
let isAttached: boolean
let wlanAddress: string

beforeEach(async () => {
  ground = await startGround()
  phone = ground.phones[0]!
  isLocked = false
  isAttached = true
  bringUp.mockReset()
  toast.mockReset()
  Object.assign(mainProcess.answers, {
    'deviceManager/port': () => phone.port,
    'deviceManager/attachedSince': () => (isAttached ? 1 : undefined),
  } satisfies typeof mainProcess.answers)
  Object.assign(mainProcess.handlers, {
    'deviceManager/startConnect': bringUp,
    CONNECT_USB_CALLBACK: () => tellPage(`HAS_SCREEN_LOCKED-REPLY--${ENTRY.id}`, isLocked),
    CONNECT_USB_CALLBACK_GET_IP_ADDRESS() {
      const output = `    inet ${wlanAddress}/24 brd 192.168.1.255`
      tellPage(`GET_IP_ADDRESS-REPLY--${ENTRY.id}`, new TextEncoder().encode(output))
    },
  } satisfies typeof mainProcess.handlers)
  ConnectionStore.adb_devices_list([ENTRY])
  stopReturning = bringDevicesBack()
})
afterEach(() => {
  stopReturning()
  ground.close()
})

const connected = () => MobileDeviceManager.getAllDevices().map(({ device }) => device)

test('brings the phone up and connects it through its forwarded port', async () => {
  await usb.usb_connect_device(ENTRY)
  expect(bringUp).toHaveBeenCalledWith({
    device: ENTRY,
    token: expect.stringMatching(/^\w{6}$/),
    account: '',
    connectionId: expect.stringMatching(/^\w{4}_\d+$/),
  })
  expect(connected()).toMatchObject([{ connectFlag: CONNECT_MODE.USB, adb_serial_id: ENTRY.id, ip: '127.0.0.1' }])
  expect(phone.requests.at(-1)!.token).toBe(bringUp.mock.calls[0]![0].token)
})

test('comes back when its connection broke with the cable in, and not when it was ended', async () => {
  await usb.usb_connect_device(ENTRY)
  phone.drop()
  await vi.waitFor(() => expect(bringUp).toHaveBeenCalledTimes(2))
  await vi.waitFor(() => expect(phone.sockets.size).toBe(1))

  phone.send('close')
  await new Promise((resolve) => setTimeout(resolve, 60))
  expect(bringUp).toHaveBeenCalledTimes(2)
})

test('stays away when the user gives its return up, also from the account', async () => {
  await usb.usb_connect_device(ENTRY)
  const [{ bleId }] = connected() as [DeviceRecord]
  connected()[0]!.scanDeviceInfo = { bleId }
  ConnectionStore.setPreConnectDevicesList([{ id: bleId, isConnected: true }])
  onTestFinished(() => ConnectionStore.setPreConnectDevicesList([]))
  phone.drop()
  await vi.waitFor(() => expect(connected()).toEqual([]))
  usb.leaveAlone(ENTRY.id)
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(bringUp).toHaveBeenCalledOnce()
  expect(connected()).toEqual([])
})

test('stays away when another device has taken its room, and nobody is asked which one goes', async () => {
  RETURNING_TIMES.first = 300
  const other = await ground.addPhone({ facts: { mobileDeviceId: 'T2' } })
  other.facts.baseInfo.phoneBleId = 'zzzz'
  await ground.addPhone({ facts: { deviceType: 'pad' } })
  await ground.service.phones.look()
  const [, second, pad] = ground.service.phones.foundDevices()
  await LocalNetWorkMode.getInstance().doWlanConnect({ device: second! })
  await usb.usb_connect_device(ENTRY)
  phone.drop()
  await vi.waitFor(() => expect(connected()).toHaveLength(1))
  await LocalNetWorkMode.getInstance().doWlanConnect({ device: pad! })
  await new Promise((resolve) => setTimeout(resolve, 400))
  expect(bringUp).toHaveBeenCalledOnce()
})

test('a locked phone, or an attempt under way, keeps the cable from connecting', async () => {
  isLocked = true
  await usb.usb_connect_device(ENTRY)
  expect(shownPage()?.pageName).toBe('usbLockScreenGuide')
  isLocked = false
  ConnectionStore.connect_state(CONNECT_STATE.CONNECTING)
  await usb.usb_connect_device(ENTRY)
  expect(bringUp).not.toHaveBeenCalled()
})

test('a phone whose user has clicked takes its turn when another device was quicker', async () => {
  const answer = mainProcess.handlers.CONNECT_USB_CALLBACK!
  mainProcess.handlers.CONNECT_USB_CALLBACK = (question) => {
    ConnectionStore.phoneReadytoConnect({ deviceType: DeviceType.PAD })
    ConnectionStore.connect_state(CONNECT_STATE.CONNECTING)
    mainProcess.handlers.CONNECT_USB_CALLBACK = answer
    setTimeout(() => ConnectionStore.connect_state(CONNECT_STATE.SUCCESS), 50)
    answer(question)
  }
  await usb.usb_connect_device(ENTRY)
  expect(connected()).toMatchObject([{ adb_serial_id: ENTRY.id }])
})

test.each<[unknown, object]>([
  [new Error('VERSION_CATCH_ERROR'), { pageName: 'connectFailed', failedCode: 'VC' }],
  [new ErrorX('SF', 'forward failed'), { pageName: 'connectFailed', failedCode: 'SF' }],
  [new Error('USER_CACEL_AUTH'), { failedCode: '', failedReason: 'The other party canceled the connection' }],
  [new Error('NEED_UNLOCK'), { pageName: 'connecting' }],
  [new Error('Not found; no such package'), { pageName: 'connecting' }],
])('shows what a bring-up failed of, unless it has been told: %s', async (failure, page) => {
  bringUp.mockRejectedValue(failure)
  await usb.usb_connect_device(ENTRY)
  expect(shownPage()).toMatchObject(page)
  expect(ConnectionStore.get_connect_state()).toBe(CONNECT_STATE.UNCONNECT)
  expect(attempts.getConnectType()).toBe('')
})

test.each([
  ['success', () => {}],
  ['failure', () => Promise.reject(new Error('adb is gone'))],
])('a %s that comes after the attempt was overtaken changes nothing', async (_, end) => {
  let finish = () => {}
  bringUp.mockReturnValue(new Promise<void>((resolve) => (finish = resolve)).then(end))
  const overtaken = usb.usb_connect_device(ENTRY)
  await vi.waitFor(() => expect(bringUp).toHaveBeenCalled())
  attempts.initData()
  attempts.setConnectType(CONNECT_MODE.WLAN)
  const page = shownPage()

  finish()
  await overtaken

  expect(attempts.getConnectType()).toBe(CONNECT_MODE.WLAN)
  expect(ConnectionStore.get_connect_state()).toBe(CONNECT_STATE.CONNECTING)
  expect(shownPage()).toEqual(page)
  expect(phone.requests).toEqual([])
})

test.each<[string, string[], string | undefined, number, number]>([
  ['one phone', ['phone'], 'connectSuccess', 1, 0],
  ['two phones', ['phone', 'phone'], 'usbGuide', 0, 0],
  ['a tablet', ['pad'], 'usbGuide', 0, 0],
  ['nothing', [], 'usbGuide', 0, 1],
])('the USB button of a phone with %s attached', async (_, types, pageName, connections, fastConnects) => {
  ConnectionStore.adb_devices_list(types.map((type) => ({ ...ENTRY, type })))
  await usb.clickUSBConnect(DeviceType.PHONE)
  expect(shownPage()?.pageName).toBe(pageName)
  expect(connected()).toHaveLength(connections)
  expect(ground.service.requests.filter(({ event }) => event === 'usbFastConnect')).toHaveLength(fastConnects)
})

test.each<[string, string[], string | undefined, number]>([
  ['a tablet', ['pad'], 'connectSuccess', 0],
  ['a phone and a tablet', ['phone', 'pad'], MODAL_PAGE.MULTI_CONNECT.name, 0],
  ['nothing', [], undefined, 1],
])('the USB button for any device with %s attached', async (_, types, pageName, fastConnects) => {
  ConnectionStore.adb_devices_list(types.map((type) => ({ ...ENTRY, type })))
  await usb.clickUSBConnectWithoutDT()
  expect(shownPage()?.pageName).toBe(pageName)
  expect(ground.service.requests.filter(({ event }) => event === 'usbFastConnect')).toHaveLength(fastConnects)
})

test('a second try connects a phone only while it is attached and not connected', async () => {
  await usb.reconnectUSB({ ...ENTRY, id: 'pulled out' })
  expect(bringUp).not.toHaveBeenCalled()
  await usb.reconnectUSB(ENTRY)
  await usb.reconnectUSB(ENTRY)
  expect(bringUp).toHaveBeenCalledOnce()
  expect(connected()).toHaveLength(1)
})

test('the device that was attached last is known only when it came alone', () => {
  const lastOf = (...ids: string[]) =>
    usb.selectLastDevice(
      ids.map((id) => ({ ...ENTRY, id })),
      DeviceType.PHONE,
    )?.id
  expect([lastOf('a', 'b'), lastOf('a', 'b', 'c'), lastOf('c')]).toEqual([undefined, 'c', undefined])
  usb.clearPreDevice()
  expect(lastOf('c')).toBe('c')
})

test.each([
  ['  address: 02:00:00:00:00:01\n', true],
  ['  address: 02:00:00:00:00:02\n', false],
  ['error', false],
])("adb's output %j is the connected phone's Bluetooth address: %s", async (output, isSame) => {
  mainProcess.handlers.CONNECT_USB_CALLBACK_GET_BLUETOOTH_ADDRESS = () =>
    tellPage(`GET_BLUETOOTH_ADDRESS-REPLY--${ENTRY.id}`, new TextEncoder().encode(output))
  const mobileDevice = { device: { bleIdOrignal: '02:00:00:00:00:01' } } as never
  expect(await scanToUsb.compareBluetoothAddress(ENTRY, mobileDevice)).toBe(isSame)
})

test('finds the connected phone behind the cable by its whole address', async () => {
  const at = (ip: string) => ({ device: { ip } }) as never
  wlanAddress = '192.168.1.23'
  expect(await scanToUsb.compareIPAddress(ENTRY, at('192.168.1.2'))).toBe(false)
  expect(await scanToUsb.compareIPAddress(ENTRY, at(''))).toBe(false)
  const phones = [at('92.168.1.23'), at('192.168.1.23')]
  expect(await scanToUsb.findSameDevice(ENTRY, phones)).toBe(phones[1])
})

/** The phone came over the network, then by cable; now the cable is out. */
async function pullOut(networkAddress: string): Promise<DeviceRecord> {
  await usb.usb_connect_device(ENTRY)
  const { device } = MobileDeviceManager.getConnectMobileDevice()!
  Object.assign(device, { currentUsbIsSwitchByScanFlag: true, scanDeviceInfo: { ip: networkAddress } })
  const left = new Promise<DeviceRecord>((resolve) => eventBus.once(EVENT_BUS_ENUM.DEVICE_DISCONNECT, resolve))
  ConnectionStore.adb_devices_list([])
  isAttached = false
  phone.drop()
  return left
}

test('goes back to the network when the cable goes', async () => {
  expect(await scanToUsb.ReConnectByScanInfo(await pullOut('127.0.0.1'))).toBe(true)
  expect(connected()).toMatchObject([{ connectFlag: CONNECT_MODE.SCAN, currentScanIsSwitchByUsbFlag: true }])
  expect(phone.requests.at(-1)!.token).toBe('pqmzrwt')
})

test('comes back through the cable when the phone has left the network and the cable was out only for a moment', async () => {
  const record = await pullOut('127.0.0.9')
  isAttached = true
  expect(await scanToUsb.ReConnectByScanInfo(record)).toBe(false)
  await vi.waitFor(() => expect(connected()).toMatchObject([{ connectFlag: CONNECT_MODE.USB }]))
  expect(toast).not.toHaveBeenCalled()
})

test('a plain USB connection has no network to go back to', async () => {
  await LocalNetWorkMode.getInstance().doWlanConnect({ device: { deviceId: '61314232' } })
  expect(await scanToUsb.ReConnectByScanInfo({ connectFlag: CONNECT_MODE.USB })).toBe(false)
  expect(connected()).toHaveLength(1)
})
