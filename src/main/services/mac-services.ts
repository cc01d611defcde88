/**
 * `RelationServiceManager`: on macOS, starts and stops the maker's sync and connect services with the scripts of the
 * application bundle. Three stored flags carry an upgrade's wishes over the quit to the next start.
 */
import { join } from 'node:path'
import { SERVER_MESSAGE_ENUM } from '@/base/common/app-channels'
import { commonLog } from '@/base/common/log'
import { Storage } from '@/base/common/storage'
import { openMainWindow } from '@/base/main/main-window'
import { appPaths } from '@/platform/main/app-paths'
import { startProgram } from '@/platform/main/commands'

export enum UPDATE_RELAUNCH_FLAGS {
  DEFAULT = '0',
  UPDATE = '1',
}
export enum UPDATE_KILL_SERVICE_FLAGS {
  DEFAULT = '0',
  READY = '1',
}
export enum UPDATE_RESTRAT_NOW_FLAGS {
  DEFAULT = '0',
  RELUNCH = '1',
}

const RELAUNCH = 'updateRelaunchflags'
const KILL = 'killserviceflags'
const RESTART_NOW = 'restartNowflags'

export class RelationServiceManager {
  private static instance?: RelationServiceManager
  private isRepairRequested = false

  static getInstance() {
    return (this.instance ??= new this())
  }

  /** The next start of the program starts the services anew. */
  setRelaunchflags() {
    Storage.setItem(RELAUNCH, UPDATE_RELAUNCH_FLAGS.UPDATE)
    commonLog(`[setRelaunchflags]:${UPDATE_RELAUNCH_FLAGS.UPDATE}`)
  }
  resetRelaunchflags = () => Storage.setItem(RELAUNCH, UPDATE_RELAUNCH_FLAGS.DEFAULT)
  isRelaunchflags = () => Storage.getItem(RELAUNCH) === UPDATE_RELAUNCH_FLAGS.UPDATE

  /** The services are stopped before the program ends. */
  setKillServiceflags() {
    Storage.setItem(KILL, UPDATE_KILL_SERVICE_FLAGS.READY)
    commonLog(`[killserviceflags]:${UPDATE_KILL_SERVICE_FLAGS.READY}`)
  }
  resetKillServiceflags = () => Storage.setItem(KILL, UPDATE_KILL_SERVICE_FLAGS.DEFAULT)
  isKillServiceflags = () => Storage.getItem(KILL) === UPDATE_KILL_SERVICE_FLAGS.READY

  /** The program quits to install the upgrade as soon as the services are stopped. */
  setRestartNowflags() {
    Storage.setItem(RESTART_NOW, UPDATE_RESTRAT_NOW_FLAGS.RELUNCH)
    commonLog(`[setRestartNowflags]:${UPDATE_RESTRAT_NOW_FLAGS.RELUNCH}`)
  }
  resetRestartNowflags = () => Storage.setItem(RESTART_NOW, UPDATE_RESTRAT_NOW_FLAGS.DEFAULT)
  isRestartNowflags = () => Storage.getItem(RESTART_NOW) === UPDATE_RESTRAT_NOW_FLAGS.RELUNCH

  /** Returns 0 once the services run, or -1 when no start was requested. Rejects with the script's error. */
  async startRelationService(mode: 'repair' | 'upgrade' = 'repair'): Promise<0 | -1> {
    const isWanted = this.isRelaunchflags()
    commonLog(`[updateRelaunchflags]:${isWanted}`)
    commonLog(`[startRelationService][mode]:${mode}`)
    if (!isWanted) {
      commonLog('[not updateRelaunchflags]')
      return -1
    }
    const ended = runScript('postinstall.sh', [mode])
    this.resetRelaunchflags()
    return succeeded(ended, { failure: 'start SyncSh-----', done: 'service start' })
  }

  async killRelationService(): Promise<0> {
    this.resetKillServiceflags()
    commonLog(`stop service-----${getPkgScriptPath()}`)
    return succeeded(runScript('preinstall.sh'), { failure: 'kill service-----', done: 'service kill' })
  }

  /** Asks the main window to offer a repair of the services. At most once per run, even if no window is there. */
  openMacAllServiceDialog() {
    const page = openMainWindow()?.page
    if (!this.isRepairRequested && page) {
      commonLog(`[openAllServiceDialog]:${SERVER_MESSAGE_ENUM.OPEN_DIALOG}`)
      page.send(SERVER_MESSAGE_ENUM.OPEN_DIALOG)
    }
    this.isRepairRequested = true
  }

  openMacAllService() {
    this.setRelaunchflags()
    return this.startRelationService('repair')
  }
}

const getPkgScriptPath = () => join(appPaths.resources, 'uninstall')

/** Returns the exit code. The services that the script starts keep running. */
function runScript(name: string, args: string[] = []): Promise<number | null> {
  const script = startProgram(join(getPkgScriptPath(), name), args, { stdio: 'ignore', detached: true })
  return new Promise((resolve, reject) => script.once('error', reject).once('close', resolve))
}

async function succeeded(ended: Promise<number | null>, texts: { failure: string; done: string }): Promise<0> {
  const code = await ended.catch((error) => {
    commonLog(texts.failure + error)
    throw error
  })
  if (code === 0) {
    commonLog(`${texts.done} success`)
    return 0
  }
  commonLog(`${texts.done} fail`, 'error')
  throw code
}

declare module '@/base/common/storage' {
  interface StoredValues {
    [KILL]: UPDATE_KILL_SERVICE_FLAGS
    [RESTART_NOW]: UPDATE_RESTRAT_NOW_FLAGS
  }
}
