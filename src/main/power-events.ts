/** Tells the main window's page when the screen is locked and unlocked and when the computer sleeps. */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { Storage } from '@/base/common/storage'
import { openMainWindow } from '@/base/main/main-window'
import { isMac } from '@/platform/main/facts'
import { power } from '@/platform/main/power'

const HOUR_MS = 3_600_000
const CHECK_UPDATE_AFTER_HOURS = 48

export function reportPowerEvents() {
  power.on('lock', () => openMainWindow()?.page.send(APP_MESSAGE_ENUM.SYSTEM_LOCK_SCREEN_MESSAGE))
  power.on('suspend', () => openMainWindow()?.page.send(APP_MESSAGE_ENUM.SYSTEM_SUSPEND_MESSAGE))
  power.on('unlock', () => {
    const window = openMainWindow()
    if (!window) return
    window.page.send('power/screenUnlocked')
    __log.info(`unlock-screen isVisible: ${window.isVisible()}`)
    __log.info(`unlock-screen isMinimized: ${window.isMinimized()}`)
    const isSeen = window.isVisible() && !window.isMinimized()
    window.page.send(isSeen ? APP_MESSAGE_ENUM.WINDOW_RESTORE_MESSAGE : APP_MESSAGE_ENUM.WINDOW_MIN_MESSAGE)
    // `isMac()` comes first because `isUpdateCheckDue` also stores the time when it returns true:
    // on other systems `updateTime` stays untouched.
    if (isMac() && isUpdateCheckDue()) window.page.send(APP_MESSAGE_ENUM.MAC_CHEK_UPDATE_AGAIN)
  })
}

function isUpdateCheckDue(): boolean {
  const now = Date.now()
  // With no stored time this is NaN, and so is `hours`.
  const hours = (now - Number(Storage.getItem('updateTime') ?? Number.NaN)) / HOUR_MS
  __log.info(`unlock-screen hoursDiff ${hours}`)
  // Written as a negation so that NaN also ends here: with no stored time no check is due, and
  // none is stored. 172,800,000 ms give exactly 48 hours, which is due.
  if (!(hours >= CHECK_UPDATE_AFTER_HOURS)) return false
  // Starts the next 48 hours, so that another unlock soon after doesn't ask again.
  Storage.setItem('updateTime', now)
  return true
}
