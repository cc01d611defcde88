/** The first step of connecting by QR code: the device has to be in the computer's network. */
import { t } from '@/base/texts'

/** A placeholder that occurs in no text. */
const NOTHING = '\0'

/** A wired network has no name, and then the quotes around the name are removed too. */
export function networkStep(wlanName: string, isVpnOpened: boolean): string {
  const key = isVpnOpened ? 'home.access-network-step-vpn' : 'home.access-network-step-no-vpn'
  return t(key, wlanName || NOTHING).replace(/\s?\S\0\S/, '')
}
