/** The main process's managers that have to do with connecting, in one place. Those that live above this folder are handed in. */
import { PathUtil } from '@/base/main/paths'
import { HistoryPhoneManager } from './history-phone-manager'

export interface ManagersAbove {
  /** Shows a toast of the system. */
  toastManager: { toast(toast: { title: string; msg: string }): void }
  /** The local server, which phones and services call. */
  httpServer: { CreateHttpServer(): unknown; DestoryHttpServer(): unknown }
  windowsServiceManager: object
  mirrorProcessManager: object
}

export class ConnectionManager {
  static readonly #instance = new ConnectionManager()
  static getInstance = () => ConnectionManager.#instance

  #above: Partial<ManagersAbove> = {}

  handIn(managers: Partial<ManagersAbove>) {
    this.#above = { ...this.#above, ...managers }
  }

  getHistoryPhoneManager = () => HistoryPhoneManager.getInstance()
  getPathUtil = () => PathUtil
  getToastManager = () => this.#above.toastManager
  getHttpServer = () => this.#above.httpServer
  getWindowsServiceManager = () => this.#above.windowsServiceManager
  getMirrorProcessManager = () => this.#above.mirrorProcessManager
}
