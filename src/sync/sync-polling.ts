/**
 * `SyncPollingManager`: tells the sync service how often to look for changes of each module. The module that the user
 * sees comes first; all slow down while the window is away, and more while the computer sleeps. At the program's end no
 * page is there any more, so then the main process tells it.
 */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { commonLog } from '@/base/common/log'
import { allModulesEvery, CommonMsg, modfyLoopTime, type PollingTimes } from '@/base/common/sync-messages'
import { on } from '@/platform/channels'
import { useCommonStore } from '@/state/common-store'
import { triggerNotice } from './sync-listener'

/** Why the rates are sent. */
export enum PollingModeEnum {
  SLEEP = 0,
  MODULE_CHANGE = 1,
  EXIP = 2,
  RESTORE = 3,
  REDUCE = 4,
}

const TIME_OF_MODULE: Record<string, keyof PollingTimes> = {
  album: 'AlbumTime',
  calendar: 'CalendarTime',
  note: 'NoteTime',
  info: 'InfoTime',
}

export class SyncPollingManager {
  private static instance?: SyncPollingManager

  /** From the first call on, the rates follow the main window and the system. */
  static getInstance(): SyncPollingManager {
    return (this.instance ??= new this())
  }

  private constructor() {
    on(APP_MESSAGE_ENUM.WINDOW_MIN_MESSAGE, () => this.reducePollingRate())
    on(APP_MESSAGE_ENUM.SYSTEM_SLEEP_MESSAGE, () => this.sleepPollingRate())
    on(APP_MESSAGE_ENUM.SYSTEM_LOCK_SCREEN_MESSAGE, () => this.sleepPollingRate())
    on(APP_MESSAGE_ENUM.WINDOW_RESTORE_MESSAGE, () => this.restorePollingRate())
    on(APP_MESSAGE_ENUM.WINDOW_FOCUS_MESSAGE, () => this.restorePollingRate())
  }

  /** `moduleKey` is the module in use, such as "note"; the page's route tells when it is absent. */
  updatePollingRate(mode = PollingModeEnum.MODULE_CHANGE, moduleKey?: string) {
    this.send(this.getPollingTime(mode, moduleKey))
  }

  restorePollingRate() {
    commonLog('sync restore')
    this.updatePollingRate(PollingModeEnum.RESTORE)
  }

  reducePollingRate() {
    commonLog('sync reduce')
    this.updatePollingRate(PollingModeEnum.REDUCE)
  }

  sleepPollingRate() {
    commonLog('sync sleep')
    this.updatePollingRate(PollingModeEnum.SLEEP)
  }

  /** Marks a module as in use, beside the one that the page's route shows. */
  updateSpecialModuleRate(key: keyof PollingTimes = 'NoteTime') {
    this.send({ ...this.getActiveModules(), [key]: modfyLoopTime.MODIFY_LOOP_TIME_5S })
  }

  getPollingTime(mode: PollingModeEnum, moduleKey?: string): PollingTimes {
    switch (mode) {
      case PollingModeEnum.SLEEP:
      case PollingModeEnum.EXIP:
        return allModulesEvery(modfyLoopTime.MODIFY_LOOP_TIME_8H)
      case PollingModeEnum.REDUCE:
        return allModulesEvery(modfyLoopTime.MODIFY_LOOP_TIME_30MIN)
      case PollingModeEnum.RESTORE:
        return this.getActiveModules()
      case PollingModeEnum.MODULE_CHANGE:
        return this.getActiveModules(moduleKey)
    }
  }

  getActiveModules(moduleKey?: string): PollingTimes {
    const times = allModulesEvery(modfyLoopTime.MODIFY_LOOP_TIME_30MIN)
    const active = TIME_OF_MODULE[moduleKey || moduleOfPage()]
    if (active) times[active] = modfyLoopTime.MODIFY_LOOP_TIME_5S
    return times
  }

  private send(times: PollingTimes) {
    const state = useCommonStore().commonModuleRenewInfo
    const message = { ...state, cmd: CommonMsg.MODIFY_LOOP_TIME, exdata: JSON.stringify(times) }
    triggerNotice(message).catch((error) => commonLog(`sync polling error: ${JSON.stringify(error)}`))
  }
}

function moduleOfPage(): string {
  const { href } = location
  commonLog(`[currentWindow]:${href}`)
  const route = href.includes('album') ? 'album' : (href.split('#/')[1] ?? 'note')
  const active = route.split('/')[0]!
  commonLog(`[currentWindow active module]:${active}`)
  return active
}
