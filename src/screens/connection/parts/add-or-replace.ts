/** What the two buttons of `ScreenDeviceSelect` do: the wanted device comes beside the connected one, or in its place. */
import { errorText } from '@/base/common/error-text'
import { ConnectButtonType } from '@/base/common/app-vocabulary'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { logFrom } from '@/connection/log'
import type { MobileDevice } from '@/connection/device/mobile-device'
import { PreConnectMode } from '@/connection/modes/pre-connect-mode'
import { UsbMode } from '@/connection/modes/usb-mode'
import { sendMTPConnectInfo } from '@/connection/services/mtp-service'
import { samePhoneToUsb } from '@/connection/receivers/switch-to-usb'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { disconnectAndWait } from './replace-device'
import type { SelectDialog, Wanted } from './screen-device-select'

const NO_ADDRESS = 'empty ip'

/** "Add device". */
export async function increaseDevice(dialog: SelectDialog) {
  useCommonStore().SET_DOUBLE_DEVICE_BUTTON_TYPE(ConnectButtonType.ADD)
  // Forget a device that was marked to be replaced by a scan that never came.
  useCommonStore().SET_DISCONNECT_DEVICE_STATUS(null)
  const { wanted } = dialog.options.value
  dialog.confirm()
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
export async function exchangeDevice(dialog: SelectDialog, chosen?: MobileDevice) {
  useCommonStore().SET_DOUBLE_DEVICE_BUTTON_TYPE(ConnectButtonType.EXCHANGE)
  const replaced = chosen ?? MobileDeviceManager.getConnectMobileDevice()
  // The page with the QR code disconnects it once a phone has scanned the code.
  useCommonStore().SET_DISCONNECT_DEVICE_STATUS(replaced ?? null)
  const question = dialog.options.value
  const { wanted } = question
  if (wanted.connectDevice && replaced && !(await disconnectAndWait(replaced))) return
  // Meanwhile the dialog may ask about another device.
  if (dialog.options.value === question) dialog.confirm()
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
    .catch((error) => logFrom('ScreenDeviceSelect')(errorText(error)))
}
