/** The picture filter of the shown device: each change is stored for that device, and sent to its mirroring program. */
import { reactive, toRaw } from 'vue'
import { sendTask } from '@/analytics/entry-points'
import { COMMON_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { EVENT_BUS_ENUM } from '@/base/event-bus'
import { useBusEvent } from '@/base/listeners'
import { setStorageInfo } from '@/connection/device/device-settings'
import type { FilterChoice } from '@/data/common/stored-settings'
import { settleAcceleration } from '@/data/common/stored-switches'
import { defaultCustomFilterList, filterMessage, isFilterChoice, storedFilters, type Filters } from '@/mirror/filters'
import { APP_PROCESS_EVENT_NAME } from '@/protocol/common/helper-programs'
import { filterCode, reportSettingButton, Setting } from '../cast/reports'
import { delayed, SETTLE_MS } from '../delayed'
import { useShownDevice } from '../devices/shown-device'
import { filterSetReport } from './filter-report'

/** A dragged slider changes far more often than the mirroring program needs to hear. */
const SEND_AFTER_MS = 100

/** The sliders, as the usage reports name them. */
const REPORTED_SLIDERS = ['hue', 'saturation', 'contrast_ratio', 'brightness']

type FilterKind = 'commonFilters' | 'customFilters'

export function useFilterSettings() {
  /** Serves both switches: of two quick changes only the second counts. */
  const switchChange = delayed(SETTLE_MS)
  const sending = delayed(SEND_AFTER_MS)
  const { connectDeviceList, currentDevice, selectDevice } = useShownDevice({
    keepsTabs: true,
    beforeChange() {
      switchChange.flush()
      sending.flush()
    },
    show: updateFilterInfo,
  })
  const filters = reactive(readFilters())
  settleAcceleration()

  function updateFilterInfo() {
    Object.assign(filters, readFilters())
  }

  function readFilters(): Filters {
    const stored = storedFilters(currentDevice.value?.device.device_id)
    return currentDevice.value ? stored : { ...stored, commonFilters: false, customFilters: false }
  }

  function set<K extends keyof Filters>(key: K, value: Filters[K]) {
    filters[key] = value
    if (currentDevice.value) setStorageInfo(currentDevice.value.device.device_id, `${key}Storage`, value)
  }

  function sendFilters(reported?: [Setting, string | boolean]) {
    const device = currentDevice.value
    if (!device) return
    sending.run(() => {
      const message = filterMessage(toRaw(filters))
      device.quorScreenServer.sendMsg(APP_PROCESS_EVENT_NAME.ON_UPDATA_FILTERS_INFO, message)
      filterSetReport(message)
    })
    if (reported) reportSettingButton(...reported, device)
  }

  /** One filter on turns the other off. One off leaves the other as it is. */
  function changeAppInfo(kind: FilterKind, isOn: boolean) {
    filters[kind] = isOn
    switchChange.run(() => {
      if (!currentDevice.value) return
      sendTask({ eventId: EVENT.PC_SET_PAGE_BTN_CLICK, params: { sw_st: isOn ? '1' : '0' } })
      const isCommon = kind === 'commonFilters'
      set(kind, isOn)
      if (isOn) set(isCommon ? 'customFilters' : 'commonFilters', false)
      if (isOn && isCommon) filters.activeCommonFilter = readFilters().activeCommonFilter
      sendFilters([isCommon ? Setting.COMMON_FILTER : Setting.CUSTOM_FILTER, isOn])
    })
  }

  function commonFileterChange(filter: FilterChoice) {
    if (!filters.commonFilters) return
    set('activeCommonFilter', filter)
    sendFilters([Setting.COMMON_FILTER, filterCode(filter)])
  }

  function customValueChange(index: number, value: number) {
    if (!filters.customFilters) return
    const list = toRaw(filters).customFilterList
    set('customFilterList', list.with(index, { ...list[index]!, value }))
    sendFilters([Setting.CUSTOM_FILTER_VALUE, REPORTED_SLIDERS[index]!])
  }

  function resetCustomFilter() {
    if (!filters.customFilters) return
    set('customFilterList', defaultCustomFilterList())
    sendFilters()
  }

  // The user has chosen a filter in the mirror window. It is stored already, and the second event follows the first.
  useBusEvent(EVENT_BUS_ENUM.SET_FILTERS_SWITCH, ({ type, commonFilters }) => {
    filters.commonFilters = type === 'commonFilters'
    filters.customFilters = type === 'customFilters'
    if (filters.commonFilters && isFilterChoice(commonFilters)) filters.activeCommonFilter = commonFilters
    if (!filters.customFilters) filterSetReport(filterMessage(filters))
  })
  useBusEvent(EVENT_BUS_ENUM.SWITCH_DEVICE_PAGE, (device) => {
    selectDevice(device)
    if (filters.customFilters) filterSetReport(filterMessage(filters))
  })

  return {
    ...{ connectDeviceList, currentDevice, filters },
    ...{ selectDevice, changeAppInfo, commonFileterChange, customValueChange, resetCustomFilter },
  }
}
