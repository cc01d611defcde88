/** Joins mirroring and coordination to the page. */
import { NOTIFICATION_MESSAGE_ENUM } from '@/base/common/app-channels'
import type { Feature } from '@/base/feature'
import { getISMainWindow } from '@/base/page'
import { on } from '@/platform/channels'
import { useCommonStore } from '@/state/common-store'

export default {
  prepare() {
    if (!getISMainWindow()) return
    on(NOTIFICATION_MESSAGE_ENUM.LAUNCH_MIRROR_SCREEN, async (pendingIntentId) => {
      const { NotificationManager } = await import('./notification-manager')
      NotificationManager.launchMirrorScreen(pendingIntentId)
    })
  },

  async start() {
    const { getScreenWsDadta, listenScreenOpenDig, updateStroageScreenArg } = await import('./mirror-settings')
    listenScreenOpenDig()
    updateStroageScreenArg()
    getScreenWsDadta(useCommonStore().getAppScreenData)
  },
} satisfies Feature
