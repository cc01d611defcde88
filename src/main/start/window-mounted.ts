/** Gives the main window's page to everything that talks to it, each time the page is mounted. */
import { WINDOW_MESSAGE_ENUM } from '@/base/common/app-channels'
import { openMainWindow } from '@/base/main/main-window'
import { DeviceManager } from '@/connection/main/device-manager'
import { on } from '@/platform/main/channels'
import { ConnectionManager } from '../connection-manager'
import { ApplicationMananger } from '@/helper-programs/main/helper-hub'
import { doConnectionRequest } from './connection-request'

export function onWindowMounted() {
  on(WINDOW_MESSAGE_ENUM.WINDOW_MOUNTED, () => {
    __log.info('WINDOW_MOUNTED')
    const devices = DeviceManager.getInstance()
    const managers = ConnectionManager.getInstance()
    const window = openMainWindow()
    if (window) {
      __log.info('did-finish-load2')
      devices.setWebContent(window.page)
      ApplicationMananger.getInstance().setWebContent(window.page)
      managers.getMirrorProcessManager().setWebContent(window.page)
    }
    globalThis.__clickQuitFromDockRef = {
      getValue: () => globalThis.__clickQuitFromDock,
      clear: () => void (globalThis.__clickQuitFromDock = null),
    }
    __log.info('connect manager mounted')
    const httpServer = managers.getHttpServer()
    void httpServer.DestoryHttpServer()
    httpServer.CreateHttpServer()
    doConnectionRequest(true)
  })
}
