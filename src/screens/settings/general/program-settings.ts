/** The general page's settings about the program itself: its start, its closing, and usage reports. */
import '../common/channels'
import { ref, watch } from 'vue'
import { sendTask } from '@/analytics/entry-points'
import { COMMON_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { isAnalyticsOn } from '@/analytics/game-task'
import { CloseMode } from '@/base/common/app-vocabulary'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { Storage } from '@/base/common/storage'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { useBusEvent } from '@/base/listeners'
import { setAutoStart } from '@/base/system-calls'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { oneOf } from '@/data/common/stored-switches'
import { send } from '@/platform/channels'
import { failureText } from '@/state/account-api'
import { useCommonStore } from '@/state/common-store'
import { reportSettingButton, Setting } from '../cast/reports'
import { delayed } from '../delayed'

const AUTO_START_SETTLE_MS = 500

export function useProgramSettings() {
  const store = useCommonStore()
  const autoStart = ref(false)
  const logOutMode = ref(CloseMode.HIDE)
  const switchReportStatus = ref(isAnalyticsOn())
  const autoStartChange = delayed(AUTO_START_SETTLE_MS)

  // A close mode in `Storage` goes before the configured one. Of the configured values, '1' gives
  // QUIT, while '0' and a missing value, which becomes NaN, give HIDE.
  function load() {
    commonLog(`setting common close info:${store.appInfo.logOutMode}`)
    autoStart.value = Boolean(store.loginItem)
    const configured = Number(store.appInfo.logOutMode) ? CloseMode.QUIT : CloseMode.HIDE
    logOutMode.value = asCloseMode(Storage.getItem('closeMode')) ?? configured
  }
  // Runs once at setup, which replaces the initial values above, and again whenever `openId`
  // changes.
  watch(() => store.appInfo.openId, load, { immediate: true })
  useBusEvent(EVENT_BUS_ENUM.CHANGE_SETTING_CLOSE_MODE, (mode) => {
    // An unknown mode leaves the shown one as it is.
    logOutMode.value = asCloseMode(mode) ?? logOutMode.value
  })

  // The report goes out at every flip, but saving and the system call wait for 500 ms of rest and
  // then use only the last value.
  function changeAutoStart(isOn: boolean) {
    autoStart.value = isOn
    reportSettingButton(Setting.AUTO_LAUNCH, isOn, MobileDeviceManager.getConnectMobileDevice())
    autoStartChange.run(() => {
      // Not awaited: a failed save is logged, and the steps below go on without it.
      store
        .changeSettings({ autoStartOn: Number(isOn) })
        .catch((error) => commonLog(`autoStartOn was not saved: ${failureText(error)}`, 'error'))
      // In the web version the change ends with the saved setting; the login item belongs to the
      // desktop program.
      if (isWeb) return
      store.SET_LOGIN_ITEM(isOn)
      setAutoStart(Number(isOn))
      sendTask({ eventId: EVENT.PC_SET_PAGE_CLICK, params: { sw_name: '1', sw_st: isOn ? '1' : '0' } })
      Storage.setItem('autoChangeReport', isOn)
    })
  }

  // Stored first, so a later `load` finds the user's choice, and then announced to whoever listens
  // for the main panel's close mode.
  function changeCloseMode(mode: CloseMode) {
    logOutMode.value = mode
    Storage.setItem('closeMode', mode)
    eventBus.emit(EVENT_BUS_ENUM.CHANGE_MAIN_PANEL_CLOSE_MODE, mode)
  }

  function changeReportStatus(isOn: boolean) {
    switchReportStatus.value = isOn
    // Switching off is sent as an event before the new state is stored and passed on, while
    // reporting still counts as on. Switching on sends no such event; the report at the end covers
    // both directions.
    if (!isOn) sendTask({ eventId: EVENT.PC_SET_PAGE_CLICK, params: { sw_name: '2', sw_st: '0' } })
    Storage.setItem('reportGameSwitch', isOn ? 1 : 0)
    send('settings/saveReportSwitch', isOn)
    reportSettingButton(Setting.ANALYTICS, isOn, MobileDeviceManager.getConnectMobileDevice())
  }

  return { autoStart, logOutMode, switchReportStatus, changeAutoStart, changeCloseMode, changeReportStatus }
}

/**
 * Anything that isn't a close mode gives no value, so that callers can put their own fallback
 * behind `??`.
 */
const asCloseMode = (value: unknown) => oneOf(Object.values(CloseMode), value)
