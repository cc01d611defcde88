/**
 * Takes a connected device away for the one that comes in its place. Every way of connecting calls this, with the device
 * that the user has named, or without one when nobody has to go.
 */
import { MobileDeviceManager } from './device-registry'
import type { MobileDevice } from './mobile-device'

/** Resolves once the device has gone. A phone that doesn't answer is given up after the time it has to close. */
export async function replaceDevice(named: MobileDevice | null | undefined) {
  if (!named) return
  // Since the user named it, its connection may have broken and been replaced by a new one.
  const replaced = MobileDeviceManager.getMobileDeviceById(named.device.mobileDeviceId) ?? named
  if (!replaced.ws) return
  replaced.disconnect()
  await replaced.ended
}
