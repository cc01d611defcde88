/** The first step of connecting by QR code: the device has to be in the computer's network. */
import { t } from '@/base/texts'

/** Stands in no text. */
const NOTHING = '\0'

/** A computer at a network cable knows no name for its network: then the quotes around it go, too. */
export function networkStep(wlanName: string, isVpnOpened: boolean): string {
  const key = isVpnOpened ? 'home.access-network-step-vpn' : 'home.access-network-step-no-vpn'
  return t(key, wlanName || NOTHING).replace(/\s?\S\0\S/, '')
}
