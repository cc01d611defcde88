/** The state of a device's mirroring as its button shows it, and the way to end it. */
import { useTimeoutFn } from '@vueuse/core'
import { computed, watch, type Ref } from 'vue'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import type { MobileDevice } from '@/connection/device/mobile-device'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { DeviceType } from '@/protocol/common/vocabulary'
import { reportCardClick } from './reports'

/** The program's process is there at once; without this the opening look would only flicker. */
const OPENING_HOLD_MS = 400

/** Undefined when the record's device isn't connected. */
export function liveDeviceOf({ deviceType = DeviceType.PHONE, mobileDeviceId }: DeviceRecord) {
  return MobileDeviceManager.getMobileDevice({ deviceType, mobileDeviceId })
}

export function useMirrorState(deviceInfo: Ref<DeviceRecord>) {
  // The registry isn't reactive, but the store replaces the record whenever its device comes or goes.
  const channel = computed(() => liveDeviceOf(deviceInfo.value)?.quorScreenServer)
  const isScreenOpen = computed(() => channel.value?.processAlive ?? false)
  const isScreenOpening = computed(() => !isScreenOpen.value && channel.value?.connectionStatus === 'CONNECTING')

  /** Holds the opening look while it is pending. */
  const quorScreenOpenStatusManage = useTimeoutFn(() => {}, OPENING_HOLD_MS, { immediate: false })
  watch(isScreenOpening, (isOpening) => isOpening && quorScreenOpenStatusManage.start(), {
    immediate: true,
    flush: 'sync',
  })

  return {
    isScreenOpen,
    isScreenOpeningDebounce: computed(() => isScreenOpening.value || quorScreenOpenStatusManage.isPending.value),
  }
}

export async function closeMirror({ device, quorScreenServer }: MobileDevice) {
  reportCardClick('closeMirror', device.deviceType)
  await quorScreenServer.close(device.mobileDeviceId ?? '')
}
