/** `singleChoice`: opens the box in which the highlights' duration or their limit is chosen. The title says which. */
import type { VNode } from 'vue'
import type { MobileDevice } from '@/connection/device/mobile-device'
import type { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { CallableDialog, defaultOptions, type Answer, type DialogOptions } from '../../connection/parts/callable-dialog'
import SingleChoiceDialog from './SingleChoiceDialog.vue'

interface Options extends DialogOptions {
  connectDevice?: unknown
  connectFlag?: CONNECT_MODE
}
type Wanted = Partial<Options>

const dialog = new CallableDialog<Options>(SingleChoiceDialog, defaultOptions)
let disconnectDevice: MobileDevice | undefined

export const singleChoice = Object.assign((wanted: Wanted | string, answer?: Answer) => dialog.open(wanted, answer), {
  confirm: (title: string, message?: string | VNode, options?: Wanted) =>
    dialog.open({ title, message: message || null, ...options }),
  notice: (title: string, message: string, options?: Wanted) =>
    dialog.open({ title, message, showCancel: false, confirmText: 'home.bingo', ...options }),
  selectDeviceDialog: (connectDevice: unknown, connectFlag: CONNECT_MODE, options?: Wanted) =>
    dialog.open({ connectDevice, connectFlag, ...options }),
  close: () => dialog.dismiss(),
  disconnectAutoClose(mobileDeviceId: string) {
    if (dialog.options.value.mobileDeviceId === mobileDeviceId) dialog.dismiss()
  },
  isShow: () => dialog.visible.value,
  setDisconnectDevice: (device: MobileDevice | undefined) => void (disconnectDevice = device),
  getDisconnectDevice: () => disconnectDevice,
})
