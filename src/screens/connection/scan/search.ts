/** Looks for devices nearby, over Bluetooth and in the local network. What is found appears in the store's lists. */
import { ref } from 'vue'
import { sleep } from '@/base/common/sleep'
import { BLEmode } from '@/connection/modes/ble-mode'
import { LocalNetWorkMode } from '@/connection/modes/wlan-mode'
import { checkAdapters } from './adapter-poll'

/** The search shows at least this long, so that the user sees that something happened. */
const LEAST_SHOWN_MS = 500

export const isSearching = ref(false)

export async function searchDevices() {
  isSearching.value = true
  void checkAdapters()
  void BLEmode.getInstance().start_ble_scan()
  const shown = sleep(LEAST_SHOWN_MS)
  await Promise.allSettled([LocalNetWorkMode.getInstance().startLocalNetworkScan(), shown])
  isSearching.value = false
}
