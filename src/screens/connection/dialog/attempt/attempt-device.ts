/** The device that the pages of a connect attempt are about. */
import { computed } from 'vue'
import { deviceWord } from '@/connection/dialog/failure-prompts'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { DeviceType } from '@/protocol/common/vocabulary'
import { PageCommonInfoMixin } from '../../page-info'

export interface AttemptPageData {
  device?: DeviceRecord
  /** The failure and refusal pages call it so. */
  phone?: DeviceRecord
  failedReason?: string
  failedCode?: string
}

export function useAttemptDevice() {
  const { pageData, selectDeviceType } = PageCommonInfoMixin<AttemptPageData>()
  const device = computed(() => pageData.value.device ?? pageData.value.phone)
  /** Some records don't tell their type; the page was then opened for one. */
  const isPad = computed(() => (device.value?.deviceType ?? selectDeviceType.value) === DeviceType.PAD)
  const word = computed(() => deviceWord(isPad.value ? DeviceType.PAD : DeviceType.PHONE))
  return { pageData, selectDeviceType, device, isPad, word }
}
