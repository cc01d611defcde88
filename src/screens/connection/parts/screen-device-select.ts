/**
 * `ScreenDeviceSelect`: the program mirrors two devices at most. When the user connects a further one, this dialog asks
 * whether it comes beside the connected one or in the place of which, and sees to that.
 */
import { defineAsyncComponent } from 'vue'
import { errorText } from '@/base/common/error-text'
import { ConnectButtonType } from '@/base/common/app-vocabulary'
import { t } from '@/base/texts'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { logFrom } from '@/connection/log'
import type { MobileDevice } from '@/connection/device/mobile-device'
import type { PreConnectEntry } from '@/connection/modes/fail-reasons'
import { PreConnectMode } from '@/connection/modes/pre-connect-mode'
import { UsbMode } from '@/connection/modes/usb-mode'
import { sendMTPConnectInfo } from '@/connection/services/mtp-service'
import { samePhoneToUsb } from '@/connection/receivers/switch-to-usb'
import type { AdbDeviceEntry } from '@/protocol/common/device-record'
import type { MtpDeviceEntry } from '@/protocol/common/page-channels'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { CallableDialog, callsOf, defaultOptions, type Answer, type DialogOptions } from './callable-dialog'
import { disconnectAndWait } from './replace-device'

/** The device that the user wants to connect; undefined when a phone is to scan the QR code. */
type Wanted =
  | { connectFlag: CONNECT_MODE.USB; connectDevice: AdbDeviceEntry | MtpDeviceEntry }
  | { connectFlag: CONNECT_MODE.WLAN; connectDevice: PreConnectEntry }
  | { connectFlag?: undefined; connectDevice?: undefined }

interface SelectOptions extends DialogOptions {
  wanted: Wanted
  /** Phones first. */
  connected: MobileDevice[]
}

export type SelectDialog = CallableDialog<SelectOptions>

const NO_ADDRESS = 'empty ip'

const View = defineAsyncComponent(() => import('./ScreenDeviceSelect.vue'))
const dialog: SelectDialog = new CallableDialog(View, { ...defaultOptions, wanted: {}, connected: [] })
const log = (message: string) => logFrom('ScreenDeviceSelect')(message)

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
  /** Without a device, shows the QR code. The promise only ever rejects, when the user cancels: catch it. */
  selectDeviceDialog: (wanted: Wanted = {}, options?: Partial<SelectOptions>) => open({ ...options, wanted }),
  setDisconnectDevice: (device: MobileDevice | undefined) => void (disconnectDevice = device),
  getDisconnectDevice: () => disconnectDevice,
})

/** "Add device". */
export async function increaseDevice() {
  useCommonStore().SET_DOUBLE_DEVICE_BUTTON_TYPE(ConnectButtonType.ADD)
  // Forget a device that was marked to be replaced by a scan that never came.
  useCommonStore().SET_DISCONNECT_DEVICE_STATUS(null)
  const { wanted } = dialog.options.value
  dialog.hide()
  if (wanted.connectFlag === CONNECT_MODE.USB) await addByCable(wanted.connectDevice)
  else await connect(wanted)
}

/** The attached device may be the connected phone itself: then its connection moves to the cable. */
async function addByCable({ id }: { id: string }) {
  const connected = MobileDeviceManager.getConnectMobileDevice()
  const ip = connected?.device.ip
  const usb = UsbMode.getInstance()
  const attached = usb.getAdbDeviceById(id)
  if (!attached) return sendMTPConnectInfo('invokeConnect', id, undefined, ip)
  const isSame = connected && (await usb.isTheGivenIpTheSameWithADB(id, ip || NO_ADDRESS)) === true
  return isSame ? samePhoneToUsb(connected, attached) : usb.usb_connect_device(attached)
}

/** "Replace", or one of two devices. */
export async function exchangeDevice(chosen?: MobileDevice) {
  useCommonStore().SET_DOUBLE_DEVICE_BUTTON_TYPE(ConnectButtonType.EXCHANGE)
  const replaced = chosen ?? MobileDeviceManager.getConnectMobileDevice()
  // The page with the QR code disconnects it once a phone has scanned the code.
  useCommonStore().SET_DISCONNECT_DEVICE_STATUS(replaced ?? null)
  const { wanted } = dialog.options.value
  if (wanted.connectDevice && replaced && !(await disconnectAndWait(replaced))) return
  dialog.hide()
  await connect(wanted)
}

async function connect({ connectFlag, connectDevice }: Wanted) {
  if (!connectDevice) return ConnectionModal.showMultiConnectModal({ type: 'qrcode' })
  if (connectFlag === CONNECT_MODE.USB) {
    const attached = UsbMode.getInstance().getAdbDeviceById(connectDevice.id)
    return attached
      ? UsbMode.getInstance().usb_connect_device(attached)
      : sendMTPConnectInfo('invokeConnect', connectDevice.id)
  }
  const request = { device: connectDevice, isSilenceConnect: false, autoConnect: false }
  return PreConnectMode.getInstance()
    .connectDevice(request)
    .catch((error) => log(errorText(error)))
}
