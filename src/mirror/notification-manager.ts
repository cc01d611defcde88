/** `NotificationManager`: what follows when the user clicks a phone's notification on the computer. */
import { sendTask } from '@/analytics/entry-points'
import { COMMON_DATA_ANALYTICS_SINGLE_EVENT } from '@/analytics/events'
import { commonLog } from '@/base/common/log'
import { DeviceType } from '@/protocol/common/vocabulary'
import { MobileDeviceManager } from '@/connection/device/device-registry'

/** The phone needs this long to bring up its screen before it can show the notification. */
const MIRROR_START_MS = 1000
const RESTORE_MS = 100

export const NotificationManager = {
  /** Shows the phone's screen, and tells the phone which of its notifications was clicked. */
  launchMirrorScreen(pendingIntentId: string) {
    const phone = MobileDeviceManager.getMobileDevice({ deviceType: DeviceType.PHONE })
    const isAlive = phone?.quorScreenServer.runningStatus !== 'STOPPED'
    commonLog(`[NotificationManager] mirrorscreen mobileDevice : ${phone !== undefined}`)
    commonLog(`[NotificationManager] mirrorscreen is alive : ${isAlive}`)
    const tellPhone = () => phone?.sendMessage(`PC_CLICK_NOTIFICATION:${pendingIntentId}`)
    if (isAlive) {
      commonLog(`no need to launch screen,send PC_CLICK_NOTIFICATION to phone,pendingIntentId:${pendingIntentId}`)
      tellPhone()
    } else {
      commonLog('enter launch screen function')
      phone?.quorScreenCheckAuthority()
      setTimeout(tellPhone, MIRROR_START_MS)
    }
    setTimeout(() => {
      commonLog('send message notifyRestore to mirror screen')
      phone?.quorScreenServer.notifyRestore()
    }, RESTORE_MS)
    NotificationManager.clickNotifyReport('1')
  },

  clickNotifyReport(click: string) {
    sendTask({ eventId: COMMON_DATA_ANALYTICS_SINGLE_EVENT.PC_NOTIFY_CLICK, params: { click } })
  },
}
