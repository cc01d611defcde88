/** What the main window reports about its use: updates, logins, switches. */
import { sendTask, traceTask } from '@/analytics/entry-points'
import { COMMON_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { Storage, type KeyHolding, type StorageKey } from '@/base/common/storage'
import { isLogin } from '@/base/common/user'
import type { AppInfo } from '@/data/common/app-info'

/** Reports, once, an update that the user has confirmed. */
export function isConfirmUpdateReport() {
  // The web build returns before the stored flag is touched.
  if (isWeb) return
  if (Storage.getItem('confirmUpdate') === 1) sendTask({ eventId: EVENT.PC_IS_CONFIRM_UPDATE, params: { reset: 1 } })
  // Reset whether or not something was sent, so a second call finds 0 and stays silent.
  Storage.setItem('confirmUpdate', 0)
}

export function loginSuccesReport() {
  if (!isWeb) sendTask({ eventId: EVENT.PC_LOGGIN_SUCCESS, params: { succ: 1 } })
}

export const webStartEnter = () => sendTask({ eventId: EVENT.WEB_START_ENTER, params: { enter: 1 } })

export const exportBrolaneReport = () => traceTask({ eventId: EVENT.PC_EXPORT_BROLANE_REPORT, params: { exposure: 1 } })

/**
 * The defaults apply to settings that were never stored: the clipboard counts as on, the rest as
 * off. A stored 0 is kept, since `??` replaces just null and undefined.
 */
export function quitReport() {
  const params = {
    boot_up: Storage.getItem('autoChangeReport') ?? 0,
    user_experience_program: Storage.getItem('reportGameSwitch') ?? 0,
    clipboard_switch: Storage.getItem('pc_clipboard_switch') ?? 1,
    cast_screen: Number(holds('openScreenSwitch')),
  }
  commonLog(`quit report:${JSON.stringify(params)}`)
  sendTask({ eventId: EVENT.PC_APP_QUIT_REPORT, params })
}

export function syncBtnState({ vireZuzaOn, calendarSyncOn, albumSyncOn, infoSyncOn }: AppInfo) {
  // Logged out, each state is reported as 0, whatever `appInfo` holds. Logged in, the value is
  // passed on unchanged, undefined included.
  const own = (state: number | undefined) => (isLogin() ? state : 0)
  const params = {
    note_state: own(vireZuzaOn),
    calendar_state: own(calendarSyncOn),
    album_state: own(albumSyncOn),
    read_state: own(infoSyncOn),
  }
  sendTask({ eventId: EVENT.PC_SYNC_BTN_STATE, params })
}

/**
 * Takes the sync states from the same `appInfo` as `syncBtnState`, but as texts, and with a value
 * of their own for a user who isn't logged in.
 */
export function setBtnStateReport(appInfo: AppInfo) {
  const params = switchStates(appInfo)
  commonLog(`report 10189 params:${JSON.stringify(params)}`)
  sendTask({ eventId: EVENT.PC_SET_BTN_STATE, params })
}

/** All settings as one flat object. The values are "1" and "0", except for `auto_phone_projection`. */
export function switchStates({ notifyOn, autoStartOn, vireZuzaOn, calendarSyncOn, albumSyncOn }: AppInfo) {
  // Three values: "1" for on, "0" for off and "2" when nobody is logged in. A missing state
  // becomes NaN, which isn't 1, so a logged-in user gets "0".
  const synced = (state: number | undefined) => (isLogin() ? text(Number(state) === 1) : '2')
  // Close mode and quality are stored counting from 0 and reported counting from 1. With nothing
  // stored they give "1" and "3"; a stored close mode of 1 gives "2", and a screen value ending in
  // 0 gives quality "1". The first two fields are passed on as `appInfo` has them, and
  // `deep_or_light` is left out of the web build's report.
  return {
    receive_not_rem: notifyOn,
    auto_start: autoStartOn,
    close_main_panel: String(Number(Storage.getItem('closeMode') ?? 0) + 1),
    join_user: Storage.getItem('reportGameSwitch') || '0',
    clipboard: isOn('pc_clipboard_switch'),
    notify_relay: isOn('notify'),
    browser_link_relay: isOn('brower'),
    photo_relay: isOn('picture'),
    auto_phone_projection: Number(holds('openScreenSwitch')),
    projection_equ: contains('no_audio', '1') ? '2' : '1',
    quality: String(Number(Storage.getItem('screen')?.at(-1) ?? 2) + 1),
    phone_fix_front: text(contains('top_mirror_window', '1')),
    DXVA: Storage.getItem('openHardwareAcceleration') ?? '0',
    sidebar_width: text(holds('isExpand')),
    auto_connect_acco: isOn('LoginDevice'),
    icon_order: String(Storage.getItem('moduleSort') ?? 'note,calendar,album'),
    note_relay: isOn('note_relay'),
    ...(!isWeb && { deep_or_light: matchMedia('(prefers-color-scheme: dark)').matches ? '1' : '2' }),
    note_syn: synced(vireZuzaOn),
    cal_syn: synced(calendarSyncOn),
    album_syn: synced(albumSyncOn),
  }
}

const text = (isTrue: boolean) => (isTrue ? '1' : '0')
/**
 * Goes by truthiness: a missing key, 0, false and an empty text all count as not held.
 */
const holds = (key: StorageKey) => Boolean(Storage.getItem(key))
/**
 * Looks for the part anywhere in the stored value, so `no_audio:1` contains "1". A missing key
 * contains nothing.
 */
const contains = (key: KeyHolding<string>, part: string) => Boolean(Storage.getItem(key)?.includes(part))
/** For switches that are on by default, and are stored as 1 and 0 or as true and false. */
const isOn = (key: StorageKey) => text(Number(Storage.getItem(key) ?? 1) === 1)
