/** `ConnectionManager`: the main process's managers that have to do with connecting, in one place. */
import { PathUtil } from '@/base/main/paths'
import { HistoryPhoneManager } from '@/connection/main/history-phone-manager'
import { MirroProcessManager } from '@/mirror/main/legacy-socket'
import { ToastManager } from './notifications/toast-programs'
import { httpServer } from './services/server/http-server'
import { WinServicesManager } from './services/windows-services'

/**
 * Keeps no managers itself: each getter asks for the shared instance when it is called, so
 * creating this object fetches none of them.
 */
export class ConnectionManager {
  /**
   * Created as soon as the class is evaluated, so `getInstance` returns the same object each time.
   */
  private static readonly instance = new ConnectionManager()
  static getInstance = () => ConnectionManager.instance

  /** @public */
  getHistoryPhoneManager = () => HistoryPhoneManager.getInstance()
  /** @public */
  getPathUtil = () => PathUtil
  /** @public */
  getToastManager = () => ToastManager.getInstance()
  /**
   * An arrow function in a field, so it can be passed on without its object.
   */
  getHttpServer = () => httpServer
  /** @public */
  getWindowsServiceManager = () => WinServicesManager.getInstance()
  getMirrorProcessManager = () => MirroProcessManager.getInstance()
}
