/** Bridge methods about the page's window and the system around it, as the stores and page helpers call them. */
declare module './bridge' {
  interface BridgeMethods {
    /** Shrinks the main window to its left bar. */
    'common/collapse': (bar: CollapsedBar) => unknown
    'mac/collapse': (bar: CollapsedBar) => unknown
    'common/uncollapse': (nothing?: object) => unknown
    'mac/uncollapse': (nothing?: object) => unknown
    'mac/setWinShadow': (shadow: { flag: boolean }) => unknown
    'mac/setBackground': (background: { color: string }) => unknown
    'common/hasWindowOpen': (window: { moduleName: string }) => OpenWindow
    'common/setLoginItemSettings': (settings: { openAtLogin: boolean | number }) => unknown
    'common/openBrowser': (page: { url: string }) => void
  }
}

export interface CollapsedBar {
  /** The wide bar. */
  isExpand: boolean
  /** The window is collapsed already, so that its size isn't to be remembered. */
  isCollapse: boolean
}

export interface OpenWindow {
  hasWindow: boolean
  isMainWindow?: boolean
  isActive?: boolean
}
