/** Usage reports about the settings: one for each change, and the state of all of them when a device connects. */
import { GAME_CONNECT_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { isAnalyticsOn, sendGameTask } from '@/analytics/game-task'
import { Storage } from '@/base/common/storage'
import type { MobileDevice } from '@/connection/device/mobile-device'
import type { FilterChoice } from '@/data/common/stored-settings'
import { storedSwitch } from '@/data/common/stored-switches'
import { storedFilters } from '@/mirror/filters'
import { storedAudio, type AudioOutput } from '../audio/stored-audio'
import { getAppAudioList, type AudioApp } from './phone-calls'

/** The settings, as the reports name them. */
export enum Setting {
  /**
   * These values are sent as the report's `type`, so a changed number would file a setting's
   * reports under another one.
   */
  PRIVACY = 1,
  AUDIO_ROUTING = 2,
  AUTO_LAUNCH = 3,
  ACCELERATION = 4,
  ON_TOP = 5,
  ANALYTICS = 6,
  AUTO_NETWORK_CHECK = 7,
  NETWORK_INFO = 8,
  NETWORK_COMPATIBILITY = 9,
  NETWORK_CHECK = 10,
  COMMON_FILTER = 'filter_ord',
  CUSTOM_FILTER = 'filter_customize',
  CUSTOM_FILTER_VALUE = 'filter_customize_status',
  AUDIO_OUTPUT = 'audio_output',
  CAPTURED_APPS = 'sound_splitting',
}

/**
 * The event is fixed first, which gives two reporters that differ in nothing else.
 */
const reporter = (eventId: EVENT) => (type: Setting, status: string | boolean, about: MobileDevice | undefined) => {
  // A switch becomes '1' or '0', while text goes out as it is.
  const text = typeof status === 'string' ? status : String(Number(status))
  // Without a device the report is still sent, with `id` and `uuid` undefined.
  sendGameTask({ eventId, params: { type, status: text, id: about?.connectionId, uuid: about?.device.vaid } })
}

export const reportSettingButton = reporter(EVENT.BUTTON_CLICK)
/** @public */
export const reportSettingStatus = reporter(EVENT.BUTTON_STATUS_CHECK)

/** The classic filter came last, and is reported first. */
export const filterCode = ({ value }: FilterChoice) => (!value || value === '4' ? '2' : String(Number(value) + 3))
/**
 * COMPUTER '0' becomes '1', PHONE '2' and BOTH '3'.
 */
export const outputCode = (output: AudioOutput) => String(Number(output) + 1)
/**
 * The digit tells whether the app is captured, the reverse of `mute`: a muted app gives `pkg:0`,
 * another one `pkg:1`. No apps give an empty text.
 */
export const captureList = (apps: AudioApp[]) => apps.map(({ pkg, mute }) => `${pkg}:${mute ? 0 : 1}`).join(',')

export async function reportConnect(connected: MobileDevice) {
  const report = (type: Setting, status: string | boolean) => reportSettingStatus(type, status, connected)
  // Read by the id of the device that connected, which need not be the one the settings show.
  const { no_audio, audioSplitter } = storedAudio(connected.device.device_id)
  const filters = storedFilters(connected.device.device_id)

  report(Setting.PRIVACY, storedSwitch('mirrorPrivacyProtect'))
  report(Setting.AUDIO_ROUTING, audioSplitter)
  report(Setting.AUTO_LAUNCH, storedSwitch('autoChangeReport'))
  // Only the number 1 counts as on; the comparison converts nothing.
  report(Setting.ACCELERATION, Storage.getItem('openHardwareAcceleration') === 1)
  // Turned into text first, so that a missing value is no error: it becomes a word without a 1,
  // and is reported as off.
  report(Setting.ON_TOP, String(Storage.getItem('top_mirror_window')).includes('1'))
  report(Setting.ANALYTICS, isAnalyticsOn())
  report(Setting.AUTO_NETWORK_CHECK, storedSwitch('isAutoNetworkCheck'))
  report(Setting.NETWORK_INFO, storedSwitch('showInternetInfo'))
  report(Setting.NETWORK_COMPATIBILITY, storedSwitch('networkCompatibility'))
  report(Setting.COMMON_FILTER, filters.commonFilters)
  // A filter that is on gives two reports of the same type: '1' for the switch, then the code of
  // the choice. A stored '1' is sent as '4', and a stored '4' as '2'.
  if (filters.commonFilters) report(Setting.COMMON_FILTER, filterCode(filters.activeCommonFilter))
  report(Setting.CUSTOM_FILTER, filters.customFilters)
  // Sent only while the custom filter is on, so its status is '1' each time.
  if (filters.customFilters) report(Setting.CUSTOM_FILTER_VALUE, true)
  report(Setting.AUDIO_OUTPUT, outputCode(no_audio))
  // Comes last because it waits for the phone: the reports above are out by then, whatever the
  // answer. A failed request is reported like a phone without apps.
  report(Setting.CAPTURED_APPS, captureList(await getAppAudioList()))
}
