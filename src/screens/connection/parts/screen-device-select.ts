/**
 * `ScreenDeviceSelect`: the program mirrors two devices at most. When the user connects a further one, this dialog asks
 * whether it comes beside the connected one or in the place of which, and sees to that.
 */
import { defineAsyncComponent } from 'vue'
import { t } from '@/base/texts'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import type { MobileDevice } from '@/connection/device/mobile-device'
import type { PreConnectEntry } from '@/connection/modes/fail-reasons'
import type { AdbDeviceEntry } from '@/protocol/common/device-record'
import type { MtpDeviceEntry } from '@/protocol/common/page-channels'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { CallableDialog, callsOf, defaultOptions, type Answer, type DialogOptions } from './callable-dialog'

/** The device that the user wants to connect; undefined when a phone is to scan the QR code. */
export type Wanted =
  | { connectFlag: CONNECT_MODE.USB; connectDevice: AdbDeviceEntry | MtpDeviceEntry }
  | { connectFlag: CONNECT_MODE.WLAN; connectDevice: PreConnectEntry }
  | { connectFlag?: undefined; connectDevice?: undefined }

interface SelectOptions extends DialogOptions {
  wanted: Wanted
  /** Phones first. */
  connected: MobileDevice[]
}

export type SelectDialog = CallableDialog<SelectOptions>

const View = defineAsyncComponent(() => import('./ScreenDeviceSelect.vue'))
const dialog: SelectDialog = new CallableDialog(View, { ...defaultOptions, wanted: {}, connected: [] })

function open(given: Partial<SelectOptions> | string, answer?: Answer) {
  const options = typeof given === 'string' ? { message: given } : given
  const connected = MobileDeviceManager.getAllDevices()
  return dialog.open({ ...options, ...questionFor(connected.length), connected }, answer)
}

function questionFor(connected: number): Partial<SelectOptions> {
  if (!connected) return {}
  return connected > 1
    ? {
        title: t('home.tou-ping-she-bei-ti-huan'),
        message: t('home.xuan-ze-xu-yao-ti-huan-de-tou-ping-she-bei'),
      }
    : { title: t('home.tou-ping-she-bei-xuan-ze'), message: t('home.xuan-ze-tou-ping-she-bei-de-fang-shi') }
}

/** A place for callers to keep a device in. The dialog doesn't read it. */
let disconnectDevice: MobileDevice | undefined

export const ScreenDeviceSelect = Object.assign(callsOf(dialog, open), {
  /** Without a device, shows the QR code. */
  selectDeviceDialog: (wanted: Wanted = {}, options?: Partial<SelectOptions>) => open({ ...options, wanted }),
  setDisconnectDevice: (device: MobileDevice | undefined) => void (disconnectDevice = device),
  getDisconnectDevice: () => disconnectDevice,
})
