/** What happens when a page's process has ended: the user chooses between a new start and the end of the program. */
import { app } from '@/platform/main/app'
import { showMessage } from '@/platform/main/dialogs'
import { allWindows, type AppWindow } from '@/platform/main/windows'
import { openMainWindow } from '../globals'

const BUTTONS = ['退出', '重新加载']
const RELOAD = 1

export function askAfterCrash(message = '抱歉，Quor汀岚坊运行异常，请点击重新加载或退出应用。'): Promise<number> {
  return showMessage({ title: 'Quor汀岚坊', message, buttons: BUTTONS })
}

/** Does what the user chose in the crash dialog. */
export function answerCrash(button: number, logPrefix = '') {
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

/** The main window's own handlers; the application's lifecycle has one for every window beside them. */
export function addRenderProcessCrashed(window: AppWindow) {
  window.page.on('gone', async (reason) => {
    __log.info('[addRenderProcessCrashed] -crashed')
    __log.info(`[addRenderProcessCrashed] - render-process-gone:${JSON.stringify({ reason })}`)
    // The dead page can't be asked whether the program may quit.
    globalThis.__quitFlag = true
    const button = await askAfterCrash('抱歉，Quor汀岚坊运行异常，请点击重新加载或退出应用.')
    answerCrash(button, '[addRenderProcessCrashed]')
  })
}
