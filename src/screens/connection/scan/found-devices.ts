/** What was found over WLAN and Bluetooth as one list: a device that both have found is one entry. */
import { computed } from 'vue'
import { HistoryPhoneUtil } from '@/connection/device/device-history'
import { bleIdOf } from '@/connection/device/device-ids'
import type { FoundDevice } from '@/protocol/common/device-record'
import { DeviceType } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'

export interface FoundEntry {
  id: string
  /** It is connected over WLAN when this is there. */
  wlan?: FoundDevice
  ble?: FoundDevice
}

/** At most this many devices of other accounts are listed from the local network. */
const MAX_OTHERS = 20

/** The facts to show; WLAN wins when both scans found the device. */
export const factsOf = ({ wlan, ble }: FoundEntry): FoundDevice => (wlan ?? ble)!

export const typeOf = ({ deviceType }: FoundDevice) =>
  deviceType === DeviceType.PAD ? DeviceType.PAD : DeviceType.PHONE

/** First those of the user's account and those that the service marks, then those that were connected before. */
export function listFoundDevices(
  wlanDevices: FoundDevice[],
  bleDevices: FoundDevice[],
  wasConnected: (entry: FoundEntry) => boolean,
): FoundEntry[] {
  const entries = new Map<string, FoundEntry>()
  const merge = (id = '', link: Partial<FoundEntry>) => entries.set(id, { id, ...entries.get(id), ...link })

  let others = 0
  for (const wlan of wlanDevices) if (wlan.isOpenIdSame || others++ < MAX_OTHERS) merge(wlan.deviceId, { wlan })
  for (const ble of bleDevices) merge(ble.id, { ble })

  const groups = Map.groupBy(entries.values(), (entry) => (isPreferred(entry) ? 0 : wasConnected(entry) ? 1 : 2))
  return ([0, 1, 2] as const).flatMap((group) => groups.get(group) ?? [])
}

function isPreferred(entry: FoundEntry): boolean {
  const { isOpenIdSame, guide } = factsOf(entry)
  return Boolean(isOpenIdSame) || Number(guide) === 1
}

/** What can be connected now: the found devices, and those at a cable. */
export function useFoundDevices() {
  const store = useCommonStore()
  const connected = () => store.currentShowDeviceList.map(({ device }) => device)
  /** Cached, because the look-up in the main process blocks the page. */
  const history = new Map<string, boolean>()

  function wasConnected({ id, wlan }: FoundEntry): boolean {
    const link = wlan ? 'wlan' : 'ble'
    const known = history.get(link + id) ?? HistoryPhoneUtil.isPhoneExistInHistory(id, link)
    history.set(link + id, known)
    return known
  }

  const found = computed(() => {
    const isShown = ({ deviceId, id }: FoundDevice) => !connected().some((each) => bleIdOf(each) === (deviceId ?? id))
    return listFoundDevices(store.localNetworkDevices.filter(isShown), store.bleDevices.filter(isShown), wasConnected)
  })
  const attached = computed(() => store.device_list.filter(({ id }) => !connected().some(({ adb }) => adb?.id === id)))
  return { found, attached }
}
