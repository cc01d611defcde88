/** Sizes of the program's windows, and the addresses of their pages. */
import { pageUrl } from '@/platform/main/windows'

export const EXPAND_WIDTH = 68
/** The main window's content. */
export const CONTENT_SIZE = { width: 872, height: 800 }
export const DEFAULT_SIZE = { WIDTH: 800, HEIGHT: 720 }
export const MIN_SIZE = { WIDTH: CONTENT_SIZE.width + EXPAND_WIDTH, HEIGHT: 720 }
/** The main window collapsed to its left bar, folded and expanded. */
export const MIN_LIFTBAR_WIDTH = 80
export const MAX_LIFTBAR_WIDTH = 148

const MAIN_PAGE = 'index.html'
const NOTIFICATION_PAGE = 'notification/index.html'

export const MODULE_URL_MAP: Record<string, string> = Object.fromEntries(
  ['note', 'calendar', 'album', 'welcome', 'connection'].map((name) => [name, pageUrl(MAIN_PAGE, name)]),
)

export enum NotificationWindow {
  PHONE_SYNC = 'phonesync',
  PHONE_LINK = 'phonelink',
  NOTE_SYNC = 'virezuza',
  DISCONNECT_PROMPT = 'disconnectprompt',
}

export const NOTIFICATION_URL_MAP = Object.fromEntries(
  Object.values(NotificationWindow).map((name) => [name, pageUrl(NOTIFICATION_PAGE, name)]),
) as Record<NotificationWindow, string>
