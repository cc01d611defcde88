/**
 * The program's answers to being activated, asked to quit, and ended. While a task of the main window's page must not
 * be cut off, a quit waits for the page's word.
 */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { Storage } from '@/base/common/storage'
import { openMainWindow } from '@/base/main/main-window'
import { app } from '@/platform/main/app'
import { on } from '@/platform/main/channels'
import { isMac, isWindows } from '@/platform/main/facts'
import { removeTray } from '@/platform/main/tray'
import { windowsOpened, type WindowPage } from '@/platform/main/windows'
import { QUIT_MODE } from './globals'
import { ApplicationMananger } from '@/helper-programs/main/helper-hub'
import { httpServer } from './services/server/http-server'
import { createWindow } from './windows/main-window'
import { SILENCE_MS, watchPage } from './windows/page-watch'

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
  windowsOpened.on('opened', watchPage)
}

/** The tasks of a hung page don't delay the quit. */
async function quitWhenSilent(page: WindowPage) {
  // A page that has given its word may close before it answers.
  if ((await page.answersWithin(SILENCE_MS)) || globalThis.__quitFlag) return
  __log.error("[app lifecycle] the main window's page has stopped working: quitting without its word")
  globalThis.__quitFlag = true
  app.quit()
}

function activate() {
  __log.info('[app lifecycle] activate')
  const window = openMainWindow()
  if (!window) return createWindow()
  __log.info('[app lifecycle] activate welcome')
  window.show()
  window.page.send(APP_MESSAGE_ENUM.EXPORT_BROLANE_REPORT)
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
