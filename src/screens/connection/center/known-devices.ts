/** The user's phone and tablet: the connected ones, else the last connected ones, else placeholders. */
import { computed, type ComputedRef, type InjectionKey, type Ref } from 'vue'
import { HistoryPhoneUtil } from '@/connection/device/device-history'
import { deviceWord } from '@/connection/dialog/failure-prompts'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_STATE, DeviceType } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'

/** What the container of the connection screens offers to the screens in it. */
export interface Interconnection {
  phoneInfo: ComputedRef<DeviceRecord>
  padInfo: ComputedRef<DeviceRecord>
  /** Set by a screen that won't connect a device because another is being connected without the user. */
  showAutoConnectMsgBox: Ref<boolean>
}

export const interconnectionKey: InjectionKey<Interconnection> = Symbol('interconnection')

export function useKnownDevices() {
  const store = useCommonStore()
  return {
    phoneInfo: computed(() => store.currentShowPhone ?? known(DeviceType.PHONE)),
    padInfo: computed(() => store.currentShowPad ?? known(DeviceType.PAD)),
  }
}

function known(deviceType: DeviceType): DeviceRecord {
  const connectState = CONNECT_STATE.UNCONNECT
  const last = HistoryPhoneUtil.getLastConnectDevice(deviceType)
  return last?.mobileDeviceId
    ? { ...last, connectState }
    : { mobileDeviceName: deviceWord(deviceType), connectState, deviceType }
}
