/** Finds the devices that the relay names, and shows whether they coordinate. */
import { ConnectionStore } from '@/connection/connection-store'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import type { MobileDevice } from '@/connection/device/mobile-device'

/** Unlike the registry's look-up, a missing id doesn't stand for the first device. */
export function findNamedDevice(mobileDeviceId: string | undefined): MobileDevice | undefined {
  return mobileDeviceId ? MobileDeviceManager.getMobileDevice({ mobileDeviceId }) : undefined
}

/**
 * Two phones may be connected, but each type has one place in the layout. It belongs to the device that coordinates, or
 * else to the one that is shown.
 */
export function deviceInPlace(deviceType: string): MobileDevice | undefined {
  const shownId = ConnectionStore.getCurrentDevice(deviceType)?.mobileDeviceId
  const ids = ConnectionStore.getCurrentShowDeviceList().flatMap(({ device }) =>
    device.deviceType === deviceType && device.cooperationSwitchState ? device.mobileDeviceId : [],
  )
  return findNamedDevice(ids.includes(shownId) ? shownId : (ids[0] ?? shownId))
}

export function setCooperationState({ device }: MobileDevice, isOn: boolean) {
  device.cooperationSwitchState = isOn
  // The store keeps a copy.
  ConnectionStore.updateDevice(device)
}
