/** Connects the device at the cable. Of several the user chooses one, and without any is asked to plug one in. */
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { useCommonStore } from '@/state/common-store'
import { connectAttached } from '../../scan/connect-found'

export function connectByCable(): unknown {
  const { device_list } = useCommonStore()
  const [first, ...others] = device_list
  if (!first) return ConnectionModal.showMultiConnectModal({ type: 'usb' })
  if (!others.length) return connectAttached(first)
  return ConnectionModal.show_switch_devices_modal({ deviceType: first.type, needBackButton: true }, device_list)
}
