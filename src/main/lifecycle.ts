/**
 * The program's answers to being activated, asked to quit, and ended. While a task of the main window's page must not
 * be cut off, a quit waits for the page's word.
 */
import os from 'node:os'
import { setTimeout as wait } from 'node:timers/promises'
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { Storage } from '@/base/common/storage'
import { app } from '@/platform/main/app'
import { on } from '@/platform/main/channels'
import { isMac, isWindows } from '@/platform/main/facts'
import { removeTray } from '@/platform/main/tray'
import { windowsOpened, type AppWindow, type WindowPage } from '@/platform/main/windows'
import { openMainWindow, QUIT_MODE } from './globals'
import { ApplicationMananger } from '@/helper-programs/main/helper-hub'
import { httpServer } from './services/server/http-server'
import { createWindow } from './windows/main-window'
import { recoverFromCrash } from './windows/page-crash'

/** A page that doesn't answer for this long counts as hung, and its tasks no longer delay the quit. */
const SILENCE_MS = 5000
/** More than one time-out is needed, because a page is slow right after the computer wakes up. */
const SILENCES = 2

export function initAppLifecycle() {
  app.on('activate', activate)

  app.on('before-quit', (request) => {
    __log.info(`[app lifecycle] before-quit:${globalThis.__quitFlag}`)
    if (!globalThis.__quitFlag) {
      __log.info(`[app lifecycle] stop-quit:${globalThis.__quitFlag}`)
      const page = openMainWindow()?.page
      if (page) {
        request.hold()
        page.send(APP_MESSAGE_ENUM.QUIT_EVENT_CHECKT, QUIT_MODE)
        void quitWhenSilent(page)
      }
    }
    __log.info(`[app lifecycle] before-quit is console:${globalThis.__quitFlag}`)
    if (isMac()) globalThis.__quitFromDock = true
  })

  on(APP_MESSAGE_ENUM.QUIT_FLAG_CHANGE, (_sender, flag) => {
    __log.info(`[QUIT_FLAG_CHANGE]:${flag}`)
    globalThis.__quitFlag = false
  })
  on(APP_MESSAGE_ENUM.QUIT_EVENT_COMPLETE, (_sender, mode) => {
    __log.info(`[QUIT_EVENT_COMPLETE] :${mode}`)
    globalThis.__quitFlag = true
    app.quit()
  })

  app.on('will-quit', () => {
    __log.info('[app lifecycle] will-quit')
    __log.info('[app lifecycle] production will-quit false')
    quitClearTask()
  })
  app.on('quit', () => __log.info('[app lifecycle] quit'))
  windowsOpened.on('opened', (window) => {
    watchPageProcess(window)
    window.page.once('loaded', () => void watchForSilence(window.page))
  })
}

async function quitWhenSilent(page: WindowPage) {
  if (await page.answersWithin(SILENCE_MS)) return
  __log.error("[app lifecycle] the main window's page has stopped working: quitting without its word")
  globalThis.__quitFlag = true
  app.quit()
}

async function activate() {
  __log.info('[app lifecycle] activate')
  try {
    if (!globalThis.__mainWindow) return await createWindow()
    __log.info('[app lifecycle] activate welcome')
    const window = openMainWindow()
    if (!window) throw new Error('the main window was closed')
    window.show()
    window.page.send(APP_MESSAGE_ENUM.EXPORT_BROLANE_REPORT)
  } catch (error) {
    __log.error('[app lifecycle] activate error:', error)
    await createWindow()
  }
}

/** Starts all clean-up synchronously, since the exit waits for little after this. */
function quitClearTask() {
  if (isWindows()) {
    Storage.setItem('openTime', { openTime: '' })
    removeTray()
  }
  const programsEnded = ApplicationMananger.getInstance().killProcess()
  // A relay that the connect service runs is ended by a request, which must still get out.
  app.beforeEnd(() => programsEnded)
  const cleaned = [programsEnded, httpServer.DestoryHttpServer()]
  Promise.all(cleaned).then(
    () => __log.info('[app lifecycle] quitClearTask success!'),
    (error) => __log.error('[app lifecycle] quitClearTask error: ', error),
  )
}

/** Added to every window beside its own handlers, so that the user is asked whichever page dies. */
function watchPageProcess(window: AppWindow) {
  window.page.on('gone', (reason) => {
    const frame = '*********  render-process-gone  *********'
    const lines = [
      JSON.stringify({ reason }),
      `loadavg:${os.loadavg()}`,
      `totalmem:${os.totalmem()}`,
      `freemem:${os.freemem()}`,
    ]
    for (const line of [frame, ...lines, frame]) __log.info(line)
    void recoverFromCrash()
  })
}

/** The system can't close a window whose page hangs. The user is asked as if the page had died. */
async function watchForSilence(page: WindowPage) {
  for (let silences = 0; !page.isDestroyed();) {
    await wait(SILENCE_MS)
    silences = (await page.answersWithin(SILENCE_MS)) ? 0 : silences + 1
    if (silences !== SILENCES) continue
    __log.error('[app lifecycle] a page has stopped working')
    await recoverFromCrash()
  }
}
