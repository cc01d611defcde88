/**
 * What closing the main window means: hide (macOS), quit, or first ask the page for its running tasks. A close is held
 * back or let go at the moment of the request.
 */
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { CloseMode } from '@/base/common/app-vocabulary'
import { Storage } from '@/base/common/storage'
import { sendMsgToRender } from '@/base/main/main-window'
import { app } from '@/platform/main/app'
import { isMac, isWindows } from '@/platform/main/facts'
import type { AppWindow, CloseRequest } from '@/platform/main/windows'
import { MAIN_WINDOW } from '../globals'
import { RelationServiceManager } from '../services/mac-services'

export function onCloseMainWindow(window: AppWindow) {
  // A window that leaves full screen can only be hidden once it has left it.
  let hidesAfterFullScreen = false
  window.on('leave-full-screen', () => {
    if (hidesAfterFullScreen) window.hide()
    hidesAfterFullScreen = false
  })

  window.on('close', (request) => {
    __log.info('尝试关闭窗体')
    try {
      if (isMac()) {
        __log.info('mac quit')
        if (window.isFullScreen()) __mainWindowState.resetStateToDefault()
        if (stopsServicesFirst(window, request)) return
      }
      if (isWindows() && window.isMaximized()) __mainWindowState.resetStateToDefault()
      if (globalThis.__quitFromUpdate) {
        globalThis.__quitFromUpdate = false
        globalThis.__quitFlag = true
        __log.info('退出应用,将同步频率休眠 __quitFromUpdate')
        return
      }
      const mode = Storage.getItem('closeMode') ?? CloseMode.HIDE
      if (isMac() && !globalThis.__quitFromDock && mode === CloseMode.HIDE) {
        request.hold()
        hidesAfterFullScreen = window.isFullScreen()
        hideToDock(window)
        return
      }
      if (globalThis.__quitFlag) {
        closeOtherWindows(window)
        return
      }
      __log.info('[window close] quitflag check')
      request.hold()
      app.quit()
    } catch (error) {
      __log.error(`close error:${error}`)
      void app.exit(1)
    }
  })
}

function hideToDock(window: AppWindow) {
  __log.info('mac hide to dock')
  globalThis.__clickQuitFromDock = true
  window.page.send(APP_MESSAGE_ENUM.WINDOW_MIN_MESSAGE)
  if (window.isFullScreen()) window.setFullScreen(false)
  else window.hide()
  Storage.setItem('closeHideStatus', 1)
}

function closeOtherWindows(mainWindow: AppWindow) {
  __log.info('[window close] closewindow')
  try {
    for (const [name, window] of globalThis.__windows) if (name !== MAIN_WINDOW && window !== mainWindow) window.close()
    closeNotificationWindows()
  } catch (error) {
    __log.error(`closeWindow error:${error}`)
    app.quit()
  }
  __log.info('[window close] closewindow complete')
}

function closeNotificationWindows() {
  for (const window of globalThis.__transparentWindows.values()) {
    if (isMac()) window.destroy()
    else window.close()
  }
}

/** macOS, on the way to an update: the local services are stopped before the window goes. True when that is under way. */
function stopsServicesFirst(window: AppWindow, request: CloseRequest): boolean {
  const services = RelationServiceManager.getInstance()
  if (!services.isKillServiceflags()) return false
  __log.info('app quit and update sucess')
  request.hold()
  void stopServices(services, window)
  return true
}

async function stopServices(services: RelationServiceManager, window: AppWindow) {
  sendMsgToRender(APP_MESSAGE_ENUM.SERVICE_STOPPING_MESSAGE)
  await services.killRelationService().catch((error) => __log.error(`kill service error:${error}`))
  sendMsgToRender(APP_MESSAGE_ENUM.SERVICE_STOP_COMPLETE_MESSAGE)
  __log.info('app quit and update sucess2')
  // The close was only delayed to stop the services, so go on with it now.
  if (!services.isRestartNowflags()) return window.close()
  __log.info('app quit by quitAndInstall')
  closeNotificationWindows()
  services.resetRestartNowflags()
  // The updater is waiting for this program to end, and installs then.
  app.quit()
}
