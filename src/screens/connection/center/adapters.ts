/** Checks this computer's radios and silently switches on those needed to find devices. */
import { errorText } from '@/base/common/error-text'
import { isWeb } from '@/base/common/build'
import { sleep } from '@/base/common/sleep'
import { OsUtil } from '@/connection/services/computer'
import { logFrom } from '@/connection/log'
import { BLEmode } from '@/connection/modes/ble-mode'
import { ConnectionStrategy } from '@/connection/modes/connection-strategy'

/** A radio needs this long to come up, in ms. */
const SWITCH_ON = 1500

const log = (error: unknown) => logFrom('ConnectCenter', 'adapters')(errorText(error))

/**
 * A failed check is logged and doesn't reject, so callers can't tell it from a successful one.
 */
export async function checkAdapters() {
  await ConnectionStrategy.getInstance().checkBleWlanModule().catch(log)
}

export async function autoEnableBleAndWifi() {
  try {
    const { isHaveBleModule, isBleOpened, isHaveWlanModule, isWlanAvaliable } =
      await ConnectionStrategy.getInstance().checkBleWlanModule()
    // Bluetooth is left alone in the web build and on a Mac; Wi-Fi has no such exception.
    const needsBle = !isWeb && !OsUtil.isMac() && isHaveBleModule && !isBleOpened
    const needsWlan = isHaveWlanModule && !isWlanAvaliable
    // With nothing to switch on, the wait and the second check are skipped.
    if (!needsBle && !needsWlan) return
    if (needsBle) await BLEmode.getInstance().openBleAndWiFi('ble', true)
    if (needsWlan) await BLEmode.getInstance().openBleAndWiFi('wifi', true)
    await sleep(SWITCH_ON)
    // Checks again after the wait, since the first result dates from before the switching. An
    // error in any step ends up in the log, and the remaining steps are skipped.
    await ConnectionStrategy.getInstance().checkBleWlanModule()
  } catch (error) {
    log(error)
  }
}
