/** For the pages' tests: connected devices without a phone or a mirroring program behind them, and a clock to turn. */
import { afterEach, beforeEach, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { Storage } from '@/base/common/storage'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { WebsocketManager } from '@/connection/attempt/websocket-manager'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import type { MobileDevice } from '@/connection/device/mobile-device'
import { DeviceType } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  Storage.clear()
  useCommonStore().SET_SELECT_DEVICE(null)
})

afterEach(() => {
  MobileDeviceManager.getAllDevices().forEach(MobileDeviceManager.removeMobileDevice)
  vi.useRealTimers()
})

/** The id is also the device's address. */
export function connect(id: string, deviceType = DeviceType.PHONE): MobileDevice {
  const device = { deviceType, device_id: id, mobileDeviceId: id, mobileDeviceName: id, ip: id }
  const quorScreenServer = { runningStatus: 'STARTED', sendMsg: vi.fn(), on: () => () => {} }
  const connected = { connectionId: `${id}_1`, device, quorScreenServer } as unknown as MobileDevice
  WebsocketManager.getInstance().setMobileServerIP(id)
  MobileDeviceManager.addMobileDevice(connected)
  eventBus.emit(EVENT_BUS_ENUM.DEVICE_CONNECT, device)
  return connected
}

export function disconnect(connected: MobileDevice) {
  MobileDeviceManager.removeMobileDevice(connected)
  eventBus.emit(EVENT_BUS_ENUM.DEVICE_DISCONNECT, connected.device)
}

/** What the device's mirroring program was sent: name and payload of each message. */
export const toldTo = ({ quorScreenServer }: MobileDevice) => vi.mocked(quorScreenServer.sendMsg).mock.calls

/** Runs a page's composable until `leave` is called or the test ends. */
export function openPage<T extends object>(usePage: () => T) {
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  return { ...scope.run(usePage)!, leave: () => scope.stop() }
}

export const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
