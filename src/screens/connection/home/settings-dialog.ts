/** When the settings dialog is open, and where closing it leads. */
import { onScopeDispose, ref } from 'vue'
import '@/base/common/window-bridge'
import { hybridBridge } from '@/base/bridge'
import { isWeb } from '@/base/common/build'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { getISMainWindow } from '@/base/page'

/** In ms: lets the dialog close before the window is hidden. */
const STEP_BACK = 10

export function useSettingsDialog() {
  const showSetupDialog = ref(false)
  /** Set when the user came from the mirror window, to which closing the dialog returns. */
  let fromMirrorScreen = false

  function openSetUpDialog() {
    // In the web build the page's header holds the dialog.
    if (isWeb) eventBus.emit(EVENT_BUS_ENUM.OPEN_SETUP_DIALOG)
    else showSetupDialog.value = true
    eventBus.emit(EVENT_BUS_ENUM.HAS_UPDATE_READOT)
    eventBus.emit(EVENT_BUS_ENUM.APP_UPDATE_MESSAGES, true)
    eventBus.emit(EVENT_BUS_ENUM.LISTEN_QUESTION_INFO)
  }

  function onClose() {
    showSetupDialog.value = false
    setTimeout(() => {
      if (fromMirrorScreen) hybridBridge('minimizeWindow', { isMainWindow: getISMainWindow(), closeAll: false })
      fromMirrorScreen = false
    }, STEP_BACK)
  }

  const subscriptions = [
    eventBus.on(EVENT_BUS_ENUM.OPEN_SETTING_DIALOG, (isFromMirror = true) => {
      fromMirrorScreen = isFromMirror
      openSetUpDialog()
    }),
    eventBus.on(EVENT_BUS_ENUM.DEVICE_DISCONNECT, () => (fromMirrorScreen = false)),
  ]
  onScopeDispose(() => subscriptions.forEach((stop) => stop()))

  return { showSetupDialog, openSetUpDialog, onClose }
}
