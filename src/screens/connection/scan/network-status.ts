/** Whether this computer can find devices: over a network, and over Bluetooth. */
import { computed } from 'vue'
import { isWeb } from '@/base/common/build'
import type { PcAdapterStatus } from '@/connection/modes/adapter-status'
import { BLEmode } from '@/connection/modes/ble-mode'
import { ConnectionStrategy } from '@/connection/modes/connection-strategy'
import { useSystemStore } from '@/state/system-store'

export type NetworkStatus = 'avaliable' | 'wlanNeedOpen' | 'wiredNeedOpen' | 'unavailable'

/** One usable adapter is enough. If there is none, a wireless one is switched on rather than a wired one. */
function readNetworkStatus(adapters: PcAdapterStatus): NetworkStatus {
  const { isHaveWlanModule, isWlanAvaliable, isHaveWiredNet, isWiredNetAvaliable } = adapters
  if ((isHaveWlanModule && isWlanAvaliable) || (isHaveWiredNet && isWiredNetAvaliable)) return 'avaliable'
  if (isHaveWlanModule) return 'wlanNeedOpen'
  return isHaveWiredNet ? 'wiredNeedOpen' : 'unavailable'
}

export function useNetworkStatus() {
  const { observableStatus } = ConnectionStrategy.getInstance()
  const { sys } = useSystemStore()
  const networkStatus = computed(() => readNetworkStatus(observableStatus.value))
  const canOpenNet = computed(() => networkStatus.value !== 'unavailable')
  /** A Mac finds devices over the network only. */
  const isNeedOpenBle = computed(() => {
    const { isHaveBleModule, isBleOpened } = observableStatus.value
    return !isWeb && !sys.isMac && isHaveBleModule && !isBleOpened
  })

  /** Has the connect service switch the network on. */
  function openNet() {
    if (canOpenNet.value) void BLEmode.getInstance().openBleAndWiFi('wifi')
  }

  return { networkStatus, canOpenNet, isNeedOpenBle, openNet }
}
