/** Finds the devices that the relay names, and shows whether they coordinate. */
import { ConnectionStore } from '@/connection/connection-store'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import type { MobileDevice } from '@/connection/device/mobile-device'

/** Unlike the registry's look-up, a missing id doesn't stand for the first device. */
export function findNamedDevice(mobileDeviceId: string | undefined): MobileDevice | undefined {
  return mobileDeviceId ? MobileDeviceManager.getMobileDevice({ mobileDeviceId }) : undefined
}

export function setCooperationState({ device }: MobileDevice, isOn: boolean) {
  device.cooperationSwitchState = isOn
  // The store keeps a copy.
  ConnectionStore.setCurrentShowDevice(device.deviceType, device)
}
