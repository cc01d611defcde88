/** Tells the user that the running mirroring program takes a setting only at its next start. */
import { t } from '@/base/texts'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { $message } from '@/ui-kit/feedback/message'

const SHOWN_MS = 2000

/** The returned function gives false while the last notice is still shown: such a change is not reported. */
export function restartNotice() {
  let toastEndTime = 0
  return (): boolean => {
    const programs = MobileDeviceManager.getAllDevices().map(({ quorScreenServer }) => quorScreenServer)
    if (programs.every(({ runningStatus }) => runningStatus === 'STOPPED')) return true
    if (Date.now() < toastEndTime) return false
    toastEndTime = Date.now() + SHOWN_MS
    $message({ message: t('config.effect-after-restart'), type: 'warning', duration: SHOWN_MS })
    return true
  }
}
