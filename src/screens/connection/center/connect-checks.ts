/** What the device center's buttons do: connect a device, unless another is on its way, and disconnect one. */
import { sendTask } from '@/analytics/entry-points'
import { CONNECT_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { t, type TextKey } from '@/base/texts'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import type { PreConnectEntry } from '@/connection/modes/fail-reasons'
import { PreConnectMode } from '@/connection/modes/pre-connect-mode'
import { UsbMode } from '@/connection/modes/usb-mode'
import { moveToCable } from '@/connection/receivers/switch-to-usb'
import { sendMTPConnectInfo, showFoundPhone } from '@/connection/services/mtp-service'
import type { AdbDeviceEntry, DeviceRecord } from '@/protocol/common/device-record'
import type { MtpDeviceEntry } from '@/protocol/common/page-channels'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { BACKUP_STATUS } from '@/state/backup-record'
import { useBackupStore } from '@/state/backup-store'
import { disconnectConfirm } from '../parts/connect-confirm'
import { runningAttempt, showWaitNotice } from '../parts/running-attempt'
import { ScreenDeviceSelect } from '../parts/screen-device-select'
import type { CableDevice } from './device-lists'

/**
 * Types without an entry here, such as a phone, fall back to the phone's text in `tellToWait`.
 */
const ONE_AT_A_TIME: Partial<Record<string, TextKey>> = {
  [DeviceType.PAD]: 'home.one-pad-already-connected',
  [DeviceType.PC]: 'home.one-pc-already-connected',
}

const isAnyConnected = () => MobileDeviceManager.getConnectMobileDevice() !== undefined

/**
 * The title names the device that was clicked, the text the one that is on its way. A pad clicked
 * while another pad is coming gives 'home.one-pad-already-connected'; the same click while a phone
 * is coming gives 'home.wait-to-connect', since the types differ.
 */
function tellToWait(name: string | undefined, type: string | undefined, running: DeviceRecord) {
  const key =
    type === running.deviceType
      ? (ONE_AT_A_TIME[type ?? ''] ?? 'home.one-phone-already-connected')
      : 'home.wait-to-connect'
  showWaitNotice(t('home.connect-not-avialable', name), t(key, running.mobileDeviceName))
}

/**
 * The order of the checks matters: a running attempt refuses the click, a connected device leads
 * to the selection dialog, and only with neither does the connection start at once. The promise
 * doesn't wait for the selection dialog.
 */
export async function doConnectWithCheck(entry: PreConnectEntry) {
  const running = runningAttempt()
  if (running) {
    tellToWait(entry.deviceName, entry.deviceType, running)
    return sendTask({ eventId: EVENT.WAITCONNECT_DIALOG_SHOW })
  }
  if (isAnyConnected())
    return void ScreenDeviceSelect.selectDeviceDialog({ connectDevice: entry, connectFlag: CONNECT_MODE.WLAN })
  await PreConnectMode.getInstance().connectDevice({ device: entry, isSilenceConnect: false, autoConnect: false })
}

/**
 * Takes the same steps as `doConnectWithCheck`, but first tries two ways that suit a device which
 * may be connected already: reconnecting it through the service, and moving it to its cable.
 */
export async function doUSBConnectWithCheck(entry: CableDevice) {
  const running = runningAttempt()
  if (running) return tellToWait(entry.model, entry.type, running)
  const isSeenByAdb = Boolean(entry.sdkVer)
  // Only the service's entries have a `deviceid` to look up. For an adb entry `knownId` stays
  // undefined, and the next check is skipped.
  const knownId = isSeenByAdb ? undefined : (entry as MtpDeviceEntry).deviceid
  // Has to come before `isAnyConnected`: the device itself may be the connected one, and the click
  // would then open the selection dialog instead of reconnecting it.
  if (knownId && MobileDeviceManager.getMobileDeviceById(String(knownId))) {
    return connectByService('invokeReConnect', entry)
  }
  // A truthy answer ends the click here. Otherwise the device is treated like one that is new at
  // the cable.
  if (isSeenByAdb && (await moveToCable(entry as AdbDeviceEntry, true))) return
  if (isAnyConnected())
    return void ScreenDeviceSelect.selectDeviceDialog({ connectDevice: entry, connectFlag: CONNECT_MODE.USB })
  if (isSeenByAdb) await UsbMode.getInstance().usb_connect_device(entry as AdbDeviceEntry)
  else connectByService('invokeConnect', entry)
}

/** The service brings the phone up; the dialog doesn't wait for its answer. */
function connectByService(event: 'invokeConnect' | 'invokeReConnect', { id, model = '' }: CableDevice) {
  void sendMTPConnectInfo(event, id)
  void showFoundPhone(model)
}

export function toDisconnectDevice({ mobileDeviceId, mobileDeviceName, deviceType }: DeviceRecord) {
  // Everything but a phone is reported as 2.
  const params = { market_name: mobileDeviceName, device_type: deviceType === DeviceType.PHONE ? 1 : 2 }
  sendTask({ eventId: EVENT.DISCONNECT_DEVICE_BTN_CLICK, params })
  const isBackupRunning = useBackupStore().recordOf(deviceType as DeviceType).status === BACKUP_STATUS.BACKUP_DOING
  const warning = isBackupRunning ? t('home.disconnect-backup-tips', mobileDeviceName) : undefined
  // Looks the device up when it is called, not at the click. If the device has left the registry
  // by then, nothing happens.
  const disconnect = () => MobileDeviceManager.getMobileDeviceById(mobileDeviceId)?.disconnect(false)
  // `warning` is undefined unless a backup of this type of device is running.
  disconnectConfirm(disconnect, warning, mobileDeviceId)
}

/** Shows the QR code, for devices that the center doesn't list. */
export function openQrcode() {
  if (isAnyConnected()) void ScreenDeviceSelect.selectDeviceDialog()
  else void ConnectionModal.showMultiConnectModal({ type: 'qrcode' })
}
