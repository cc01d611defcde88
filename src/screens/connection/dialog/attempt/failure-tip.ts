/** What the user can do about a failed connection, in one line. */
import { isDeskTop } from '@/base/common/build'
import { t } from '@/base/texts'
import { OsUtil } from '@/connection/services/computer'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'

interface Failure {
  /** The reason, as given by the code that noticed the failure. */
  reason?: string
  /** Undefined when the device's user refused, since there is nothing to fix then. */
  connectFlag?: CONNECT_MODE
  deviceWord: string
  computer: { isVPNOpened: boolean; wlanName: string }
}

export function failureTip({ reason, connectFlag, deviceWord, computer }: Failure): string {
  const isOverNetwork = connectFlag === CONNECT_MODE.WLAN || connectFlag === CONNECT_MODE.SCAN
  const text = isOverNetwork && computer.isVPNOpened ? t('home.please-close-vpn') : reason || usualTip()
  // On a Mac, devices aren't found over Bluetooth.
  return isDeskTop && OsUtil.isMac() ? text.replace(/蓝牙[、和]?/g, '') : text

  function usualTip() {
    if (connectFlag === CONNECT_MODE.BLE) return t('home.ensure-bluetooth-wlan-open', deviceWord)
    if (!isOverNetwork) return ''
    const { wlanName } = computer
    return wlanName
      ? t('home.ensure-same-network-with-wlanName', deviceWord, wlanName)
      : t('home.ensure-same-network', deviceWord)
  }
}
