/**
 * `CheckWlanMixin`: whether devices can be found in the computer's network at all. Where they can't, the user is shown
 * the way that works.
 */
import { errorText } from '@/base/common/error-text'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { logFrom } from '@/connection/log'
import { ConnectionStrategy } from '@/connection/modes/connection-strategy'
import { isCompanyNetwork } from '../company-networks'

/** True when the caller may go on. */
export async function checkWlan(deviceType?: string): Promise<boolean> {
  const strategy = ConnectionStrategy.getInstance()
  try {
    const { isVPNOpened, wlanName } = await strategy.checkBleWlanModule()
    if (isVPNOpened) void ConnectionModal.show_usb_guide_modal({ deviceType }, { guide: 'vpn' })
    else if (isCompanyNetwork(wlanName)) void ConnectionModal.showQRcodeScanModal({ deviceType }, undefined, true)
    else return true
    return false
  } catch (error) {
    logFrom('CheckWlanMixin', 'checkWlan')(errorText(error))
    return true
  }
}
