/** By which id a device is known: the lists in which it is found name it by its Bluetooth identity, as it does itself. */
import type { DeviceRecord, FoundDevice } from '@/protocol/common/device-record'

/** Both fields hold the Bluetooth identity. */
export const idOf = (device: FoundDevice | undefined) => device?.id ?? device?.deviceId ?? ''

/** Also of a device that hasn't told its Bluetooth identity itself, or never does. */
export const bleIdOf = ({ bleId, pre, ble, wlan }: DeviceRecord) => bleId || idOf(pre ?? ble ?? wlan)

/** A device that was only seen at the cable, or has scanned the code, is known by nothing but its name. */
export function isSameDevice(seen: DeviceRecord, known: DeviceRecord): boolean {
  const id = bleIdOf(seen)
  return id ? id === bleIdOf(known) : seen.mobileDeviceName === known.mobileDeviceName
}
