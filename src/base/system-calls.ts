/** What a page asks of the system around it: its browser, the program's start with the system, other windows. */
import { hybridBridge, hybridBridgeAsync } from './bridge'
import { isWeb } from './common/build'
import type { OpenWindow } from './common/window-bridge'

/** Addresses come from notes, servers and command lines too, and the system would start a program for other schemes. */
const OPENED_SCHEMES = ['http:', 'https:', 'mailto:']

/** Opens the address in the system's browser; the web build opens another window of its own. */
export function openBrowser(url: string) {
  const address = url && URL.parse(url, isWeb ? location.href : undefined)
  if (!address || !OPENED_SCHEMES.includes(address.protocol)) return
  if (isWeb) window.open(address)
  else hybridBridge('openBrowser', { url: address.href })
}

export const openLink = openBrowser

export const setAutoStart = (openAtLogin = 0) => hybridBridge('setLoginItemSettings', { openAtLogin })

export function checkWindowIsAlreadyOpen(moduleName: string): Promise<OpenWindow> {
  return hybridBridgeAsync('hasWindowOpen', { moduleName })
}
