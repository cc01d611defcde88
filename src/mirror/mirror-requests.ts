/** Serves what the mirroring program of a device asks for: settings to be told or kept, a restart, a settings page. */
import type { FilterChoice } from '@/data/common/stored-settings'
import { errorText } from '@/base/common/error-text'
import { Storage } from '@/base/common/storage'
import { EVENT_BUS_ENUM, eventBus, type SettingsPageLink } from '@/base/event-bus'
import { t } from '@/base/texts'
import { storedSwitch } from '@/data/common/stored-switches'
import { APP_PROCESS_EVENT_NAME } from '@/protocol/common/helper-programs'
import { useCommonStore } from '@/state/common-store'
import { MobileDeviceManager, sendMsgToScreenServer } from '@/connection/device/device-registry'
import { setStorageInfo } from '@/connection/device/device-settings'
import { logFrom } from '@/connection/log'
import type { MobileDevice } from '@/connection/device/mobile-device'
import { openSettingsPage } from '@/connection/dialog/settings-page'
import { filterMessage, storedFilters } from './filters'

/** The phone's grant opens the mirroring program again this long after it has closed. */
const RESTART_MS = 800

/**
 * The page opened once custom filters are chosen, so that the user can set them up.
 */
const MIRROR_SETTINGS: SettingsPageLink = { name: 'config.cast-settings', key: 'pcScreen', pcNumber: 1 }
const COMMON_SETTINGS: SettingsPageLink = { name: 'config.common-settings', key: 'common', pcNumber: 2 }

/** A request's payload is a record with the device's id in it. */
interface Payload {
  /**
   * Matches `device.device_id`, not the `mobileDeviceId` that `restartScreen` passes to `close`.
   * It also keys the settings that are stored per device.
   */
  deviceId: string
}

/**
 * `type` decides which filter counts: `commonFilters` is stored only when `type` has the same
 * name. Listeners on the event bus get the whole record either way.
 */
export interface FilterSwitch extends Payload {
  type: 'commonFilters' | 'customFilters' | 'noFilters'
  commonFilters: FilterChoice
  customFilters?: unknown
}

/** Serves the device's requests until the returned function is called. */
export function serveMirrorRequests(mobileDevice: MobileDevice): () => void {
  const { quorScreenServer } = mobileDevice
  // The restart is subscribed apart from `handlers` because it acts on this very `mobileDevice`,
  // while the others find their device by the id in the payload.
  const subscriptions = [
    quorScreenServer.on('screen_restart', (text) => void restartScreen(mobileDevice, text)),
    ...Object.entries(handlers).map(([name, handle]) => quorScreenServer.on(name, handle)),
  ]
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe()
  }
}

/**
 * Keyed by message name. `requestHightlightPlaybackInfo` stands here bare because it wraps itself
 * in `withPayload`; wrapping it again would hand it a record where it expects text.
 */
const handlers: Record<string, (text: string) => void> = {
  set_filter_switch: withPayload(setFilterSwitch),
  set_privacy_protection: withPayload(setPrivacyProtection),
  get_highlight_playback_info: requestHightlightPlaybackInfo,
  request_image_filter: withPayload(requestImageFilter),
  get_screen_record_dir: withPayload(requestScreenRecordDir),
  get_mirror_privacy_protect: withPayload(getMirrorPrivacyProtect),
  get_auto_network_check: withPayload(getAutoNetworkCheck),
  popup_setting_page: withPayload(openSetting),
  audio_setting_screen: withPayload(audioSettingScreen),
}

/** A payload that isn't JSON is logged and gets no answer. */
function withPayload<P extends Payload>(handle: (payload: P) => void) {
  return (text: string) => {
    try {
      // The cast checks nothing, so a handler may meet absent fields. What it throws synchronously
      // is logged below under its name; errors from its timers or from promises it doesn't await
      // don't get here.
      handle(JSON.parse(text) as P)
    } catch (error) {
      logFrom('MobileDevice', handle.name)(errorText(error))
    }
  }
}

/**
 * Stores the graphics setting that may come along, then closes the program and has it opened
 * again. The two steps fail separately: an unreadable payload is logged, and the restart still
 * goes on.
 */
async function restartScreen(mobileDevice: MobileDevice, text: string) {
  const log = logFrom('MobileDevice', 'restartScreen')
  try {
    const { GpuAcc } = JSON.parse(text) as { GpuAcc?: number | string }
    if (GpuAcc !== undefined) {
      // The value may come as text, so "1" and 1 are both kept and announced as the number 1.
      Storage.setItem('openHardwareAcceleration', Number(GpuAcc))
      eventBus.emit(EVENT_BUS_ENUM.SET_GPU_ACC_SWITCH, Number(GpuAcc))
    }
  } catch (error) {
    log(errorText(error))
  }
  // A stopped program isn't started by this request. A start still waiting for its delay counts as
  // stopped too, and goes ahead undisturbed.
  if (mobileDevice.quorScreenServer.runningStatus === 'STOPPED') return
  try {
    // Awaited so that the delay counts from the end of the old program. If closing fails, no new
    // start is scheduled.
    await mobileDevice.quorScreenServer.close(mobileDevice.device.mobileDeviceId ?? '')
    setTimeout(mobileDevice.quorScreenCheckAuthority, RESTART_MS)
  } catch (error) {
    log(errorText(error))
  }
}

