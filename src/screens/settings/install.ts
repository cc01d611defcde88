/** Joins the settings to the page. The dialog itself is placed by the start screen. */
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import type { Feature } from '@/base/feature'

export default {
  prepare() {
    eventBus.on(EVENT_BUS_ENUM.DEVICE_CONNECT, tellPhonesOfPrivacy)
    eventBus.on(EVENT_BUS_ENUM.SET_PRIVACY_PROTECTION, tellPhonesOfPrivacy)
  },
} satisfies Feature

async function tellPhonesOfPrivacy() {
  const { sendPrivacyProtectState } = await import('./cast/phone-calls')
  await sendPrivacyProtectState()
}
