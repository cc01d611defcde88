/** Bridge methods with which pages handle the program's windows: collapse, maximise, minimise, close, bring forward. */
import { CloseMode } from '@/base/common/app-vocabulary'
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import type { CollapsedBar, NamedWindow } from '@/base/common/window-bridge'
import { app } from '@/platform/main/app'
import { displays } from '@/platform/main/displays'
import type { AppWindow } from '@/platform/main/windows'
import { MAIN_WINDOW, WELCOME_WINDOW } from '../globals'
import { MAX_LIFTBAR_WIDTH, MIN_LIFTBAR_WIDTH, MIN_SIZE } from '../windows/sizes'
import { boundsMemory, storeBounds } from '../windows/window-bounds'
import type { BridgeHandlers } from '@/base/main/bridge'
import { openMainWindow } from '@/base/main/main-window'

/**
 * Counted from hiding the login window; the main window gets its message and is shown when it has
 * passed.
 */
const SHOW_AFTER_MS = 100
/**
 * Counted from showing the main window, so the login window closes about 400 ms after it was
 * hidden (100 + 300).
 */
const CLOSE_AFTER_MS = 300

/** Throws when the window isn't there; the page that asked gets the error. */
function windowNamed(name: string): AppWindow {
  // The map may still hold a window that is destroyed, so finding an entry isn't enough.
  const window = globalThis.__windows.get(name)
  if (!window || window.isDestroyed()) throw new Error(`There is no window "${name}"`)
  return window
}

export function mainWindow(): AppWindow {
  const window = openMainWindow()
  if (!window) throw new Error('There is no main window')
  return window
}

/**
 * Spreading makes a copy, so a caller can walk the list even if windows leave the map meanwhile.
 */
const openWindows = () => [...globalThis.__windows.values()].filter((window) => !window.isDestroyed())
const otherWindows = () => openWindows().filter((window) => window !== openMainWindow())

/** Gives a window the size of the work area and leaves it where it stands. */
export function sizeToWorkArea(window: AppWindow) {
  const { width, height } = displays.primary.workArea
  window.setBounds({ width, height })
}

/** What a window that is resized by hand may shrink to on this screen. */
export const smallestSize = () => ({
  width: MIN_SIZE.WIDTH,
  height: Math.min(MIN_SIZE.HEIGHT, displays.primary.workArea.height),
})

/** Shrinks the main window to its left bar, and returns the bar's width. */
export function collapseToBar(window: AppWindow, { isExpand, isCollapse }: CollapsedBar): number {
  const width = isExpand ? MAX_LIFTBAR_WIDTH : MIN_LIFTBAR_WIDTH
  // With `isCollapse` set nothing is stored, so a bar that only changes its width isn't recorded
  // as the size to go back to.
  if (!isCollapse) storeBounds(window)
  // The minimum comes down before the width is set, or it could keep the window wider than the
  // bar. It is the narrow bar's width for the wide bar too, so either can follow.
  window.setLooks({ minimumSize: { width: MIN_LIFTBAR_WIDTH, height: MIN_SIZE.HEIGHT }, resizable: false })
  window.setBounds({ width })
  return width
}

/** Other windows would vanish behind a main window that fills the screen. */
export function raiseOtherWindows() {
  for (const window of otherWindows()) window.moveTop()
}

