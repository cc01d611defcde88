/** The main window as the services use it. It is set each time its page is mounted. */
import type { PageHandle } from '@/platform/main/channels'
import type { AppWindow } from '@/platform/main/windows'
import { relayWindowEvents } from './window-events'

/** How long the raised window stays above all others: long enough for the system to bring it forward. */
const ON_TOP_MS = 100

type ServedWindow = Pick<
  AppWindow,
  'on' | 'isDestroyed' | 'isMinimized' | 'restore' | 'show' | 'setLooks' | 'focus'
> & {
  readonly page: PageHandle
}

let mounted: ServedWindow | undefined

export function setMainWindow(window: ServedWindow | undefined) {
  // A page that was loaded anew has the same window.
  if (window && window !== mounted) relayWindowEvents(window)
  mounted = window
}

/** The main window's page, unless it is destroyed. */
export function mainPage(): PageHandle | undefined {
  return !mounted || mounted.isDestroyed() || mounted.page.isDestroyed() ? undefined : mounted.page
}

/** Restores, shows and focuses the main window. */
export function raiseMainWindow() {
  const window = mounted
  if (!window || window.isDestroyed()) return
  if (window.isMinimized()) window.restore()
  window.show()
  window.setLooks({ alwaysOnTop: true })
  setTimeout(() => {
    if (window.isDestroyed()) return
    window.setLooks({ alwaysOnTop: false })
    window.focus()
  }, ON_TOP_MS)
}

/** Whether the main window existed and has been closed. */
export function isMainWindowGone(): boolean {
  return mounted !== undefined && !mainPage()
}
