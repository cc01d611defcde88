/**
 * `ConnectConfirm`: asks or tells the user something about a connection. `await ConnectConfirm.confirm(title)` goes on
 * when the user confirms, and fails with "cancel" or "close".
 */
import { defineAsyncComponent, type h, type VNode } from 'vue'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { t } from '@/base/texts'
import { CallableDialog, callsOf, defaultOptions, type Answer } from './callable-dialog'

const View = defineAsyncComponent(() => import('./ConnectConfirm.vue'))
const dialog = new CallableDialog(View, defaultOptions)

export const ConnectConfirm = callsOf(dialog, (wanted, answer) => dialog.open(wanted, answer))

/** Asks whether the device is really to be disconnected. The callback runs only when it is. */
export function disconnectConfirm(disconnect: Answer, message?: string | VNode, mobileDeviceId?: string) {
  const options = { enterConfirm: true, mobileDeviceId }
  ConnectConfirm.confirm(t('home.ensure-disconnect-with-pc'), message, options).then(disconnect, () => {})
}

/** In the page's local storage: the user has been told where automatic connection is switched off. */
export const ALREADY_DISCONNECT_AUTO = 'ALREADY_DISCONNECT_AUTO'

/** The same question with a link to the settings of automatic connection. */
export function disconnectConfirmWithLink(build: typeof h, disconnect: Answer, message?: string) {
  const openSettings = () =>
    eventBus.emit(EVENT_BUS_ENUM.OPEN_SETUP_DIALOG, {
      name: 'config.mult-screen-link',
      key: 'pcScreen',
      isScroll: false,
    })
  const style = { color: 'var(--color-accent)', textAlign: 'center', textDecoration: 'underline', cursor: 'pointer' }
  const link = build('div', { style, onClick: openSettings }, '更改自动连接设置>')
  localStorage.setItem(ALREADY_DISCONNECT_AUTO, '1')
  disconnectConfirm(disconnect, build('div', [message, link]))
}