export const windowOperations: BridgeHandlers<'common'> = {
  collapse(bar, reply) {
    const window = mainWindow()
    __log.info(`winBridge collapse _params:${JSON.stringify(bar)}`)
    window.setLooks({ backgroundColor: '#0016263C' })
    const width = collapseToBar(window, bar)
    __log.info(`winBridge collapse leftBarWidth:${width}`)
    reply({})
  },

  uncollapse(_nothing, reply) {
    const window = mainWindow()
    const { width = 0, height = 0 } = boundsMemory(window).cacheBounds
    // Lifts what `collapseToBar` set: resizing by hand works again and the minimum is back above
    // the bar's width. Were the minimum height 800 on a work area 720 high, `smallestSize` would
    // give 720.
    window.setLooks({ resizable: true, minimumSize: smallestSize(), backgroundColor: '#ffffff' })
    window.setBounds({ width, height })
    reply({})
  },

  minimizeWindow({ moduleName = '', isMainWindow, closeAll }) {
    // `closeAll` wins over `isMainWindow`, and `moduleName` counts only when neither is set.
    if (closeAll) for (const window of openWindows()) window.minimize()
    else if (isMainWindow) mainWindow().minimize()
    else windowNamed(moduleName).minimize()
  },

  hasWindowOpen({ moduleName }, reply) {
    // An unknown name gives undefined, which the comparison turns into false, so unknown and
    // destroyed windows get the same answer.
    const hasWindow = globalThis.__windows.get(moduleName)?.isDestroyed() === false
    reply(hasWindow ? { hasWindow, isMainWindow: moduleName === MAIN_WINDOW, isActive: true } : { hasWindow })
  },

  setWindowToTop({ moduleName }, reply) {
    const window = windowNamed(moduleName)
    window.moveTop()
    window.focus()
    if (window.isMinimized()) window.restore()
    reply({})
  },

  closeMainWindow({ closeMode = CloseMode.QUIT } = {}, reply) {
    __log.info(`当前关闭窗口的方式:${closeMode}`)
    // HIDE keeps the windows alive to be shown again; other modes close the main window. If there
    // is none, `mainWindow` throws and no reply is sent.
    if (closeMode === CloseMode.HIDE) {
      for (const window of openWindows()) window.hide()
    } else {
      __log.info('退出应用')
      mainWindow().close()
    }
    reply({})
  },

  closeSlaveWindow({ moduleName }, reply) {
    // Closing the welcome window ends the whole program, not just that window.
    if (moduleName === WELCOME_WINDOW) void app.exit(0)
    else windowNamed(moduleName).close()
    reply({})
  },

  exitApp() {
    globalThis.__mainWindowState.resetStateToDefault()
    void app.exit(0)
  },

  setWindowMainModule(_nothing, reply) {
    mainWindow().moveTop()
    reply({})
  },

  setMainWindowFullScreen(_nothing, reply) {
    const window = mainWindow()
    // The state to come, read before the change: a maximised window gives false and is
    // unmaximised.
    const isMax = !window.isMaximized()
    if (isMax) {
      window.maximize()
      raiseOtherWindows()
    } else {
      window.unmaximize()
    }
    reply({ isMax })
  },

  getMainWindowISMaximize(_nothing, reply) {
    // Without a main window `isMax` is undefined; `mainWindow` would throw here.
    reply({ isMax: openMainWindow()?.isMaximized() })
  },

  setSlaveWindowFullScreen({ moduleName }, reply) {
    const isMax = toggleMaximized({ moduleName }, (window) => moduleName !== WELCOME_WINDOW && sizeToWorkArea(window))
    // When there is no such window the page gets no reply at all.
    if (isMax !== undefined) reply({ isMax })
  },

  triggerLoginSuccess({ moduleName }) {
    __log.error(`>>>>跳过登录:${moduleName}`)
    // Looked up before anything is hidden or timed, so an unknown name throws and leaves the
    // windows as they are.
    const loginWindow = windowNamed(moduleName)
    loginWindow.hide()
    setTimeout(() => {
      // Sent before the window is shown. The main window is looked up again because it may have
      // gone during the delay.
      openMainWindow()?.page.send(APP_MESSAGE_ENUM.LOGIN_IN)
      openMainWindow()?.show()
      setTimeout(() => loginWindow.close(), CLOSE_AFTER_MS)
    }, SHOW_AFTER_MS)
  },

  showLoginWindow({ moduleName }) {
    __log.error(`>>>>再次登录:${moduleName}`)
    // Comes first so that an unknown name throws while the main window is still visible.
    const loginWindow = windowNamed(moduleName)
    mainWindow().hide()
    loginWindow.show()
  },
}

/** Returns the new state; undefined when there is no such window. */
export function toggleMaximized(
  { moduleName }: NamedWindow,
  prepare: (window: AppWindow) => unknown,
): boolean | undefined {
  __log.info(`[最大化目标窗体]:${moduleName}`)
  const window = globalThis.__windows.get(moduleName)
  if (!window || window.isDestroyed()) return undefined
  if (window.isMaximized()) {
    window.unmaximize()
    return false
  }
  // Runs only on the way to maximised, and before it; unmaximising returns earlier.
  prepare(window)
  window.maximize()
  return true
}
