/** What the device center lists: the connected devices, those of the same account, and those at a cable. */
import { computed } from 'vue'
import { HistoryPhoneUtil } from '@/connection/device/device-history'
import type { PreConnectEntry } from '@/connection/modes/fail-reasons'
import type { AdbDeviceEntry, DeviceRecord } from '@/protocol/common/device-record'
import type { MtpDeviceEntry } from '@/protocol/common/page-channels'
import { useCommonStore } from '@/state/common-store'

/** A device at a cable, as adb sees it or, without adb, the connect service. Only adb tells the `sdkVer`. */
export type CableDevice = AdbDeviceEntry | MtpDeviceEntry

export function useDeviceLists() {
  const store = useCommonStore()

  const connectedDevices = computed(() =>
    store.currentShowDeviceList.map(({ device }) => device).toSorted((one, other) => since(other) - since(one)),
  )

  const lastConnected = computed(() => {
    // Recompute when a device connects: the history has it before the list does.
    void store.currentShowDeviceList
    return HistoryPhoneUtil.getLastConnectSuccDevice()
  })
  const isLastConnected = (entry: PreConnectEntry) => isSame(entry, lastConnected.value)

  const devicesCanConnect = computed(() => {
    const entries = store.preConnectDevices as PreConnectEntry[]
    const reachable = [
      ...entries.filter(({ isConnected }) => isConnected),
      ...entries.filter(({ isConnected, failReasons }) => !isConnected && !failReasons),
    ].filter((entry) => !connectedDevices.value.some((device) => isSame(entry, device)))
    const last = reachable.findLast(isLastConnected)
    return last ? [last, ...reachable.filter((entry) => !isLastConnected(entry))] : reachable
  })

  const usbDevicesCanConnect = computed(() => {
    const attached: CableDevice[] = [...store.usbPreConnectDevice, ...store.device_list]
    const waiting = attached.filter(
      ({ id }) => !connectedDevices.value.some(({ adb_serial_id = '' }) => adb_serial_id.includes(id)),
    )
    // adb's entry for a device wins, but keeps the position at which the device was first seen.
    return [...new Map(waiting.map((device) => [device.id, device])).values()]
  })

  return { connectedDevices, devicesCanConnect, usbDevicesCanConnect, isLastConnected }
}

const since = ({ lastSuccessTime = 0 }: DeviceRecord) => lastSuccessTime

const isSame = ({ id }: PreConnectEntry, device: DeviceRecord | null) =>
  id !== undefined && (id === device?.bleId || id === device?.pre?.id)
