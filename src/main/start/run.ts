/** The second step of a start, while the browser is on its way: logs, store, and everything that makes up the program. */
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { keepCollectionsShort } from '@/base/main/garbage-collection'
import { Storage, setStorageBackend } from '@/base/common/storage'
import { flushLogs, flushLogsSync, initMainLog } from '@/base/main/logger'
import { isMainWindowClosed } from '@/base/main/main-window'
import { openStoreFile, shareStore } from '@/base/main/store-file'
import { app } from '@/platform/main/app'
import { appPaths } from '@/platform/main/app-paths'
import { onListenerFailure } from '@/platform/main/channels'
import type { Browser } from '@/platform/main/chromium/browser-process'
import { openShell } from '@/platform/main/chromium/shell'
import { displays, type Display } from '@/platform/main/displays'
import { hasDisplay } from '@/platform/main/facts'
import { answerTests } from '@/platform/main/test-link'
import { ownSecrets } from '@/platform/main/user-key'
import { createGlobals } from '../globals'
import type { StartSwitches } from './command-line'
import { endBySignal, isEndingBySignal } from './end-by-signal'

/**
 * How long a second start waits for what was under way before it: the browser's word that the user has closed the window,
 * or the last save of a program that quits.
 */
const LAST_CLOSE_MS = 1000

const launchedAt = Date.now() - Math.round(process.uptime() * 1000)

/** Ends a start that has nothing more to do. */
export function leave(message: string) {
  logEverything()
  __log.info(message)
  process.exit()
}

export async function run(browser: Browser, switches: StartSwitches) {
  keepCollectionsShort()
  logEverything()
  openStore()
  const opening = openShell(browser, {
    pagesFolder: appPaths.pages,
    lastDisplay: knownDisplay(),
    onEnd: endWithBrowser,
  }).catch((error) => {
    // Quitting during the start also ends the browser, which is no error.
    if (!app.isEnding) throw error
  })
  answerTests()
  if (browser.isHeadless) console.log('There is no display: Tolvane runs without visible windows.')
  const { init, onReady, onSecondStart } = await import('./init')
  init(switches)
  const shell = await opening
  if (shell && !app.isEnding) {
    rememberDisplay()
    void shell.engine().then((name) => __log.info(`web engine:${name}`))
    void onReady()
  }
  return {
    async onSecondStart(given: string[]): Promise<boolean> {
      if (givesWay()) return false
      onSecondStart(given)
      await wait(LAST_CLOSE_MS)
      return !givesWay()
    },
  }
}

/** Whether a second start has to take this instance's place. */
function givesWay(): boolean {
  // Without its main window the program is of no use, although a notification's window may still be open.
  if (isMainWindowClosed()) app.stop()
  return app.isEnding || isEndingBySignal()
}

function logEverything() {
  createGlobals(launchedAt)
  globalThis.__log = initMainLog()
  globalThis.__encryptLog = initMainLog({ encrypt: true })
  __log.info(`exe目录: ${appPaths.exeDir}`)
  onListenerFailure((channel, error) => __log.error(`${channel}: `, error))
  process.on('uncaughtException', (error) => __log.error('[main-process]uncaughtException', error))
  process.on('unhandledRejection', (error) => __log.error('[main-process]unhandledRejection', error))
  process.on('exit', flushLogsSync)
  app.beforeEnd(flushLogs)
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => void endBySignal())
}

function openStore() {
  const store = openStoreFile(join(appPaths.userData, 'store.json'), { keys: ['userInfo'], ...ownSecrets })
  setStorageBackend(store)
  shareStore(store)
  app.beforeEnd(() => store.flush())
  process.on('exit', () => store.flushSync())
}

/** Undefined at the first start, and when the stored value is damaged: the screen is measured then. */
function knownDisplay(): Display | undefined {
  const display = Storage.getItem('lastDisplay')
  const { x, y, width, height } = display?.workArea ?? {}
  return [x, y, width, height, display?.scaleFactor].every(Number.isFinite) ? display : undefined
}

/** Stores the display for the next start, which then needn't wait to measure it. */
function rememberDisplay() {
  const remember = () => Storage.setItem('lastDisplay', displays.primary)
  remember()
  displays.on('changed', remember)
}

/** There is no code when the browser was killed. */
async function endWithBrowser(code: number | null) {
  if (code === 0 || app.isEnding) return app.windowsAllClosed()
  __log.error(`The browser has ended with code ${code}`)
  console.error('The browser that shows the windows of Tolvane has ended unexpectedly.')
  if (!hasDisplay()) return app.stop(1)
  const { recoverFromCrash } = await import('../windows/page-crash')
  await recoverFromCrash('[browser ended]')
}

declare module '@/base/common/storage' {
  interface StoredValues {
    lastDisplay: Display
  }
}
