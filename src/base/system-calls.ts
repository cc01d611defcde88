/** What a page asks of the system around it: its browser, the program's start with the system, other windows. */
import { hybridBridge, hybridBridgeAsync } from './bridge'
import { isWeb } from './common/build'
import type { OpenWindow } from './common/window-bridge'

/** Opens the address in the system's browser; the web build opens another window of its own. */
export function openBrowser(url: string) {
  if (!url) return
  if (isWeb) window.open(url)
  else hybridBridge('openBrowser', { url })
}

export const openLink = openBrowser

export const setAutoStart = (openAtLogin = 0) => hybridBridge('setLoginItemSettings', { openAtLogin })

export function checkWindowIsAlreadyOpen(moduleName: string): Promise<OpenWindow> {
  return hybridBridgeAsync('hasWindowOpen', { moduleName })
}
