/** Bridge methods about the program's windows, as its pages call them. */
declare module './bridge' {
  interface BridgeMethods {
    /** Shrinks the main window to its left bar. */
    'common/collapse': (bar: CollapsedBar) => Done
    'common/uncollapse': (nothing?: object) => Done
    'common/minimizeWindow': (which: { moduleName?: string; isMainWindow?: boolean; closeAll?: boolean }) => void
    'common/hasWindowOpen': (window: NamedWindow) => OpenWindow
    'common/setWindowToTop': (window: NamedWindow) => Done
    /** Close mode "0" hides the windows, "1" closes the main window. */
    'common/closeMainWindow': (how?: { closeMode?: string }) => Done
    'common/closeSlaveWindow': (window: NamedWindow) => Done
    'common/exitApp': () => void
    'common/setWindowMainModule': () => Done
    'common/setMainWindowFullScreen': () => { isMax: boolean }
    'common/getMainWindowISMaximize': () => { isMax?: boolean }
    'common/setSlaveWindowFullScreen': (window: NamedWindow) => { isMax: boolean }
    'common/triggerLoginSuccess': (window: NamedWindow) => void
    'common/showLoginWindow': (window: NamedWindow) => void

    // The macOS variants of some of the methods above.
    'mac/collapse': (bar: CollapsedBar) => Done
    'mac/uncollapse': (nothing?: object) => Done
    'mac/mainWindowMaximize': () => { isMax: boolean }
    'mac/setSlaveWindowFullScreen': (window: NamedWindow) => { isMax: boolean }
    'mac/setWinShadow': (shadow: { flag: boolean }) => Done
    'mac/setBackground': (background: { color: string }) => Done
  }
}

type Done = Record<string, never>

export interface NamedWindow {
  moduleName: string
}

export interface CollapsedBar {
  /** Whether the left bar is in its wide form. */
  isExpand: boolean
  /** The window is collapsed already, so that its size isn't to be remembered. */
  isCollapse: boolean
}

export interface OpenWindow {
  hasWindow: boolean
  isMainWindow?: boolean
  isActive?: boolean
}
