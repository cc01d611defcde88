/** Opens a page of the settings from another window, such as the mirror window or a notification. */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { isWeb } from '@/base/common/build'
import { sleep } from '@/base/common/sleep'
import { EVENT_BUS_ENUM, eventBus, type SettingsPageLink } from '@/base/event-bus'
import { send } from '@/platform/channels'

/** Time for the main window to come to the front. */
const SHOWN_MS = 100

/** Resolves when the dialog shows the page. If opened from the mirror window, closing it sends the main window back. */
export async function openSettingsPage(page?: SettingsPageLink, isFromMirror = true) {
  if (isWeb) return
  send(APP_MESSAGE_ENUM.SEND_MAINWINDOW_SHOW)
  await sleep(SHOWN_MS)
  eventBus.emit(EVENT_BUS_ENUM.OPEN_SETTING_DIALOG, isFromMirror)
  if (page) eventBus.emit(EVENT_BUS_ENUM.SWITCH_MENU_PAGE, page)
}
