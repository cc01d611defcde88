/** What is reported of the program's use: how long its start took, with which computer, and that it is used each day. */
import { sendTask } from '@/analytics/entry-points'
import { COMMON_DATA_ANALYTICS_SINGLE_EVENT as EVENT } from '@/analytics/events'
import { isWeb } from '@/base/common/build'
import { Storage } from '@/base/common/storage'
import { isLogin, storedLogin } from '@/base/common/user'
import { ConnectionStrategy } from '@/connection/modes/connection-strategy'
import type { AppInfo } from '@/data/common/app-info'
import { invoke } from '@/platform/channels'
import { hasAccount } from '@/state/logged-in'
import { setBtnStateReport, syncBtnState } from '../frame/shell-reports'

/** By then the connect service has been asked for the computer's adapters. */
const ENTRY_AFTER_MS = 2000
const DAY_MS = 24 * 60 * 60 * 1000

export function reportStart() {
  const shownAt = Number(Storage.getItem('openTime')?.openTime)
  // Without a stored boot time the duration is 0. For example, 5000 shown and 3200 booted give
  // 1800, while 5000 alone gives 5000 - 5000.
  const duration = shownAt - (Storage.getItem('bootStartTime') ?? shownAt)
  const if_upgr = Storage.getItem('updateNow') === 1 ? '1' : '0'
  sendTask({ eventId: EVENT.PC_COLD_BOOT_DURATION, params: { duration, if_upgr } })
  // Cleared once it has been read, so an update is reported by one start only, unless the mark is
  // set again.
  Storage.setItem('updateNow', 0)
}

export function enterBrolaneReport() {
  // The login is looked at when the timer fires, not now, so a login or logout within these two
  // seconds still counts.
  setTimeout(isWeb ? reportWebEntry : reportDesktopEntry, ENTRY_AFTER_MS)
}

function reportWebEntry() {
  sendTask({ eventId: EVENT.WEB_ENTER_APP, params: { quor_account: Number(hasAccount()) } })
}

/**
 * The adapters' state is asked for once and serves both reports. The architecture is awaited
 * before the first is sent, so if that call rejects, neither report goes out.
 */
async function reportDesktopEntry() {
  const adapters = ConnectionStrategy.getInstance().getModuleStatus()
  const params = {
    bluetooth: Number(adapters.isHaveBleModule),
    bluetooth_op: Number(adapters.isBleOpened),
    wifi: Number(adapters.isHaveWlanModule),
    wifi_op: Number(adapters.isWlanAvaliable),
    quor_account: Number(isLogin()),
    openid: isLogin() ? storedLogin()?.openId : 'visitor',
    chip_model: await invoke('program/architecture'),
  }
  sendTask({ eventId: EVENT.PC_ENTER_APP, params })

  // Without stored hardware info the computer's fields stay undefined and the scale is 1, which
  // gives 96 dpi; a scale of 1.5 gives 144.
  const { brand, model, chipset, workAreaSize, scaleFactor = 1 } = Storage.getItem('hardwareInfo') ?? {}
  const hardware = {
    com_brand: brand,
    com_model: model,
    gra_info: chipset,
    resolution: workAreaSize,
    screen_scaling: scaleFactor,
    dpi: 96 * scaleFactor,
    if_blue: Number(adapters.isHaveBleModule),
    if_wlan: Number(adapters.isHaveWlanModule),
    blue_model: adapters.bleModel,
    blue_version: adapters.bleVersion,
    wlan_model: adapters.wlanModel,
  }
  sendTask({ eventId: EVENT.PC_HARDWARE_INFO, params: hardware })
}

/** Reports the use now and once a day, and the switches once. */
export function brolaneUvReport(appInfo: AppInfo) {
  const report = () => sendTask({ eventId: EVENT.PC_UV_REOPRT })
  report()
  // The interval's first run comes a day later, hence the direct call before it. Nothing ever
  // clears it, so a second call of this function would double the daily reports.
  setInterval(report, DAY_MS)
  setBtnStateReport(appInfo)
  syncBtnState(appInfo)
}
