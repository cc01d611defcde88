/** Asks the user about a page that has died or hangs: a new start of the program, or its end. */
import { app } from '@/platform/main/app'
import { showMessage } from '@/platform/main/dialogs'
import { allWindows, type AppWindow } from '@/platform/main/windows'
import { openMainWindow } from '../globals'

const BUTTONS = ['退出', '重新加载']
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
  const message = '抱歉，Quor汀岚坊运行异常，请点击重新加载或退出应用。'
  const question = { title: 'Quor汀岚坊', message, buttons: BUTTONS, signal: hasRecovered }
  const button = await showMessage(question).finally(() => (isAsking = false))
  __log.info(`${logPrefix}[render-process-gone] - ${button}`)
  if (button === RELOAD) reloadWindow(logPrefix)
  else if (button !== undefined || isMainPageGone || !openMainWindow()) app.quit()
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

/** The application's lifecycle asks the user, as for every window. */
export function addRenderProcessCrashed(window: AppWindow) {
  window.page.on('gone', (reason) => {
    __log.info(`[addRenderProcessCrashed] - render-process-gone:${JSON.stringify({ reason })}`)
    // The dead page can't be asked whether the program may quit.
    globalThis.__quitFlag = true
    isMainPageGone = true
  })
}