function setFilterSwitch(payload: FilterSwitch) {
  const { type, deviceId, commonFilters } = payload
  // Both switches are written on each call, so they can't both be on: 'customFilters' gives true
  // and false, and 'noFilters' turns both off.
  setStorageInfo(deviceId, 'customFiltersStorage', type === 'customFilters')
  setStorageInfo(deviceId, 'commonFiltersStorage', type === 'commonFilters')
  // The other types leave the last chosen common filter in storage untouched.
  if (type === 'commonFilters') setStorageInfo(deviceId, 'activeCommonFilterStorage', commonFilters)
  if (type === 'customFilters') void openSettingsPage(MIRROR_SETTINGS, { shown: findDevice(deviceId) })
  // The listeners run after this handler has returned, with the settings already stored. The
  // device is looked up again then, since it may have gone in the meantime.
  setTimeout(() => {
    eventBus.emit(EVENT_BUS_ENUM.SET_FILTERS_SWITCH, payload)
    eventBus.emit(EVENT_BUS_ENUM.SWITCH_DEVICE_PAGE, findDevice(deviceId))
  })
}

function requestImageFilter({ deviceId }: Payload) {
  const answer = filterMessage(storedFilters(deviceId))
  sendMsgToScreenServer(deviceId, APP_PROCESS_EVENT_NAME.ON_UPDATA_FILTERS_INFO, answer)
}

function audioSettingScreen({ deviceId, value }: Payload & { value?: unknown }) {
  // Kept per device as 'no_audio:1' for the value 1. `getScreenWsDadta` listens to the same
  // message and keeps the value under a key that all devices share.
  setStorageInfo(deviceId, 'no_audioStorage', `no_audio:${value}`)
  setTimeout(() => eventBus.emit(EVENT_BUS_ENUM.SET_AUDIO_INFO, findDevice(deviceId)))
}

function setPrivacyProtection({ isOpen }: Payload & { isOpen: unknown }) {
  // The program may write 0 and 1, and only a boolean counts as a stored switch.
  const isOn = Boolean(isOpen)
  // One setting for all devices, whichever of them asked. `getMirrorPrivacyProtect` reads it back
  // under this key.
  Storage.setItem('mirrorPrivacyProtect', isOn)
  eventBus.emit(EVENT_BUS_ENUM.SET_PRIVACY_PROTECTION, isOn)
}

function requestScreenRecordDir({ deviceId }: Payload) {
  const dir = useCommonStore().getScreenRecordDir
  sendMsgToScreenServer(deviceId, APP_PROCESS_EVENT_NAME.SEND_SCREEN_RECORD_DIR, { dir })
}

/** Also called by the settings pages, when the settings of the highlight playback have changed. */
export function requestHightlightPlaybackInfo(text: string) {
  // Wraps the handler and runs it at once, so the settings pages pass the same JSON text as the
  // program, such as '{"deviceId":"a"}', and bad text is logged here as well.
  withPayload(({ deviceId }) => {
    // Undefined as long as nothing is stored under the key; the answer then falls back to the
    // texts made with 15 and 5.
    const labelOf = (key: 'highLightPlaybackTime' | 'highLightPlaybackLimit') => Storage.getItem(key)?.label
    sendMsgToScreenServer(deviceId, APP_PROCESS_EVENT_NAME.SEND_HIGHLIGHT_PLAYBACK_INFO, {
      saveVideoSwitch: storedSwitch('saveVideoSwitch'),
      dir: useCommonStore().getHighLightPlaybackDir,
      highLightPlaybackTime: labelOf('highLightPlaybackTime') ?? t('config.count-miao', 15),
      highLightPlaybackLimit: labelOf('highLightPlaybackLimit') ?? t('config.count-ge', 5),
    })
  })(text)
}

function getMirrorPrivacyProtect({ deviceId }: Payload) {
  const mirrorPrivacyProtect = storedSwitch('mirrorPrivacyProtect')
  sendMsgToScreenServer(deviceId, APP_PROCESS_EVENT_NAME.SEND_MIRROR_PRIVACY_PROTECT, { mirrorPrivacyProtect })
}

function getAutoNetworkCheck({ deviceId }: Payload) {
  const isAutoNetworkCheck = storedSwitch('isAutoNetworkCheck')
  sendMsgToScreenServer(deviceId, APP_PROCESS_EVENT_NAME.SEND_AUTO_NETWORK_CHECK, { isAutoNetworkCheck })
}

function openSetting({ deviceId, url }: Payload & { url?: string }) {
  // Only this exact address leads to the common settings. Any other, or none, leaves the choice of
  // page to `openSettingsPage`.
  void openSettingsPage(url === 'settings://network' ? COMMON_SETTINGS : undefined, { shown: findDevice(deviceId) })
}

const findDevice = (deviceId: string) =>
  MobileDeviceManager.getConnectDeviceList().find(({ device }) => device.device_id === deviceId)

/**
 * Adds to the bus's own interface, so the compiler checks the arguments of the `emit` calls above.
 * It has no effect at run time.
 */
declare module '@/base/event-bus' {
  interface BusEvents {
    [EVENT_BUS_ENUM.SET_FILTERS_SWITCH]: (filters: FilterSwitch) => void
    /** The argument is undefined when the device has gone. */
    [EVENT_BUS_ENUM.SWITCH_DEVICE_PAGE]: (mobileDevice?: MobileDevice) => void
    [EVENT_BUS_ENUM.SET_AUDIO_INFO]: (mobileDevice?: MobileDevice) => void
    [EVENT_BUS_ENUM.SET_PRIVACY_PROTECTION]: (isOpen: boolean) => void
  }
}
