/** A third device can only take the place of a connected one, and the user says of which. */
import { t } from '@/base/texts'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { $confirm } from '@/ui-kit/dialogs/confirm'
import { MobileDeviceManager } from '../device/device-registry'
import { ConnectionModal } from '../dialog/connection-modal'
import { reportCancel } from './attempt-reports'

const CANCEL = 'cancel'

/** If the user replaces none of the connected devices, the attempt is cancelled. */
export async function makeRoom({ mobileDeviceId }: DeviceRecord, signal: AbortSignal) {
  // A connected device may come again, over another link.
  if (MobileDeviceManager.hasRoom() || MobileDeviceManager.getMobileDeviceById(mobileDeviceId)) return
  const chosen = await askWhichGoes()
  if (signal.aborted) return
  if (chosen === CANCEL) {
    ConnectionModal.close()
    return reportCancel()
  }
  const replaced = MobileDeviceManager.getAllDevices().find(({ connectionId }) => connectionId === chosen)
  replaced?.giveWay()
}

/** Resolves to a connection id, or to `CANCEL`. */
function askWhichGoes(): Promise<string> {
  const question = {
    title: t('home.tou-ping-she-bei-ti-huan'),
    content: t('home.xuan-ze-xu-yao-ti-huan-de-tou-ping-she-bei'),
    btnList: MobileDeviceManager.getAllDevices().map(({ connectionId, device }) => ({
      text: device.mobileDeviceName ?? '',
      key: connectionId,
    })),
  }
  return new Promise((resolve) => $confirm.open(question, resolve))
}
