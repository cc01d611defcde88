/** A third device can only take the place of a connected one, and the user says of which. */
import { t } from '@/base/texts'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { $confirm } from '@/ui-kit/dialogs/confirm'
import { MobileDeviceManager } from '../device/device-registry'
import type { MobileDevice } from '../device/mobile-device'
import { replaceDevice } from '../device/replace-device'
import { ConnectionModal } from '../dialog/connection-modal'
import { reportCancel } from './attempt-reports'

/** If the user names none of the connected devices, the attempt is cancelled. */
export async function makeRoom({ mobileDeviceId }: DeviceRecord, signal: AbortSignal) {
  // A connected device may come again, over another link.
  if (MobileDeviceManager.hasRoom() || MobileDeviceManager.getMobileDeviceById(mobileDeviceId)) return
  const replaced = await askWhichGoes()
  if (signal.aborted) return
  if (replaced) return replaceDevice(replaced)
  ConnectionModal.close()
  reportCancel()
}

/** Every answer but a device counts as a cancel, also that of a question which was closed or gave way to another. */
function askWhichGoes(): Promise<MobileDevice | undefined> {
  const connected = MobileDeviceManager.getAllDevices()
  const question = {
    title: t('home.tou-ping-she-bei-ti-huan'),
    content: t('home.xuan-ze-xu-yao-ti-huan-de-tou-ping-she-bei'),
    btnList: connected.map(({ connectionId, device }) => ({ text: device.mobileDeviceName ?? '', key: connectionId })),
  }
  return new Promise((resolve) =>
    $confirm.open(question, (key) => resolve(connected.find(({ connectionId }) => connectionId === key))),
  )
}
