/** Opens the windows and the tray icon with which the program starts. */
import { openMainWindow } from '@/base/main/main-window'
import { shown } from '@/platform/main/shown'
import { getMenuTemplate } from '../menu'
import { initTray } from '../tray'
import { createWindow } from '../windows/main-window'
import * as notifications from '../windows/notification-windows'

const SMALL_WINDOWS_AFTER_MS = 200

export function openFirstWindows(): Promise<void> {
  const opened = openMainWindowAndTray()
  shown.menu = getMenuTemplate()
  setTimeout(notifications.createDisconnectPromptWindow, SMALL_WINDOWS_AFTER_MS)
  return opened
}

/** For a start that waited for a postponed update, and found nothing to install. */
export function openWindowsInPlaceOfUpdate() {
  void openMainWindowAndTray()
  setTimeout(() => {
    notifications.createPhoneSyncWindow()
    notifications.createPhoneLinkWindow()
    notifications.createDisconnectPromptWindow()
    notifications.createVireZuzaWindow()
  }, SMALL_WINDOWS_AFTER_MS)
}

function openMainWindowAndTray(): Promise<void> {
  const opened = createWindow()
  // The tray's program would slow the first screen down.
  openMainWindow()?.page.once('loaded', () => setTimeout(initTray, SMALL_WINDOWS_AFTER_MS))
  return opened
}
