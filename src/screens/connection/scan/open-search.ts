/**
 * Opens the search for devices from the start screen. What this computer lacks for it is brought about on a page of its
 * own, which leads back to the search.
 */
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { OsUtil } from '@/connection/services/computer'
import type { PcAdapterStatus } from '@/connection/modes/adapter-status'
import { ConnectionStrategy } from '@/connection/modes/connection-strategy'
import { DeviceType } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { searchDevices } from './search'

export async function openSearch() {
  const store = useCommonStore()
  void ConnectionModal.showMultiConnectModal({ type: 'deviceScan' })
  const search = store.connectionModal
  void searchDevices()
  const adapters = await ConnectionStrategy.getInstance()
    .checkBleWlanModule()
    .catch(() => undefined)
  const isStillShown = store.connectionModal === search && search.show
  if (isStillShown) void findHelp(adapters)?.({ deviceType: DeviceType.PHONE })
}

/** The page that explains what is missing, or undefined. A connect service that isn't running reports no adapters. */
function findHelp(adapters: PcAdapterStatus | undefined) {
  if (!adapters) return ConnectionModal.show_connect_service_disable
  const { isHaveBleModule, isBleOpened, isHaveWlanModule, isWlanAvaliable, isHaveWiredNet, isWiredNetAvaliable } =
    adapters
  // A Mac finds devices over the network only.
  if (isHaveBleModule && isHaveWlanModule && !isBleOpened && !OsUtil.isMac()) {
    return ConnectionModal.showOpenBlueToothGuide
  }
  if (isWlanAvaliable || isWiredNetAvaliable) return undefined
  if (isHaveWlanModule) return ConnectionModal.show_open_wlan_guide
  return isHaveWiredNet ? ConnectionModal.show_wired_net_guide : undefined
}
