/** Gives the main window's page to everything that talks to it, each time the page is mounted. */
import { WINDOW_MESSAGE_ENUM } from '@/base/common/app-channels'
import { ConnectionManager } from '@/connection/main/connection-manager'
import { DeviceManager } from '@/connection/main/device-manager'
import { on } from '@/platform/main/channels'
import { openMainWindow } from '../globals'
import { ToastManager } from '../notifications/toast-programs'
import { ApplicationMananger } from '@/helper-programs/main/helper-hub'
import { setMainWindow } from '../services/main-window'
import { httpServer } from '../services/server/http-server'
import { WinServicesManager } from '../services/windows-services'
import { doConnectionRequest } from './connection-request'

export function onWindowMounted() {
  on(WINDOW_MESSAGE_ENUM.WINDOW_MOUNTED, () => {
    __log.info('WINDOW_MOUNTED')
    const devices = DeviceManager.getInstance()
    const window = openMainWindow()
    if (window) {
      __log.info('did-finish-load2')
      setMainWindow(window)
      devices.setWebContent(window.page)
      ApplicationMananger.getInstance().setWebContent(window.page)
    }
    ConnectionManager.getInstance().handIn({
      httpServer,
      toastManager: ToastManager.getInstance(),
      windowsServiceManager: WinServicesManager.getInstance(),
    })
    __log.info('connect manager mounted')
    void httpServer.DestoryHttpServer()
    httpServer.CreateHttpServer()
    doConnectionRequest(true)
  })
}
