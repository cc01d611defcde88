import { afterEach, expect, test, vi } from 'vitest'
import { connectDevice, hub, RELAY } from '../testing/hub'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import type { MobileDevice } from '@/connection/device/mobile-device'
import { DeviceType } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { relayMsgHandler } from './relay-handler'

vi.useFakeTimers()
afterEach(hub.reset)

const outcomeOf = (request: Promise<unknown> | null) => request!.catch((error: Error) => error.message)

async function finishHandshake(mobileDevice: MobileDevice, waitMs = 0) {
  await vi.advanceTimersByTimeAsync(0)
  eventBus.emit('helpers:device-ready', mobileDevice)
  await vi.advanceTimersByTimeAsync(waitMs)
}

test('two devices at once start each program once, and are offered all three apps', async () => {
  const devices = [connectDevice(), connectDevice(DeviceType.PAD)]
  await Promise.all(devices.map((device) => device.initApplications()))
  expect(hub.starts).toEqual(['xdfsServer', 'xdfsClient', RELAY])
  expect(devices.map(({ appInfo }) => appInfo.length)).toEqual([3, 3])
})

test('without the programs nothing is offered, and a device that went meanwhile stays gone', async () => {
  hub.programs = 'are missing'
  const phone = connectDevice()
  await phone.initApplications()
  expect(phone.ws!.send).not.toHaveBeenCalled()

  hub.programs = 'connect'
  const starting = phone.initApplications()
  phone.closeConnection()
  await starting
  expect(useCommonStore().currentShowPhone).toBeNull()
})

test('a request is sent after the handshake, replaces its twin, and takes only its own result', async () => {
  const phone = connectDevice()
  const first = outcomeOf(relayMsgHandler.clickRelayStartBtn(phone))
  await vi.advanceTimersByTimeAsync(0)
  const second = outcomeOf(relayMsgHandler.clickRelayStartBtn(phone))
  expect(hub.told('bizAction')).toEqual([])
  await finishHandshake(phone)
  expect(hub.told('bizAction')).toEqual([{ mobileDeviceId: 'app-phone', keyMouseCooperation: { action: 'open' } }])
  for (const mobileDeviceId of ['app-pad', 'app-phone']) hub.say(RELAY, 'bizActionResult', { mobileDeviceId })
  expect([await first, await second]).toEqual(['cancel the same action', { mobileDeviceId: 'app-phone' }])
})

test('a request that timed out is still sent at the next handshake', async () => {
  const phone = connectDevice()
  const outcome = outcomeOf(relayMsgHandler.superClipboardSwitch(0))
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await outcome).toBe('biz action result timeout')
  await finishHandshake(phone)
  expect(hub.told('bizAction')).toEqual([{ mobileDeviceId: 'app-phone', clipboard: { action: 'close' } }])
})

test('a device that goes ends its request, and all three programs hear of it', async () => {
  const phone = connectDevice()
  const outcome = outcomeOf(relayMsgHandler.clickRelayStartBtn(phone))
  await finishHandshake(phone)
  phone.closeConnection()
  await vi.advanceTimersByTimeAsync(1000)
  expect(await outcome).toBe('device disconnected')
  expect([hub.told('on_mobile_device_disconnected').length, vi.getTimerCount()]).toEqual([3, 0])
})

test('a third device starts to coordinate by itself, once', async () => {
  const heard = vi.fn()
  eventBus.once(EVENT_BUS_ENUM.KMCS_BIZ_ACTION_RES, heard)
  const pad = connectDevice(DeviceType.PAD)
  pad.isNeedAutoKMCS = true
  await finishHandshake(pad, 800)
  hub.say(RELAY, 'bizActionResult', { mobileDeviceId: 'app-pad' })
  await finishHandshake(pad, 800)
  expect([hub.told('bizAction').length, heard.mock.calls]).toEqual([1, [[{ mobileDeviceId: 'app-pad' }]]])
})

test("the relay's state report turns off the device that it names", () => {
  for (const type of [DeviceType.PHONE, DeviceType.PAD]) {
    connectDevice(type, { cooperationSwitchState: true }).onStateChanged()
  }
  hub.say(RELAY, 'on_state_changed', { mobileDeviceId: 'app-pad', keyMouseCooperation: { inService: false } })
  const { currentShowPhone, currentShowPad } = useCommonStore()
  expect([currentShowPhone?.cooperationSwitchState, currentShowPad?.cooperationSwitchState]).toEqual([true, false])
})

test("the phone's app turns coordination on only after the user was active, and once", async () => {
  const phone = connectDevice()
  const report = () => relayMsgHandler.phoneBizAppConnected('{"mobileDeviceInfo":{"mobileDeviceId":"app-phone"}}')
  await phone.initApplications()
  report()
  relayMsgHandler.setIsUserActive(1)
  report()
  await finishHandshake(phone)
  report()
  await finishHandshake(phone)
  expect(hub.told('bizAction')).toEqual([{ mobileDeviceId: 'app-phone', keyMouseCooperation: { action: 'open' } }])
})
