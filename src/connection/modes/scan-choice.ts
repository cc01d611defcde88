/**
 * What the user has chosen for the phone that is about to scan the QR code: it comes beside the connected devices, or in
 * the place of one. The phone reaches us through the cloud or calls the local server, and the choice holds for both.
 */
import { ConnectButtonType } from '@/base/common/app-vocabulary'
import { useCommonStore } from '@/state/common-store'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import type { MobileDevice } from '../device/mobile-device'

/** Without a device, the scanning phone comes beside the connected ones. */
export function chooseForScan(replaced?: MobileDevice) {
  useCommonStore().SET_DOUBLE_DEVICE_BUTTON_TYPE(replaced ? ConnectButtonType.EXCHANGE : ConnectButtonType.ADD)
  useCommonStore().SET_DISCONNECT_DEVICE_STATUS(replaced ?? null)
}

/** The choice holds as long as the connection dialog is open: a phone that failed may scan again, and replaces nobody else. */
export function forgetScanChoice() {
  ConnectionStore.resetDoubleDeviceButtonType()
  useCommonStore().SET_DISCONNECT_DEVICE_STATUS(null)
}

/** The device that has to go; null for none, and undefined if the user hasn't been asked. */
export function replacedByScan(): MobileDevice | null | undefined {
  if (ConnectionStore.getDoubleDeviceButtonType() === ConnectButtonType.NONE) return undefined
  // It may have moved to the cable since, which is another connection.
  const chosenId = useCommonStore().disconnectDevice?.device.mobileDeviceId
  return MobileDeviceManager.getMobileDeviceById(chosenId) ?? null
}
