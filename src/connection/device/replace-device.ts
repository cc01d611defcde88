/**
 * Takes a connected device away for the one that comes in its place. Every way of connecting calls this, with the device
 * that the user has named, or without one when nobody has to go.
 */
import type { MobileDevice } from './mobile-device'

/** Resolves once the device has gone. A phone that doesn't answer is given up after the time it has to close. */
export async function replaceDevice(replaced: MobileDevice | null | undefined) {
  if (!replaced?.ws) return
  replaced.disconnect()
  await replaced.ended
}
