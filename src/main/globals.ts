/** The main process's globals, under the names by which its parts and the look-ups of pages know them. */
import type { PageHandle } from '@/platform/main/channels'
import { allWindows, type AppWindow } from '@/platform/main/windows'
import type { WindowStateKeeper } from './windows/window-state'

/** How long each phase of the start took. Each field holds a start time first, and the elapsed time in the end. */
export interface LaunchTimes {
  appReady: number
  appLaunchTotal: number
  loadHTML: number
  loadTransitionUI: number
}

declare global {
  var __launchTimeLog: LaunchTimes
  /** Desktop windows by name; the main window is "mainWindow". */
  var __windows: Map<string, AppWindow>
  /** Notification windows by name. */
  var __transparentWindows: Map<string, AppWindow>
  var __mainWindowState: WindowStateKeeper
  /** Whether a quit may go ahead without asking the main window's page. */
  var __quitFlag: boolean
  /** macOS: the program is quitting, so that the main window closes where it would hide. */
  var __quitFromDock: boolean
  /** macOS: the main window was sent to the Dock by a click. Reset to null once it has been read. */
  var __clickQuitFromDock: boolean | null
  /** Reads and resets that value. Defined once the main window's page is mounted. */
  var __clickQuitFromDockRef: { getValue(): boolean | null; clear(): void } | undefined
  /** The program quits to install an update. */
  var __quitFromUpdate: boolean
  /** macOS: the main window is collapsed to its left bar. */
  var __isWindowCollapse: boolean
  /** macOS: the main window was maximised when it was collapsed. */
  var __isMaximizedWhencollapse: boolean
}

/** The quit mode that the page's quit-task manager sends back with its answer. */
export const QUIT_MODE = 0
export const MAIN_WINDOW = 'mainWindow'
/** The login window, while there is one. */
export const WELCOME_WINDOW = 'welcome'

export function createGlobals(startedAt: number) {
  globalThis.__launchTimeLog = { appReady: startedAt, appLaunchTotal: startedAt, loadHTML: 0, loadTransitionUI: 0 }
  globalThis.__windows = new Map()
  globalThis.__transparentWindows = new Map()
  globalThis.__quitFlag = true
  globalThis.__quitFromDock = false
  globalThis.__clickQuitFromDock = null
  globalThis.__quitFromUpdate = false
  globalThis.__isWindowCollapse = false
  globalThis.__isMaximizedWhencollapse = false
}

export function welcomeWindowIsExist(): boolean {
  const exists = globalThis.__windows.get(WELCOME_WINDOW)?.isDestroyed() === false
  if (exists) __log.info('welcomeWin:Exist')
  return exists
}

/** The window whose page has sent a message. */
export const windowOf = (sender: PageHandle) => allWindows().find(({ page }) => page.id === sender.id)
