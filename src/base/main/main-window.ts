/** The main window, as every part of the main process reaches it. */
import type { Args, ToPage } from '@/platform/common/channels'
import type { AppWindow } from '@/platform/main/windows'

declare global {
  /** The main window. It stays here after it was closed; use the functions below, which know that. */
  var __mainWindow: AppWindow | undefined
}

/** How long the raised window stays above all others: long enough for the system to bring it forward. */
const ON_TOP_MS = 100

/** Undefined before the main window is created and after it was closed. What its page is sent waits until it listens. */
export function openMainWindow(): AppWindow | undefined {
  return isMainWindowClosed() ? undefined : globalThis.__mainWindow
}

export function isMainWindowClosed(): boolean {
  return globalThis.__mainWindow?.isDestroyed() === true
}

/** Restores, shows and focuses the main window. */
export function raiseMainWindow() {
  const window = openMainWindow()
  if (!window) return
  if (window.isMinimized()) window.restore()
  window.show()
  window.setLooks({ alwaysOnTop: true })
  setTimeout(() => {
    if (window.isDestroyed()) return
    window.setLooks({ alwaysOnTop: false })
    window.focus()
  }, ON_TOP_MS)
}

/** Sends the main window's page a message, and logs whether there was one to get it. */
export function sendMsgToRender<C extends keyof ToPage>(channel: C, ...args: Args<ToPage[C]>) {
  const window = openMainWindow()
  __log.info(`sendMsgToRender:window is ${window ? 'exist' : 'destroyed'}-${channel}`)
  window?.page.send(channel, ...args)
}
