/** The device that the pages of a connect attempt are about. */
import { computed } from 'vue'
import { deviceWord } from '@/connection/dialog/failure-prompts'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { DeviceType } from '@/protocol/common/vocabulary'
import { PageCommonInfoMixin } from '../../page-info'

export interface AttemptPageData {
  device?: DeviceRecord
  /** The name of this field on the failure and refusal pages. */
  phone?: DeviceRecord
  failedReason?: string
  failedCode?: string
}

export function useAttemptDevice() {
  const { pageData, selectDeviceType } = PageCommonInfoMixin<AttemptPageData>()
  const device = computed(() => pageData.value.device ?? pageData.value.phone)
  /** Some records have no type; then the type that the page was opened with applies. */
  const isPad = computed(() => (device.value?.deviceType ?? selectDeviceType.value) === DeviceType.PAD)
  const word = computed(() => deviceWord(isPad.value ? DeviceType.PAD : DeviceType.PHONE))
  return { pageData, selectDeviceType, device, isPad, word }
}
