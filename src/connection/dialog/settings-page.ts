/** Takes the user to a page of the settings from another window, be it the mirrored picture or a notice. */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { isWeb } from '@/base/common/build'
import { EVENT_BUS_ENUM, eventBus, type SettingsPageLink } from '@/base/event-bus'
import { send } from '@/platform/channels'

/** The main window is in front by then. */
const SHOWN_MS = 100

/** Resolves when the dialog shows the page. From the mirrored picture, the main window steps back when it closes. */
export async function openSettingsPage(page?: SettingsPageLink, isFromMirror = true) {
  if (isWeb) return
  send(APP_MESSAGE_ENUM.SEND_MAINWINDOW_SHOW)
  await new Promise((resolve) => setTimeout(resolve, SHOWN_MS))
  eventBus.emit(EVENT_BUS_ENUM.OPEN_SETTING_DIALOG, isFromMirror)
  if (page) eventBus.emit(EVENT_BUS_ENUM.SWITCH_MENU_PAGE, page)
}
