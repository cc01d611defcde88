/** `PageCommonInfoMixin`: what a page of the connection dialog is told: its data, and the type of device it is about. */
import { computed } from 'vue'
import type { CommonInfo } from '@/connection/dialog/connection-modal'
import { deviceWord } from '@/connection/dialog/failure-prompts'
import { logFrom } from '@/connection/log'
import { DeviceType } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'

const log = logFrom('PageCommonInfoMixin')

/** The values follow the store: a page stays when it is opened again with other data. */
export function PageCommonInfoMixin<Data extends object = object>() {
  const store = useCommonStore()
  const pageData = computed(() => store.connectionModal.data as Partial<Data> & { commonInfo?: CommonInfo })
  const pageCommonInfo = computed(() => pageData.value.commonInfo ?? missing('commonInfo', {} as CommonInfo))
  const selectDeviceType = computed(() => pageCommonInfo.value.deviceType ?? missing('deviceType', DeviceType.PHONE))
  /** "Phone" or "Tablet", for the page's texts. */
  const device = computed(() => deviceWord(selectDeviceType.value))
  /** For pictures, and for texts that come in two forms. */
  const kind = computed(() => (selectDeviceType.value === DeviceType.PAD ? 'pad' : 'phone'))
  return { pageData, pageCommonInfo, selectDeviceType, device, kind }
}

function missing<T>(name: string, standIn: T): T {
  log(`no ${name}`)
  return standIn
}
