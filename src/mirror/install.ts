/** Joins mirroring and coordination to the page. */
import { defineAsyncComponent } from 'vue'
import { NOTIFICATION_MESSAGE_ENUM } from '@/base/common/app-channels'
import type { Feature } from '@/base/feature'
import { getISMainWindow } from '@/base/page'
import { on } from '@/platform/channels'

export default {
  routes: [
    { path: '/screenshare', name: 'screenshare', component: () => import('./screen-share/ScreenSharePage.vue') },
  ],
  dialogs: [
    defineAsyncComponent(() => import('./transfers/TransferDialogs.vue')),
    defineAsyncComponent(() => import('./screen-share/ScreenShareHost.vue')),
  ],

  async prepare() {
    if (getISMainWindow()) {
      on(NOTIFICATION_MESSAGE_ENUM.LAUNCH_MIRROR_SCREEN, async (pendingIntentId) => {
        const { NotificationManager } = await import('./notification-manager')
        NotificationManager.launchMirrorScreen(pendingIntentId)
      })
    }
    // No device can be made without its channels.
    const { serveDevices } = await import('./device-channels')
    serveDevices()
  },
} satisfies Feature
