/** Channels on which pages bring the main window forward, and what it is told for the user: another language, a failure. */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { delay } from '@/base/common/sleep'
import { openMainWindow, raiseMainWindow } from '@/base/main/main-window'
import { on } from '@/platform/main/channels'
import { onOpenFailed } from '@/platform/main/desktop'
import { welcomeWindowIsExist } from '../globals'

const ON_TOP_MS = 500

export function answerForMainWindow() {
  on(APP_MESSAGE_ENUM.OPEN_MAIN_BROWSER, () => {
    const window = openMainWindow()
    if (!window || welcomeWindowIsExist()) return __log.info('APP_MESSAGE_ENUM.OPEN_MAIN_BROWSER erro')
    window.setLooks({ alwaysOnTop: true })
    window.show()
    return delay(ON_TOP_MS, () => window.setLooks({ alwaysOnTop: false }))
  })
  on(APP_MESSAGE_ENUM.SEND_MAINWINDOW_SHOW, raiseMainWindow)
  onOpenFailed((target) => openMainWindow()?.page.send('desktop/openFailed', target))
  on(APP_MESSAGE_ENUM.APP_LANG_SCHEME_CHANGE, (_sender, change) => {
    openMainWindow()?.page.send(APP_MESSAGE_ENUM.APP_LANG_SCHEME_SYNC, change)
  })
}
