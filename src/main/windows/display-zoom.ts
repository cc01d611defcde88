/** Fits the main window to a small screen: by its zoom, and anew when the screen changes. */
import { openMainWindow } from '@/base/main/main-window'
import { displays } from '@/platform/main/displays'
import { isMac } from '@/platform/main/facts'
import { MIN_SIZE } from './sizes'

const ZOOM_STEPS = [1, 0.9, 0.8, 0.75, 0.67, 0.5, 0.33, 0.25]
/** The height that macOS takes from a full-screen window. */
const FULL_SCREEN_BAR = 80
/** Smaller changes, such as a taskbar that hides, leave the window alone. */
const NOTABLE_CHANGE = 100

export function getDisplayZoomFactor() {
  const { width, height } = displays.primary.workArea
  __log.info(`[displayZoomFactor]width:${width},height:${height}`)
  const usable = height - (isMac() && openMainWindow()?.isFullScreen() ? FULL_SCREEN_BAR : 0)
  const zoom = zoomFor(usable)
  __log.info(`[displayZoomFactor]zoom:${zoom}`)
  return {
    zoom,
    minWidth: Math.min(MIN_SIZE.WIDTH, width),
    minHeight: Math.min(MIN_SIZE.HEIGHT, usable),
    maxWidth: width,
    maxHeight: usable,
  }
}

function zoomFor(usableHeight: number): number {
  if (usableHeight >= MIN_SIZE.HEIGHT) return 1
  const ratio = Math.round((usableHeight / MIN_SIZE.HEIGHT) * 100) / 100
  return ZOOM_STEPS.find((step) => step < ratio) ?? 1
}

let lastUsableHeight = 0

/** Called before the first window is made, so that later changes have something to be compared with. */
export function rememberUsableHeight() {
  lastUsableHeight = displays.primary.workArea.height
}

export function displayMetricsChanged() {
  const { zoom, minWidth, minHeight, maxHeight } = getDisplayZoomFactor()
  const change = lastUsableHeight - maxHeight
  __log.info(`[displayMetricsChanged]change:${change}`)
  lastUsableHeight = maxHeight
  const window = openMainWindow()
  if (!window || Math.abs(change) < NOTABLE_CHANGE) return
  const { width, height } = window.getContentSize()
  window.setLooks({ minimumSize: { width: minWidth, height: minHeight } })
  window.setContentSize({ width: Math.max(width, minWidth), height: Math.max(height, minHeight) })
  window.page.setZoom(zoom)
  __log.info(`[displayMetricsChanged]zoom:${zoom}`)
}
