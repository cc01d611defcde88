/** Which browsers can show the screen window, and where it opens. */
import { isMac, isSafari } from '@/base/browser'

const OLDEST_CHROME = 87
const OLDEST_CHROME_WITH_POPUP = 94
/** The room that the popup wants at the right of the screen, and its distance from the browser. */
const POPUP_ROOM = 460
const POPUP_GAP = 20
const MIN_HEIGHT = 792
const ASPECT = 1080 / 2376
/** The popup's own title bar. */
const FRAME_HEIGHT = isMac ? 51 : 68

export function getBrowserInfo(ua = navigator.userAgent.toLowerCase()) {
  const [, word = '', version = ''] = /(msie|firefox|chrome|opera|version).*?([\d.]+)/.exec(ua) ?? []
  return { browser: word === 'version' ? 'safari' : word, ver: version.split('.')[0]!, ua }
}

export function isChromeBrowser({ browser, ver, ua } = getBrowserInfo()): boolean {
  if (ua.includes('qqbrowser')) return false
  return browser === 'safari' || (browser === 'chrome' && Number(ver) >= OLDEST_CHROME)
}

export const isBrowserNewWindow = ({ browser, ver } = getBrowserInfo()) =>
  browser === 'firefox' || browser === 'safari' || (browser === 'chrome' && Number(ver) >= OLDEST_CHROME_WITH_POPUP)

type Geometry = Pick<Window, 'outerWidth' | 'outerHeight' | 'innerHeight' | 'screenLeft' | 'screenTop'>

/** For `window.open`: beside the browser where there is room, else at the right of the screen. */
export function popupFeatures(parent: Geometry = window, screenWidth = screen.width): string {
  const isNarrow = parent.outerWidth < screenWidth
  const ownHeight = isSafari ? parent.outerHeight : parent.outerHeight - FRAME_HEIGHT
  const height = Math.max(isNarrow ? ownHeight : 0, MIN_HEIGHT)
  const top = isNarrow ? parent.screenTop : parent.outerHeight - parent.innerHeight
  const right = parent.screenLeft + parent.outerWidth
  const left = screenWidth - right > POPUP_ROOM ? right + POPUP_GAP : screenWidth - POPUP_ROOM
  const place = `width=${Math.round(height * ASPECT)},height=${height},left=${left},top=${top}`
  return `${place},location=no,menubar=no,status=no,toolbar=no,titlebar=no`
}
