/** Joins the account's dialogs to the page. */
import { defineAsyncComponent } from 'vue'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import type { Feature } from '@/base/feature'
import { evokedLogin } from './login/evoked-login'

export default {
  dialogs: [
    defineAsyncComponent(() => import('./dialogs/AccountModal.vue')),
    defineAsyncComponent(() => import('./login/EvokedLogin.vue')),
  ],
  prepare() {
    eventBus.on(EVENT_BUS_ENUM.EVOKE_LOGIN, (source) => (evokedLogin.value = source ?? 'login_dialog'))
  },
} satisfies Feature
