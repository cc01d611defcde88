/** The start of the main process, once it knows that it is the only instance: what happens at once, and when ready. */
import os from 'node:os'
import '@/base/common/app-channels'
import { getIniData } from '@/base/main/config-ini'
import { getDeviceId } from '@/base/main/device-id'
import { writePageLogs } from '@/base/main/logger'
import { answerProgramFacts } from '@/base/main/program-facts'
import { getCountryCodeByOsLocaleSet, handleExEnv } from '@/base/main/region'
import { getSysVersion } from '@/base/main/system-version'
import { explain } from '@/base/main/texts'
import { getAppVersion } from '@/base/common/build'
import { Storage } from '@/base/common/storage'
import { databasesAtRest } from '@/data/main/database-thread'
import { app } from '@/platform/main/app'
import { appPaths } from '@/platform/main/app-paths'
import { setExplanation } from '@/platform/main/dialogs'
import { displays } from '@/platform/main/displays'
import { answerLocalPaths } from '@/platform/main/dropped-files'
import { serveFiles } from '@/platform/main/files/service'
import { facts, isMac } from '@/platform/main/facts'
import { endLeftPrograms } from '@/platform/main/left-programs'
import { removeLeftPaths, removeTemporaryPaths } from '@/platform/main/temporary-paths'
import { registerScheme } from '@/platform/main/url-scheme'
import { forgetPendingInstallation, hasPostponedInstallation, UpdateManager } from '@/upgrade/main/update-manager'
import { offerOperations } from '../bridge/all-operations'
import { initBridgeListener } from '@/base/main/bridge'
import { openMainWindow } from '@/base/main/main-window'
import { answerPages } from '../channels/all-channels'
import { installFeatures } from '../features'
import { initAppLifecycle } from '../lifecycle'
import { registerCrashReporter } from '../logs/crash-reports'
import { removeForgottenLogs } from '../logs/log-channels'
import { relayToNotificationWindows } from '../windows/notification-windows'
import { displayMetricsChanged, rememberUsableHeight } from '../windows/display-zoom'
import { DunmereServiceSDKProcessMain } from '@/helper-programs/main/launchers/helper-programs'
import { startServices } from '../services/start'
import { startTamberlin, getLiveBroadcastSoftwares } from '../services/tools/mirroring-tools'
import type { StartSwitches } from './command-line'
import { storeConnectionRequest } from './connection-request'
import { openFirstWindows } from './first-windows'
import { storeHardwareInfo } from './hardware-info'
import { onWindowMounted } from './window-mounted'

export { onSecondStart } from './second-start'

/** Links that begin with it bring the program up. */
const OWN_SCHEME = 'myapp'
const LATER_MS = 300
const LIVE_SOFTWARE_POLL_MS = 60_000
/** How long the program's end waits for a write that another program's lock holds up. */
const LOCKED_DATABASE_MS = 5000

/** What doesn't need a window. The browser is starting meanwhile. */
export function init(switches: StartSwitches) {
  void removeLeftovers().then(startPrograms)
  registerCrashReporter()
  setExplanation(explain)
  app.beforeEnd(removeTemporaryPaths)
  app.beforeEnd(databasesAtRest, LOCKED_DATABASE_MS)
  getDeviceId()
  Storage.setItem('bootStartTime', Date.now())
  __log.info(`commandLine:${JSON.stringify(switches)}`)
  storeConnectionRequest(switches)
  if (switches.source === 'roreVidovuv' && switches.action === 'login') Storage.setItem('openLoginFlag', 1)
  Storage.setItem('systemVersion', getSysVersion())
  logSystemInfo()
  __log.info('应用激活')
  initAppLifecycle()
  void getIniData()
  handleExEnv()
  Storage.setItem('channelCode', process.env.CHANNEL_CODE ?? '')
  void getCountryCodeByOsLocaleSet()
  answerAllPages()
  startServices()
  installFeatures()
}

function answerAllPages() {
  writePageLogs()
  answerProgramFacts()
  answerLocalPaths()
  serveFiles()
  initBridgeListener(() => openMainWindow() !== undefined)
  offerOperations()
  answerPages()
  relayToNotificationWindows()
  onWindowMounted()
}

/** Helper programs that run from the start. Later on, starting them would keep the first page waiting. */
function startPrograms() {
  if (app.isEnding) return
  DunmereServiceSDKProcessMain.getInstance().launchWorkerProcess()
  startTamberlin()
}

function logSystemInfo() {
  const frame = '*********  system info  *********'
  const memory = { total: os.totalmem(), free: os.freemem() }
  const lines = [
    `process argv:${JSON.stringify(process.argv)}`,
    `app version:${getAppVersion()}`,
    `platform:${facts.platform}`,
    `system version:${facts.version}`,
    `system memory:${JSON.stringify(memory)}`,
    `app data:${appPaths.appData}`,
  ]
  for (const line of [frame, ...lines, frame]) __log.info(line)
}

/** The second half of the start, once the browser is running. */
export async function onReady() {
  __launchTimeLog.appReady = Date.now() - __launchTimeLog.appReady
  rememberUsableHeight()
  displays.on('changed', displayMetricsChanged)
  const opened = hasPostponedInstallation() ? UpdateManager.getInstance().downloadNotInstalled() : openFirstWindows()
  if (isMac()) forgetPendingInstallation()
  else if (!Storage.has('usbAutoOpenBrolane')) Storage.setItem('usbAutoOpenBrolane', false)
  Storage.removeItem('subWinSize')
  setTimeout(startLaterWork, LATER_MS)
  await opened
}

/** What the first screen doesn't need. */
function startLaterWork() {
  void removeForgottenLogs()
  registerScheme(OWN_SCHEME).catch((error) => __log.error(`${OWN_SCHEME} could not be registered: `, error))
  const poll = setInterval(() => {
    const found = Storage.getItem('liveBroadcastSoftwares')
    if (Array.isArray(found) && found.length) clearInterval(poll)
    void getLiveBroadcastSoftwares()
  }, LIVE_SOFTWARE_POLL_MS)
  void storeHardwareInfo()
}

/** Removes the programs and files that a killed run has left. Helper programs start only after this. */
async function removeLeftovers() {
  try {
    await endLeftPrograms()
    await removeLeftPaths()
  } catch (error) {
    __log.error('Leftovers of an earlier run could not be removed: ', error)
  }
}
