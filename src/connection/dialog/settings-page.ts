/** Opens a page of the settings from another window, such as the mirror window or a notification. */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { isWeb } from '@/base/common/build'
import { sleep } from '@/base/common/sleep'
import { EVENT_BUS_ENUM, eventBus, type SettingsPageLink } from '@/base/event-bus'
import { send } from '@/platform/channels'
import { useCommonStore } from '@/state/common-store'
import type { MobileDevice } from '../device/mobile-device'

/** Time for the main window to come to the front. */
const SHOWN_MS = 100

interface Options {
  /** Closing the dialog sends the main window back. */
  isFromMirror?: boolean
  /** The device whose settings are shown. */
  shown?: MobileDevice
}

/** Resolves when the dialog is open. The page itself may be loaded only now, so it finds its device in the store. */
export async function openSettingsPage(page?: SettingsPageLink, { isFromMirror = true, shown }: Options = {}) {
  if (isWeb) return
  if (shown) useCommonStore().SET_SELECT_DEVICE(shown.device)
  send(APP_MESSAGE_ENUM.SEND_MAINWINDOW_SHOW)
  await sleep(SHOWN_MS)
  eventBus.emit(EVENT_BUS_ENUM.OPEN_SETTING_DIALOG, isFromMirror)
  if (page) eventBus.emit(EVENT_BUS_ENUM.SWITCH_MENU_PAGE, page)
}
