// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { WINDOW_MESSAGE_ENUM } from '@/base/common/app-channels'
import { eventBus } from '@/base/event-bus'
import { ConnectionRendererEvent, USB_CONNECT_SUBSCRIBE_EVENT } from '@/protocol/common/page-channels'
import type { StandInPhone } from '../../../stand-ins/phone'
import { ConnectionModal } from '../dialog/connection-modal'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { endDevices, plugIn, startDevices, startPage, tellPage, toldOn } from '../testing/computer'
import { ignoreRemoveMessage } from './usb-requests'

// The receivers are registered once for all tests here, while phones, registry and dialog are
// started and ended around each test.
startPage()

let devices: StandInPhone[]
beforeEach(async () => {
  devices = await startDevices()
})
afterEach(() => endDevices(devices))

const connected = () => MobileDeviceManager.getAllDevices().map(({ device }) => device.adb_serial_id)
/**
 * Keeps the second argument of each message whose first is 'disconnectprompt'. `startDevices`
 * empties the record, so the count starts anew with each test.
 */
const prompts = () =>
  toldOn('NOTIFICATION_RECEIVE_MESSAGE').flatMap(([name, prompt]) => (name === 'disconnectprompt' ? [prompt] : []))

test('who looks at the program gets the device connected, anybody else is asked', async () => {
  const entry = plugIn(devices[0]!)
  // Plugging in is enough to connect here: no CONNECT_DEVICE_USB has been sent yet.
  await vi.waitFor(() => expect(connected()).toEqual([entry.id]))
  const request = { deviceId: entry.id, isFastConnect: 0 } as const
  // Sent while the phone is connected by cable, so it must end without a prompt; the single prompt
  // expected further down depends on that.
  tellPage(ConnectionRendererEvent.CONNECT_DEVICE_USB, request)
  MobileDeviceManager.getConnectMobileDevice()!.closeConnection(true)

  tellPage(WINDOW_MESSAGE_ENUM.WINDOW_BLUR)
  // No attached device has this id, so `connectAttached` returns before it could ask. The one
  // prompt therefore belongs to the request after it.
  tellPage(ConnectionRendererEvent.CONNECT_DEVICE_USB, { ...request, deviceId: 'unknown' })
  tellPage(ConnectionRendererEvent.CONNECT_DEVICE_USB, request)
  expect(prompts()).toMatchObject([{ title: 'Connect to the Phone?', device: entry }])
  // Plays the user's consent. `connectConfirmed` takes the whole entry and doesn't look it up by
  // id.
  tellPage(ConnectionRendererEvent.USB_CONNECT_TO_PHONE, entry, true)
  await vi.waitFor(() => expect(connected()).toEqual([entry.id]))
  MobileDeviceManager.getConnectMobileDevice()!.closeConnection(true)

  tellPage(WINDOW_MESSAGE_ENUM.WINDOW_FOCUS)
  tellPage(ConnectionRendererEvent.CONNECT_DEVICE_USB, request)
  await vi.waitFor(() => expect(connected()).toEqual([entry.id]))
  tellPage(ConnectionRendererEvent.GET_CUR_CONNECTED_USB_INFO)
  expect(toldOn('GET_CUR_CONNECTED_USB_INFO')).toEqual([
    [{ isBrolaneFront: true, list: [{ id: entry.id, type: 'phone' }] }],
  ])
})

test('a guide stays when the connect service asks for it again', async () => {
  const stop = eventBus.on('closeUSBConnectPopup', ConnectionModal.close)
  const request = { deviceId: '', isFastConnect: 2, deviceType: 'pad' } as const
  tellPage(ConnectionRendererEvent.CONNECT_DEVICE_USB, request)
  tellPage(ConnectionRendererEvent.CONNECT_DEVICE_USB, request)
  // Lets a timer turn pass, so that a close that comes late would be noticed.
  await new Promise((resolve) => setTimeout(resolve))
  expect(ConnectionModal.isOpened()).toBe(true)
  stop()
  ConnectionModal.close()
})

test('the list of devices that wait for USB holds each once, until it goes', () => {
  const { PUSH_USB_PRE_CONNECT_LIST_EVENT: push, REMOVE_USB_PRE_CONNECT_LIST_EVENT: remove } =
    USB_CONNECT_SUBSCRIBE_EVENT
  const ids = () => ConnectionStore.getUsbPreConnectDevicesList().map(({ id, model }) => id + (model ?? ''))
  // The second 'usb#1' replaces the first and moves to the end, giving '2', 'usb#1 new'; the empty
  // id is refused.
  for (const device of [{ id: 'usb#1' }, { id: '2' }, { id: 'usb#1', model: ' new' }, { id: '' }])
    tellPage(push, device)
  expect(ids()).toEqual(['2', 'usb#1 new'])
  ignoreRemoveMessage()
  tellPage(remove, { id: '1' })
  expect(ids()).toHaveLength(2)
  // The first removal used up the one-time ignore. This one matches by inclusion: 'usb#1' contains
  // '1', '2' doesn't.
  tellPage(remove, { id: '1' })
  expect(ids()).toEqual(['2'])
})
