/** What the device center reports of its use. */
import { useBusEvent } from '@/base/listeners'
import { useIntervalFn } from '@vueuse/core'
import { onMounted, watch } from 'vue'
import { sendTask } from '@/analytics/entry-points'
import {
  CONNECT_DATA_ANALYTICS_SINGLE_EVENT as EVENT,
  GAME_CONNECT_DATA_ANALYTICS_SINGLE_EVENT as GAME_EVENT,
} from '@/analytics/events'
import { sendGameTask } from '@/analytics/game-task'
import { EVENT_BUS_ENUM } from '@/base/event-bus'
import { DeviceType } from '@/protocol/common/vocabulary'
import { useCommonStore } from '@/state/common-store'
import { hasAccount } from '@/state/logged-in'

const DAY_MS = 24 * 60 * 60 * 1000
const SHOWN_MS = 500

/**
 * The login is looked up at the moment of sending, so a delayed call reports the state at that
 * time.
 */
export function reportShown() {
  sendTask({ eventId: hasAccount() ? EVENT.CONNECT_LOGINED_INDEX_SHOW : EVENT.CONNECT_UNLOGIN_INDEX_SHOW })
}

export function useCenterReports() {
  const store = useCommonStore()

  // Counts the listed devices by type; those that are neither phone nor pad are left out.
  function reportDevices() {
    const countOf = (type: DeviceType) => store.preConnectDevices.filter(({ deviceType }) => deviceType === type).length
    const params = { phone_num: countOf(DeviceType.PHONE), pad_num: countOf(DeviceType.PAD) }
    sendTask({ eventId: EVENT.CONNECT_DEVICE_LIST, params })
  }

  onMounted(() => setTimeout(reportShown, SHOWN_MS))
  // Reports once during setup, then once a day while the component lives.
  useIntervalFn(reportDevices, DAY_MS, { immediateCallback: true })
  useBusEvent(EVENT_BUS_ENUM.LOGIN, reportDevices)
  // Only a changed length is reported: a new list with as many entries as before sends nothing.
  watch(() => store.preConnectDevices.length, reportDevices)
}

/** Reported by the home page alone: the center can be there twice. */
export function useTwoDevicesReport() {
  const store = useCommonStore()
  // Without `immediate`, two devices that are connected before the page is set up are not reported
  // until the state changes again.
  watch(
    () => store.isDoubleDeviceConnected,
    (isDouble) => {
      if (!isDouble) return
      // `flatMap` removes one level of nesting and leaves the pairs whole for
      // `Object.fromEntries`. Two devices give the keys id1, uuid1, id2 and uuid2.
      const devices = store.currentShowDeviceList.flatMap(({ connectionId, device }, at) => [
        [`id${at + 1}`, connectionId],
        [`uuid${at + 1}`, device.vaid],
      ])
      sendGameTask({ eventId: GAME_EVENT.DOUBLE_DEVICE_CONNNECTED, params: Object.fromEntries(devices) })
    },
  )
}
