/** The store `system`: which system, build and browser this is, and whether the main window is collapsed to its left bar. */
import { defineStore } from 'pinia'
import { reactive } from 'vue'
import { hybridBridge } from '@/base/bridge'
import { isWeb } from '@/base/common/build'
import type { CollapsedBar } from '@/base/common/window-bridge'
import { programFacts } from '@/base/program'
import './pinia'

/** How long macOS takes to show the window without its shadow and background. */
const COLLAPSE_AFTER_MS = 120

export const useSystemStore = defineStore('system', () => {
  const sys = systemFlags()
  const win = reactive({ isCollapse: false })

  function UPDATE_COLLAPSE_STATUS(isCollapse: boolean) {
    win.isCollapse = isCollapse
  }

  function setWindowCollapse(bar: CollapsedBar) {
    UPDATE_COLLAPSE_STATUS(true)
    if (sys.isWin) hybridBridge('collapse', bar)
    if (!sys.isMac) return
    hybridBridge('mac/setWinShadow', { flag: false })
    hybridBridge('mac/setBackground', { color: '#00ffffff' })
    setTimeout(() => {
      hybridBridge('mac/collapse', bar)
      hybridBridge('mac/setWinShadow', { flag: true })
    }, COLLAPSE_AFTER_MS)
  }

  function setWindowUncollapse() {
    hybridBridge(sys.isMac ? 'mac/uncollapse' : 'uncollapse', {})
    setTimeout(() => UPDATE_COLLAPSE_STATUS(false))
  }

  return { sys, win, UPDATE_COLLAPSE_STATUS, setWindowCollapse, setWindowUncollapse }
})

/** The browser counts in the web build alone: on the desktop the program brings its own. */
function systemFlags() {
  const agent = isWeb ? navigator.userAgent.toLowerCase() : ''
  const names = (...parts: string[]) => parts.some((part) => agent.includes(part))
  return {
    isWin: !isWeb && programFacts().platform === 'win32',
    isMac: !isWeb && programFacts().platform === 'darwin',
    isWeb,
    isPc: !isWeb,
    isSafari: names('safari') && !names('chrome'),
    isFirefox: names('firefox'),
    isQQbrowser: names('qqbrowser'),
    isChrome: names('chrome') && names('safari'),
    isEdg: names('edg'),
    isMacWeb: names('macintosh', 'mac os x'),
    isWinWeb: names('win32', 'wow32', 'win64', 'wow64'),
    /** The international build. */
    isEx: true,
  }
}
