/** `singleChoice`: opens the box in which the highlights' duration or their limit is chosen. The title says which. */
import type { MobileDevice } from '@/connection/device/mobile-device'
import type { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { CallableDialog, callsOf, defaultOptions, type DialogOptions } from '../../connection/parts/callable-dialog'
import SingleChoiceDialog from './SingleChoiceDialog.vue'

interface Options extends DialogOptions {
  connectDevice?: unknown
  connectFlag?: CONNECT_MODE
}

const dialog = new CallableDialog<Options>(SingleChoiceDialog, defaultOptions)
/**
 * Lives in the module, so everyone who imports `singleChoice` shares this one device. It stays
 * until the setter replaces it or clears it with undefined.
 */
let disconnectDevice: MobileDevice | undefined

export const singleChoice = Object.assign(
  callsOf(dialog, (wanted, answer) => dialog.open(wanted, answer)),
  {
    // `options` is spread last, so a `connectDevice` or `connectFlag` in it wins over the
    // positional arguments.
    selectDeviceDialog: (connectDevice: unknown, connectFlag: CONNECT_MODE, options?: Partial<Options>) =>
      dialog.open({ connectDevice, connectFlag, ...options }),
    setDisconnectDevice: (device: MobileDevice | undefined) => void (disconnectDevice = device),
    getDisconnectDevice: () => disconnectDevice,
  },
)
