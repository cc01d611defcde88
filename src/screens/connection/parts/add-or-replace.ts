/** What the two buttons of `ScreenDeviceSelect` do: the wanted device comes beside the connected one, or in its place. */
import { errorText } from '@/base/common/error-text'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { logFrom } from '@/connection/log'
import type { MobileDevice } from '@/connection/device/mobile-device'
import { replaceDevice } from '@/connection/device/replace-device'
import { PreConnectMode } from '@/connection/modes/pre-connect-mode'
import { chooseForScan } from '@/connection/modes/scan-choice'
import { UsbMode } from '@/connection/modes/usb-mode'
import { sendMTPConnectInfo } from '@/connection/services/mtp-service'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import type { SelectDialog, Wanted } from './screen-device-select'

/** "Add device". */
export async function increaseDevice(dialog: SelectDialog) {
  // Read before `confirm`, which calls the listener: that one could open the dialog again with
  // other options.
  const { wanted } = dialog.options.value
  dialog.confirm()
  if (wanted.connectFlag === CONNECT_MODE.USB) await addByCable(wanted.connectDevice)
  else await connect(wanted)
}

/**
 * Nothing is disconnected here, as the device comes beside the connected one. A device that adb
 * knows is connected through adb, another one through MTP, with the IP address of the connected
 * device if there is one.
 */
async function addByCable({ id }: { id: string }) {
  const attached = UsbMode.getInstance().getAdbDeviceById(id)
  if (attached) return UsbMode.getInstance().usb_connect_device(attached)
  return sendMTPConnectInfo('invokeConnect', id, undefined, MobileDeviceManager.getConnectMobileDevice()?.device.ip)
}

/** "Replace", or one of two devices. The dialog goes at once: a second click would name a second device. */
export async function exchangeDevice(dialog: SelectDialog, replaced: MobileDevice | undefined) {
  const { wanted } = dialog.options.value
  dialog.confirm()
  await connect(wanted, replaced)
}

async function connect({ connectFlag, connectDevice }: Wanted, replaced?: MobileDevice) {
  if (!connectDevice) {
    // Which phone will scan is not known yet, so the device to be replaced is noted before the
    // code is shown.
    chooseForScan(replaced)
    return ConnectionModal.showMultiConnectModal({ type: 'qrcode' })
  }
  if (connectFlag === CONNECT_MODE.USB) {
    const attached = UsbMode.getInstance().getAdbDeviceById(connectDevice.id)
    // The adb way takes the replaced device along; the MTP message below has no place for it, so
    // there the replacement is awaited first.
    if (attached) return UsbMode.getInstance().usb_connect_device(attached, { replaced })
    await replaceDevice(replaced)
    return sendMTPConnectInfo('invokeConnect', connectDevice.id)
  }
  // A failure over WLAN ends in the log and the caller's promise still resolves, whereas errors of
  // the cable branches reach the caller.
  return PreConnectMode.getInstance()
    .connectDevice({ device: connectDevice, replaced })
    .catch((error) => logFrom('ScreenDeviceSelect')(errorText(error)))
}
