/**
 * `ConnectDeviceMixin`: connects a remembered device in the way in which it was connected last, and tells how its
 * connection stands. The device card is built on it.
 */
import { computed } from 'vue'
import { errorText } from '@/base/common/error-text'
import { isWeb } from '@/base/common/build'
import { t } from '@/base/texts'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { bleIdOf } from '@/connection/device/device-ids'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { deviceWord } from '@/connection/dialog/failure-prompts'
import { logFrom } from '@/connection/log'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE, CONNECT_STATE, DeviceType } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { checkWlan } from './check-wlan'
import { findLastWay } from './last-way'

const log = logFrom('ConnectFailed', 'reConnect')

export function ConnectDeviceMixin() {
  const store = useCommonStore()

  /** If the device is gone, opens the search; for a device connected by scan, the QR code. */
  async function startConnect(record: DeviceRecord) {
    const { deviceType, connectFlag } = record
    store.SET_SELECT_DEVICE_TYPE(deviceType ?? DeviceType.PHONE)
    if (!(await checkWlan(deviceType))) return
    try {
      const way = isWeb ? undefined : findLastWay(record)
      if (way) return void (await way.connect())
    } catch (error) {
      log(errorText(error))
    }
    if (connectFlag === CONNECT_MODE.SCAN) await ConnectionModal.showQRcodeScanModal({ deviceType })
    else {
      const reason = t('home.not-find-this-device', deviceWord(deviceType))
      await ConnectionModal.showPhoneScanModal({ deviceType, missing: bleIdOf(record) }, [], reason)
    }
  }

  function offDevice({ deviceType = DeviceType.PHONE, mobileDeviceId }: DeviceRecord) {
    MobileDeviceManager.getMobileDevice({ deviceType, mobileDeviceId })?.disconnect()
  }

  const isUnderWay = (state: CONNECT_STATE) => state === CONNECT_STATE.REQUEST || state === CONNECT_STATE.CONNECTING
  const isShowAutoConnectLoading = computed(() => store.isAutoConnect && isUnderWay(store.ui_connect_state))

  function getDeviceStatus(state: CONNECT_STATE): string {
    if (state === CONNECT_STATE.SUCCESS) return t('home.yi-lian-jie')
    return t(store.isAutoConnect && isUnderWay(state) ? 'home.lian-jie-zhong' : 'home.wei-lian-jie')
  }

  /** A device of the other type is being connected by itself: this one has to wait. */
  function autoConnectMsgTip({ deviceType }: DeviceRecord): boolean {
    const otherType = deviceType === DeviceType.PAD ? DeviceType.PHONE : DeviceType.PAD
    return isShowAutoConnectLoading.value && store.phoneReadytoConnect?.deviceType === otherType
  }

  return { checkWlan, startConnect, offDevice, getDeviceStatus, autoConnectMsgTip, isShowAutoConnectLoading }
}
