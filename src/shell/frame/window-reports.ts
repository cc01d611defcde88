/** What is reported when a window is minimised, maximised, collapsed or closed. */
import { sendTask } from '@/analytics/entry-points'
import { COMMON_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { Storage } from '@/base/common/storage'
import { useCommonStore } from '@/state/common-store'

const MINUTE_MS = 60_000

/** Some modules are reported under other names. */
const REPORT_NAMES: Record<string, string> = { info: 'inf_flow', album: 'photo' }

/**
 * Note and calendar keep their names and album becomes `photo`. Any other module, `info` included,
 * is reported as `inf_flow`.
 */
const otherWindowName = (moduleName: string) =>
  ['note', 'calendar'].includes(moduleName) ? moduleName : moduleName === 'album' ? 'photo' : 'inf_flow'

/**
 * Measured at the moment of the call. The window's size is that of the page's viewport; the
 * resolution leaves out what the system reserves, such as a task bar.
 */
const sizes = () => ({
  window_size: `${document.documentElement.clientWidth}*${document.documentElement.clientHeight}`,
  resolution: `${screen.availWidth}*${screen.availHeight}`,
})

/**
 * Minimising and maximising share one event for each kind of window; `button_type` tells them
 * apart, 1 here and 2 in `reportMaximize`.
 */
export function reportMinimize(isMainWindow: boolean) {
  const eventId = isMainWindow ? EVENT.PC_MAIN_FULL_SCREEN : EVENT.PC_SECONDARY_FULL_SCREEN
  sendTask({ eventId, params: { button_type: 1 } })
}

export function reportMaximize(window: { isMainWindow: boolean; moduleName: string; wasMaximized?: boolean }) {
  // `wasMaximized` is the state before the click: true means the window is being restored, which
  // gives 0. Left out, it counts as not maximised and gives 1.
  const params = { button_type: 2, is_full_screen: window.wasMaximized ? 0 : 1 }
  if (window.isMainWindow) sendTask({ eventId: EVENT.PC_MAIN_FULL_SCREEN, params })
  else {
    const app_name = otherWindowName(window.moduleName)
    sendTask({ eventId: EVENT.PC_SECONDARY_FULL_SCREEN, params: { ...params, app_name } })
  }
}

export function reportCollapse() {
  sendTask({ eventId: EVENT.PC_COLLAPS_CHANGE, params: { click: '0' } })
}

/** The user is asked what closing the main window means. */
export function reportQuestion() {
  sendTask({ eventId: EVENT.PC_CLOSE_OR_MIN_EXPOR, params: { exposure: 1 } })
}

export function reportOtherWindowClose(moduleName: string) {
  const params = { app_name: otherWindowName(moduleName), ...sizes() }
  sendTask({ eventId: EVENT.PC_SECONDARY_WINDOW_CLOSE, params })
}

/**
 * Sends two tasks: one with the module's name, then one with the length of use, the sizes and the
 * list of modules.
 */
export function reportMainWindowClose() {
  const app_name = Storage.getItem('appModuleName') ?? 'note'
  sendTask({ eventId: EVENT.PC_MAIN_WINDOW_CLOSE, params: { app_name } })
  // A missing mode becomes NaN. That is reported as `is_close` 1 but doesn't clear the opening
  // time below.
  const logOutMode = Number(useCommonStore().appInfo.logOutMode)
  const params = {
    close_way: 1,
    is_close: logOutMode === 0 ? 0 : 1,
    duration: minutesOfUse(),
    ...sizes(),
    app_list: appList(),
  }
  // Must come after `params` is built, because `minutesOfUse` reads this value. Once it is empty,
  // a later report counts from its own moment.
  if (logOutMode === 1) Storage.setItem('openTime', { openTime: '' })
  sendTask({ eventId: EVENT.PC_CLOSE_APP, params })
}

/** Rounded up. */
function minutesOfUse(): number {
  // A missing, empty or non-numeric time falls back to now, which gives the minimum of 1 minute.
  // An opening 61 seconds ago gives 2.
  const openTime = Number(Storage.getItem('openTime')?.openTime) || Date.now()
  return Math.max(1, Math.ceil((Date.now() - openTime) / MINUTE_MS))
}

function appList(): string {
  // With no stored order the result is `calendar&inf_flow&photo`. Modules without an entry in
  // `REPORT_NAMES` keep their own name.
  const modules = Storage.getItem('moduleSort') ?? ['calendar', 'info', 'album']
  return modules.map((name) => REPORT_NAMES[name] ?? name).join('&')
}
