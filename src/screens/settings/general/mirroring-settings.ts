/** The general page's settings about mirroring. Each holds for all devices. */
import { reactive, ref } from 'vue'
import { sendTask } from '@/analytics/entry-points'
import { COMMON_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { commonLog } from '@/base/common/log'
import { Storage } from '@/base/common/storage'
import { EVENT_BUS_ENUM } from '@/base/event-bus'
import { useBusEvent } from '@/base/listeners'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { settleAcceleration, storedEncodingMode, storedSwitch, type EncodingMode } from '@/data/common/stored-switches'
import { APP_PROCESS_EVENT_NAME } from '@/protocol/common/helper-programs'
import { sendPrivacyProtectState } from '../cast/phone-calls'
import { reportSettingButton, Setting } from '../cast/reports'
import { delayed, SETTLE_MS } from '../delayed'

/**
 * Takes the connected device at the time of the report, which for a delayed change may differ from
 * the one at the click.
 */
function report(setting: Setting, status: boolean) {
  reportSettingButton(setting, status, MobileDeviceManager.getConnectMobileDevice())
}

/**
 * `tellOfRestart` shows the notice if one is due. Its false means that the change is to be stored
 * but not reported.
 */
export function useMirroringSettings(tellOfRestart: () => boolean) {
  const openAcceleration = ref(settleAcceleration())
  const encodingMode = ref(storedEncodingMode())
  const switches = reactive({
    mirrorPrivacyProtect: storedSwitch('mirrorPrivacyProtect'),
    isAutoNetworkCheck: storedSwitch('isAutoNetworkCheck'),
    showInternetInfo: storedSwitch('showInternetInfo'),
    networkCompatibility: storedSwitch('networkCompatibility'),
  })
  // Shared by all changes of this one switch: on, off and on again within 300 ms each stores and
  // reports only the last.
  const accelerationChange = delayed(SETTLE_MS)
  commonLog(`[pcScreen] created openHardwareAcceleration: ${Number(openAcceleration.value)}`)

  useBusEvent([EVENT_BUS_ENUM.LOGIN, EVENT_BUS_ENUM.LOGOUT], () => (encodingMode.value = storedEncodingMode()))
  // This listener and the next only move the switch on the page. They store and report nothing,
  // unlike the change methods below.
  useBusEvent(EVENT_BUS_ENUM.SET_GPU_ACC_SWITCH, (value) => (openAcceleration.value = value === 1))
  useBusEvent(EVENT_BUS_ENUM.SET_PRIVACY_PROTECTION, (isOn) => (switches.mirrorPrivacyProtect = isOn))

  // `loggedAs` matters only for the log, where some switches go by another name than their
  // `Storage` key.
  function setSwitch(key: keyof typeof switches, isOn: boolean, loggedAs: string = key) {
    commonLog(`change ${loggedAs} button:${isOn}`)
    switches[key] = isOn
    Storage.setItem(key, isOn)
  }

  return {
    openAcceleration,
    encodingMode,
    switches,

    // The switch moves at once, the rest waits until it has settled. The value is stored as 1 or
    // 0, not as a boolean like the other switches, and before the notice, so it is kept even when
    // the early return skips both reports.
    changeAcceleration(isOn: boolean) {
      openAcceleration.value = isOn
      accelerationChange.run(() => {
        commonLog(`[pcScreen] set openHardwareAcceleration: ${isOn}`)
        Storage.setItem('openHardwareAcceleration', Number(isOn))
        if (!tellOfRestart()) return
        sendTask({ eventId: EVENT.PC_CHANGE_HARD_DECODING, params: { state: isOn ? '1' : '0' } })
        report(Setting.ACCELERATION, isOn)
      })
    },

    // This change isn't reported, so the answer of `tellOfRestart` has no use here.
    changeEncodingMode(mode: EncodingMode) {
      encodingMode.value = mode
      Storage.setItem('encodingMode', mode)
      commonLog(`[pcScreen] set encodingMode: ${mode}`)
      tellOfRestart()
    },

    // `sendPrivacyProtectState` is given no state, so the new one is stored before the call. The
    // report doesn't wait for the sending to end.
    changePrivacy(isOn: boolean) {
      setSwitch('mirrorPrivacyProtect', isOn, 'privacyProtect')
      void sendPrivacyProtectState()
      report(Setting.PRIVACY, isOn)
    },

    changeAutoNetworkCheck(isOn: boolean) {
      setSwitch('isAutoNetworkCheck', isOn, 'autoNetworkCheck')
      report(Setting.AUTO_NETWORK_CHECK, isOn)
    },

    // Running programs are told directly, so no restart notice is needed. They get 1 or 0, while
    // `Storage` holds the boolean.
    changeInternetInfo(isOn: boolean) {
      setSwitch('showInternetInfo', isOn)
      for (const { quorScreenServer } of MobileDeviceManager.getConnectDeviceList()) {
        quorScreenServer.sendMsg(APP_PROCESS_EVENT_NAME.SEND_SHOW_INTERNET_INFO, { showInternetInfo: Number(isOn) })
      }
      report(Setting.NETWORK_INFO, isOn)
    },

    changeNetworkCompatibility(isOn: boolean) {
      setSwitch('networkCompatibility', isOn)
      // With a program running, a second change within the notice's two seconds is stored but not
      // reported.
      if (tellOfRestart()) report(Setting.NETWORK_COMPATIBILITY, isOn)
    },
  }
}

/** Has every device's mirroring program test its network. */
export function startNetworkCheck() {
  const devices = MobileDeviceManager.getAllDevices()
  // Without a device nothing is logged, sent or reported. With several, each program gets its
  // message, but the check is reported once.
  if (!devices.length) return
  commonLog('start networkCheck')
  for (const { quorScreenServer } of devices) {
    quorScreenServer.sendMsg(APP_PROCESS_EVENT_NAME.SEND_START_NETWORK_CHECK, { startNetworkCheck: true })
  }
  report(Setting.NETWORK_CHECK, true)
}
