/** Makes room for another device: a connected one goes before the next one comes. */
import { sleep } from '@/base/common/sleep'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { logFrom } from '@/connection/log'
import type { MobileDevice } from '@/connection/device/mobile-device'

/** In ms between two looks at the connected devices. */
export const REPLACE_TIMES = { leaving: 100 }
const LOOKS = 30

/** False when the device is still connected after the last look. */
export async function disconnectAndWait(replaced: MobileDevice): Promise<boolean> {
  const { deviceType, mobileDeviceId } = replaced.device
  replaced.disconnect()
  for (let look = 0; look < LOOKS; look++) {
    await sleep(REPLACE_TIMES.leaving)
    if (!MobileDeviceManager.getMobileDevice({ deviceType, mobileDeviceId })) return true
  }
  logFrom('replace-device')(`${mobileDeviceId} does not leave`)
  return false
}
