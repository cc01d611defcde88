/** The sound of the shown device: where it plays, and which of its apps are captured. */
import { computed, reactive, ref } from 'vue'
import { sendTask } from '@/analytics/entry-points'
import { COMMON_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { Storage } from '@/base/common/storage'
import { EVENT_BUS_ENUM } from '@/base/event-bus'
import { useBusEvent } from '@/base/listeners'
import type { TextKey } from '@/base/texts'
import { setStorageInfo } from '@/connection/device/device-settings'
import { settleAcceleration } from '@/data/common/stored-switches'
import { getAppAudioList, updateAppAudioList, type AudioApp } from '../cast/phone-calls'
import { captureList, outputCode, reportSettingButton, Setting } from '../cast/reports'
import { delayed, SETTLE_MS } from '../delayed'
import { useShownDevice } from '../devices/shown-device'
import { AudioOutput, storedAudio } from './stored-audio'

/**
 * Keeps a reactive copy of the shown device's stored sound settings, together with the list of its
 * apps. A change of output or routing shows in the copy at once, while storing, sending and
 * reporting wait in a delayed run. When another device is shown, the waiting runs are flushed
 * first, and then the copy is read anew and the apps are loaded if routing is on.
 */
export function useAudioSettings() {
  const audio = reactive(storedAudio(undefined))
  const audioSplitterTip = computed<TextKey>(() =>
    audio.audioSplitter ? 'config.choose-sound-branch' : 'config.default-choose-sound-branch',
  )
  const appList = ref<AudioApp[]>([])
  // Each control has a delay of its own, so a waiting output change and a waiting routing change
  // are kept apart.
  const outputChange = delayed(SETTLE_MS)
  const routingChange = delayed(SETTLE_MS)

  // Before the choice of the device listens: when the shown device has gone, the next one's apps are loaded.
  useBusEvent(EVENT_BUS_ENUM.DEVICE_DISCONNECT, () => (appList.value = []))
  const { askCurrent, ...devices } = useShownDevice({
    // The delayed runs read `currentDevice` when they run, not when the user clicked. Left
    // waiting, they would store the old device's choice under the next one's id.
    beforeChange() {
      outputChange.flush()
      routingChange.flush()
    },
    show: updateAudioInfo,
  })
  const { currentDevice } = devices

  // The arrow drops the event's arguments, which would otherwise arrive as `isReported`.
  useBusEvent([EVENT_BUS_ENUM.DEVICE_CONNECT, EVENT_BUS_ENUM.UPDATE_AUDIO_APP], () => getAppList())
  useBusEvent(EVENT_BUS_ENUM.SET_AUDIO_INFO, (device) => device && devices.selectDevice(device))
  settleAcceleration()
  // Comes after `useShownDevice` has returned, since it reads `currentDevice`.
  updateAudioInfo()

  function updateAudioInfo() {
    Object.assign(audio, storedAudio(currentDevice.value?.device.device_id))
    // Emptied first, so that the previous device's apps don't stay while the request runs or when
    // routing is off.
    appList.value = []
    if (audio.audioSplitter) void getAppList()
  }

  async function getAppList(isReported = false) {
    const apps = await askCurrent(getAppAudioList)
    // A failed request gives an empty list, which passes this check and empties the shown one.
    if (!apps) return
    appList.value = apps
    if (isReported) reportSettingButton(Setting.CAPTURED_APPS, captureList(apps), currentDevice.value)
  }

  function changeOutput(output: AudioOutput) {
    audio.no_audio = output
    outputChange.run(() => {
      const device = currentDevice.value
      // BOTH counts as 'phone' here; the report below tells all three apart.
      const sw_st = output === AudioOutput.COMPUTER ? 'pc' : 'phone'
      sendTask({ eventId: EVENT.PC_SET_PAGE_BTN_CLICK, params: { sw_name: '7', sw_st } })
      // `storedAudio` reads only the last character back: `no_audio:2` gives '2', which is BOTH.
      if (device) setStorageInfo(device.device.device_id, 'no_audioStorage', `no_audio:${output}`)
      // A program that starts later is given the stored value.
      if (device?.quorScreenServer.runningStatus === 'STARTED') device.quorScreenServer.sendMsg('no_audio', output)
      reportSettingButton(Setting.AUDIO_OUTPUT, outputCode(output), device)
    })
  }

  function changeRouting(isOn: boolean) {
    audio.audioSplitter = isOn
    routingChange.run(() => {
      const device = currentDevice.value
      sendTask({ eventId: EVENT.PC_SET_PAGE_BTN_CLICK, params: { sw_st: isOn ? '1' : '0' } })
      if (device) setStorageInfo(device.device.device_id, 'audioSplitterStorage', isOn)
      // That routing is on the phone learns with the first app's change.
      if (!isOn) {
        Storage.setItem('audioSplitter', 0)
        appList.value = []
        void askCurrent(() => updateAppAudioList({ appName: '', mute: true }, false))
      }
      // Waits for the phone, so the report of the captured apps follows the routing report below.
      void getAppList(true)
      reportSettingButton(Setting.AUDIO_ROUTING, isOn, device)
    })
  }

  /** The box keeps its new position whatever the phone answers. */
  function checkAppChange(app: AudioApp) {
    // Flipped before the request, which carries the new value.
    app.mute = !app.mute
    void askCurrent(() => updateAppAudioList(app, audio.audioSplitter))
  }

  return { ...devices, audio, audioSplitterTip, appList, changeOutput, changeRouting, checkAppChange }
}
