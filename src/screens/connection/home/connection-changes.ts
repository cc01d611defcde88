/** Reacts to devices connecting and disconnecting, whichever screen is shown. */
import { onScopeDispose, watch } from 'vue'
import { errorText } from '@/base/common/error-text'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { ConnectionStore } from '@/connection/connection-store'
import { isSameDevice } from '@/connection/device/device-ids'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { MODAL_PAGE } from '@/connection/dialog/modal-pages'
import { logFrom } from '@/connection/log'
import { bringDevicesBack } from '@/connection/modes/returning'
import { ScanToUSB } from '@/connection/modes/scan-to-usb'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { ConnectConfirm } from '../parts/connect-confirm'

/**
 * Has to be called while a component or an effect scope is active, because the subscriptions end
 * with that scope.
 */
export function useConnectionChanges() {
  const store = useCommonStore()
  // Each entry is a function that ends its subscription. The watcher below isn't among them, as
  // Vue stops it with the scope.
  const subscriptions = [
    eventBus.on(EVENT_BUS_ENUM.DEVICE_DISCONNECT, ({ mobileDeviceId = '' }) =>
      ConnectConfirm.disconnectAutoClose(mobileDeviceId),
    ),
    eventBus.on(EVENT_BUS_ENUM.DEVICE_DISCONNECT, returnToNetwork),
    eventBus.on(EVENT_BUS_ENUM.DEVICE_CONNECT, closeFailure),
    bringDevicesBack(),
  ]
  onScopeDispose(() => subscriptions.forEach((stop) => stop()))

  watch(
    () => store.currentShowDeviceList,
    async (devices, before) => {
      // Only a longer list means a new connection. Going from two devices to one, or swapping one
      // for another, reports nothing. Past this line the list has at least one entry, so
      // devices[0] exists.
      if (devices.length <= before.length) return
      const first = MobileDeviceManager.getMobileDeviceById(devices[0]!.device.mobileDeviceId)
      if (!first) return
      // The reports are loaded when the first device connects, and not with the start screen.
      const { reportConnect } = await import('../../settings/cast/reports')
      await reportConnect(first)
    },
  )
}

/** A device whose attempt has failed may be connected by itself a moment later, in another way. */
function closeFailure(connected: DeviceRecord) {
  // Judged by the page's name, so a refusal stays open although it shares its screen with the
  // failure.
  const { show, pageName, data } = ConnectionStore.getconnectionModal()
  const failed = data.phone as DeviceRecord | undefined
  if (show && pageName === MODAL_PAGE.CONNECT_FAILED.name && failed && isSameDevice(failed, connected))
    ConnectionModal.close()
}

/** Resumes the network connection of a phone whose cable was pulled. */
async function returnToNetwork(device: DeviceRecord) {
  // A cable connection qualifies only if its flag says that it took over from a scanned one, and
  // if no close was sent for it. A disconnect that was asked for thus doesn't bring the phone
  // back.
  const { connectFlag, currentUsbIsSwitchByScanFlag, haveSendCloseFalg, mobileDeviceId } = device
  const isPulledOut = connectFlag === CONNECT_MODE.USB && currentUsbIsSwitchByScanFlag && !haveSendCloseFalg
  if (!isPulledOut) return
  // A rejection is caught and logged here, so that the dialog is still looked at afterwards.
  const isBack = await ScanToUSB.getInstance()
    .ReConnectByScanInfo(device)
    .catch((error) => logFrom('ConnectionHome', 'returnToNetwork')(errorText(error)))
  // The dialog may be showing another device by now.
  const { data } = ConnectionStore.getconnectionModal()
  // Pages keep their device under either name.
  const shown = (data.device ?? data.phone) as DeviceRecord | undefined
  // Closes the dialog only when the return failed and the dialog is still about this phone. If the
  // user opened a page for a second phone during the wait, the ids differ and that page stays.
  if (!isBack && shown?.mobileDeviceId === mobileDeviceId) ConnectionModal.close()
}
