/** Asks the user about a page that has died or hangs: a new start of the program, or its end. */
import { openMainWindow } from '@/base/main/main-window'
import { textOf } from '@/base/main/texts'
import { app } from '@/platform/main/app'
import { showMessage } from '@/platform/main/dialogs'
import { allWindows, type AppWindow } from '@/platform/main/windows'

/** The index of the button that starts the program again. */
const RELOAD = 1

let isAsking = false
let isMainPageGone = false

/**
 * Asks the user, and does what is chosen. Once is enough when several pages end together. `hasRecovered` takes the
 * question away. Closed without an answer, it changes nothing as long as the main window still has its page.
 */
export async function recoverFromCrash(logPrefix = '', hasRecovered?: AbortSignal) {
  if (isAsking) return
  isAsking = true
  const button = await ask(hasRecovered).finally(() => (isAsking = false))
  __log.info(`${logPrefix}[render-process-gone] - ${button}`)
  if (button === RELOAD) reloadWindow(logPrefix)
  else if (button !== undefined || isMainPageGone || !openMainWindow()) app.quit()
}

async function ask(signal?: AbortSignal) {
  const texts = ['crash-title', 'crash-question', 'crash-quit', 'crash-reload'] as const
  const [title, message, ...buttons] = await Promise.all(texts.map(textOf))
  return showMessage({ title: title!, message: message!, buttons, signal })
}

function reloadWindow(logPrefix: string) {
  const log = (step: string) => __log.info(`${logPrefix}[reloadWindow] - ${step}`)
  log('start')
  const mainWindow = openMainWindow()
  if (mainWindow) {
    log('reloadWindow')
    for (const window of allWindows()) if (window !== mainWindow) window.destroy()
    log('end')
  } else {
    log('relaunch')
  }
  app.relaunch()
  void app.exit(0)
}

/** Lets the program quit without its main page, which has died. `page-watch.ts` asks the user, as for every window. */
export function addRenderProcessCrashed(window: AppWindow) {
  window.page.on('gone', (reason) => {
    __log.info(`[addRenderProcessCrashed] - render-process-gone:${JSON.stringify({ reason })}`)
    // The dead page can't be asked whether the program may quit.
    globalThis.__quitFlag = true
    isMainPageGone = true
  })
}
