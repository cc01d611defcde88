/** Joins the program's own update and the upgrade of the phone's apps to the page. The web build has neither. */
import { defineAsyncComponent } from 'vue'
import { isWeb } from '@/base/common/build'
import { eventBus } from '@/base/event-bus'
import type { Feature } from '@/base/feature'

export default {
  dialogs: isWeb ? [] : [defineAsyncComponent(() => import('./program/UpdateFlow.vue'))],

  prepare() {
    eventBus.on('phone-apps-outdated', async (files, baseUrl) => {
      const { UpgradeManager } = await import('./phone/upgrade-manager')
      await UpgradeManager.getInstance().show_confirm_or_cancel_upgrade(true, files, baseUrl)
    })
  },
} satisfies Feature
