/** What happens when a page's process has ended: the user chooses between a new start and the end of the program. */
import { app } from '@/platform/main/app'
import { showMessage } from '@/platform/main/dialogs'
import { allWindows, type AppWindow } from '@/platform/main/windows'
import { openMainWindow } from '../globals'

const BUTTONS = ['退出', '重新加载']
const RELOAD = 1

let isAsking = false

/** Asks the user, and does what is chosen. Once is enough when several pages end together. */
export async function recoverFromCrash(logPrefix = '') {
  if (isAsking) return
  isAsking = true
  const message = '抱歉，Quor汀岚坊运行异常，请点击重新加载或退出应用。'
  const button = await showMessage({ title: 'Quor汀岚坊', message, buttons: BUTTONS }).finally(() => (isAsking = false))
  __log.info(`${logPrefix}[render-process-gone] - ${button}`)
  if (button === RELOAD) reloadWindow(logPrefix)
  else app.quit()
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
  })
}
