/** The user's phone and tablet: the connected ones, else the last connected ones, else placeholders. */
import { computed, type ComputedRef, type InjectionKey, type Ref } from 'vue'
import { HistoryPhoneUtil } from '@/connection/device/device-history'
import { deviceWord } from '@/connection/dialog/failure-prompts'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_STATE, DeviceType } from '@/protocol/common/vocabulary'
import type { ShownDevice } from '@/state/common-state'
import { useCommonStore } from '@/state/common-store'

/** What the container of the connection screens offers to the screens in it. */
export interface Interconnection {
  phoneInfo: ComputedRef<DeviceRecord>
  padInfo: ComputedRef<DeviceRecord>
  /** Set by a screen that won't connect a device because another is being connected without the user. */
  showAutoConnectMsgBox: Ref<boolean>
}

export const interconnectionKey: InjectionKey<Interconnection> = Symbol('interconnection')

/** Two phones may be connected, of which the store shows the one that connected last. `chosenId` picks one of them. */
export function useKnownDevices(chosenId: Ref<string | undefined>) {
  const store = useCommonStore()

  function infoOf(deviceType: DeviceType, shown: DeviceRecord | null): DeviceRecord {
    if (!shown) return known(deviceType)
    const mobileDeviceId = chosenId.value ?? shown.mobileDeviceId
    const isChosen = ({ device }: ShownDevice) =>
      device.deviceType === deviceType && device.mobileDeviceId === mobileDeviceId
    return store.currentShowDeviceList.find(isChosen)?.device ?? shown
  }

  return {
    phoneInfo: computed(() => infoOf(DeviceType.PHONE, store.currentShowPhone)),
    padInfo: computed(() => infoOf(DeviceType.PAD, store.currentShowPad)),
  }
}

function known(deviceType: DeviceType): DeviceRecord {
  const connectState = CONNECT_STATE.UNCONNECT
  const last = HistoryPhoneUtil.getLastConnectDevice(deviceType)
  return last?.mobileDeviceId
    ? { ...last, connectState }
    : { mobileDeviceName: deviceWord(deviceType), connectState, deviceType }
}
