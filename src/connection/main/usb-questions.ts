/** What the window asks about an attached device, before and while it connects it. */
import { on } from '@/platform/main/channels'
import type { AdbDeviceEntry } from '@/protocol/common/device-record'
import { ConnectionMainEvent, usbReplyChannel } from '@/protocol/common/main-channels'
import { DeviceManager } from './device-manager'
import { log } from './device-manager-log'

async function askDevice({ adb }: DeviceManager, serial: string, command: string): Promise<Uint8Array | 'error'> {
  try {
    return await adb.readAll(await adb.shell(serial, command))
  } catch (error) {
    log(`"${command}" failed: `, error)
    return 'error'
  }
}

/** Also true when the device can't say; the window then shows how to unlock it. */
export async function hasScreenLocked(manager: DeviceManager, serial: string): Promise<boolean> {
  const output = await askDevice(manager, serial, 'dumpsys window policy | grep mIsShowing')
  return output === 'error' || Buffer.from(output).toString().includes('mIsShowing=true')
}

export const getBluetoothAddress = (manager: DeviceManager, serial: string) =>
  askDevice(manager, serial, 'dumpsys bluetooth_manager | grep address')

export const getIPAddress = (manager: DeviceManager, serial: string) =>
  askDevice(manager, serial, 'ip -f inet addr show wlan0|grep inet')

/** Starts the older companion app on the phone, and has it watch for this computer. */
export async function startObserver(manager: DeviceManager, { id }: AdbDeviceEntry) {
  await askDevice(manager, id, 'monkey -p com.quor.brolane -c android.intent.category.LAUNCHER 1')
  void askDevice(manager, id, 'am broadcast -a quor.intent.action.startObserver --include-stopped-packages')
}

export function answerUsbQuestions() {
  on(ConnectionMainEvent.CONNECT_USB_CALLBACK, async (page, question) => {
    page.send(usbReplyChannel(question), await hasScreenLocked(DeviceManager.getInstance(), question.params))
  })
  on(ConnectionMainEvent.CONNECT_USB_CALLBACK_GET_BLUETOOTH_ADDRESS, async (page, question) => {
    page.send(usbReplyChannel(question), await getBluetoothAddress(DeviceManager.getInstance(), question.params))
  })
  on(ConnectionMainEvent.CONNECT_USB_CALLBACK_GET_IP_ADDRESS, async (page, question) => {
    page.send(usbReplyChannel(question), await getIPAddress(DeviceManager.getInstance(), question.params))
  })
}
