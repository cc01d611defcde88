/** The macOS forms of the main window's operations: there the system draws the shadow and keeps the maximised state. */
import { removeEmptyKey } from '@/base/common/records'
import { DEFAULT_SIZE } from '../windows/sizes'
import { boundsMemory, storeBounds } from '../windows/window-bounds'
import type { BridgeHandlers } from '@/base/main/bridge'
import { openMainWindow } from '@/base/main/main-window'
import {
  collapseToBar,
  mainWindow,
  raiseOtherWindows,
  sizeToWorkArea,
  smallestSize,
  toggleMaximized,
} from './window-operations'

/** The window must have its new size before its shadow is drawn. */
const REPAINT_MS = 500

export const macWindowOperations: BridgeHandlers<'mac'> = {
  collapse(bar, reply) {
    const window = mainWindow()
    globalThis.__isMaximizedWhencollapse = window.isMaximized()
    collapseToBar(window, bar)
    globalThis.__isWindowCollapse = true
    window.setLooks({ fullScreenable: false, maximizable: false })
    reply({})
  },

  uncollapse(_nothing, reply) {
    const window = mainWindow()
    const { cacheBounds } = boundsMemory(window)
    window.setLooks({ resizable: true, minimumSize: smallestSize(), hasShadow: false })
    if (globalThis.__isMaximizedWhencollapse) {
      sizeToWorkArea(window)
      window.maximize()
    } else {
      cacheBounds.width ||= DEFAULT_SIZE.WIDTH
      cacheBounds.height ||= DEFAULT_SIZE.HEIGHT
      window.setBounds(removeEmptyKey(cacheBounds))
    }
    globalThis.__isWindowCollapse = false
    window.setLooks({ fullScreenable: true, maximizable: true })
    setTimeout(() => window.setLooks({ hasShadow: true, backgroundColor: '#ffffff' }), REPAINT_MS)
    reply({})
  },

  mainWindowMaximize(_nothing, reply) {
    const window = openMainWindow()
    if (!window) return
    const isMax = !window.isMaximized()
    const memory = boundsMemory(window)
    if (isMax) {
      storeBounds(window)
      memory.storeLock = true
      sizeToWorkArea(window)
      window.maximize()
      memory.storeLock = false
      raiseOtherWindows()
    } else {
      window.unmaximize()
      window.setBounds(memory.cacheBounds)
    }
    reply({ isMax })
  },

  setSlaveWindowFullScreen(named, reply) {
    const isMax = toggleMaximized(named, () => {})
    if (isMax !== undefined) reply({ isMax })
  },

  setWinShadow({ flag }, reply) {
    mainWindow().setLooks({ hasShadow: flag })
    reply({})
  },

  setBackground({ color }, reply) {
    mainWindow().setLooks({ backgroundColor: color })
    reply({})
  },
}
