/** The addresses of the windows' pages. */
import { pageUrl } from '@/platform/main/windows'

const MAIN_PAGE = 'index.html'
const NOTIFICATION_PAGE = 'notification/index.html'

export const MODULE_URL_MAP: Record<string, string> = Object.fromEntries(
  ['note', 'calendar', 'album', 'welcome', 'connection'].map((name) => [name, pageUrl(MAIN_PAGE, name)]),
)

/**
 * A value is both the window's key in `__transparentWindows` and the name its page address is
 * built from, so changing one changes both.
 */
export enum NotificationWindow {
  PHONE_SYNC = 'phonesync',
  PHONE_LINK = 'phonelink',
  NOTE_SYNC = 'virezuza',
  DISCONNECT_PROMPT = 'disconnectprompt',
  CONNECT_DEVICE = 'connectdevice',
}

/**
 * Built from the enum, so a new member gets its entry by itself.
 */
export const NOTIFICATION_URL_MAP = Object.fromEntries(
  Object.values(NotificationWindow).map((name) => [name, pageUrl(NOTIFICATION_PAGE, name)]),
) as Record<NotificationWindow, string>
