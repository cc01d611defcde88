/** Whether this computer has a network, and if not, whether one can be switched on. */
import { computed } from 'vue'
import type { PcAdapterStatus } from '@/connection/modes/adapter-status'
import { BLEmode } from '@/connection/modes/ble-mode'
import { ConnectionStrategy } from '@/connection/modes/connection-strategy'

export type NetworkStatus = 'avaliable' | 'wlanNeedOpen' | 'wiredNeedOpen' | 'unavailable'

/** A wireless adapter counts before a wired one. */
function readNetworkStatus(adapters: PcAdapterStatus): NetworkStatus {
  const { isHaveWlanModule, isWlanAvaliable, isHaveWiredNet, isWiredNetAvaliable } = adapters
  if (isHaveWlanModule) return isWlanAvaliable ? 'avaliable' : 'wlanNeedOpen'
  if (isHaveWiredNet) return isWiredNetAvaliable ? 'avaliable' : 'wiredNeedOpen'
  return 'unavailable'
}

export function useNetworkStatus() {
  const { observableStatus } = ConnectionStrategy.getInstance()
  const networkStatus = computed(() => readNetworkStatus(observableStatus.value))
  const canOpenNet = computed(() => networkStatus.value !== 'unavailable')

  /** Has the connect service switch the network on. */
  function openNet() {
    if (canOpenNet.value) void BLEmode.getInstance().openBleAndWiFi('wifi')
  }

  return { networkStatus, canOpenNet, openNet }
}
