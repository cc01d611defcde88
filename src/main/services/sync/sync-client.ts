/**
 * `SyncServiceManager`: the program's one connection to the local sync service, which keeps notes, calendar and album in
 * step with phone and cloud. Windows send their commands through it, and every message of the service goes to all of
 * them. Commands that find the service down wait until it is back.
 */
import { WebSocket } from 'ws'
import { PORTS } from '@/base/common/ports'
import { APP_MESSAGE_ENUM } from '@/base/common/app-channels'
import { AES } from '@/base/common/cipher'
import { commonLog } from '@/base/common/log'
import {
  allModulesEvery,
  CommonMsg,
  modfyLoopTime,
  SyncModuleEnum,
  type SyncServiceMessage,
} from '@/base/common/sync-messages'
import { storedLogin } from '@/base/common/user'
import { isMainWindowClosed, openMainWindow } from '@/base/main/main-window'
import { appPaths } from '@/platform/main/app-paths'
import { isMac, isWindows } from '@/platform/main/facts'
import { RelationServiceManager } from '../mac-services'
import { ToolsManager } from '../tools/tools-manager'
import { recordWsBreakLog } from './break-diagnostics'
import { WaitingFrames, type SyncFrame } from './waiting-frames'
import { withoutTokens } from './without-tokens'

export enum SYNC_CONNECT_STATUS {
  CONNECT_READ = 0,
  CONNECT_SUCCESS = 1,
  CONNECT_ERROR = 2,
}

declare global {
  /** The one sync client. */
  var __quorSyncManager: SyncServiceManager | undefined
  /** The client's connection state; undefined until its first change. */
  var connectStatus: SYNC_CONNECT_STATUS | undefined
}

const RECONNECT_MS = 9000
const FAILURES_UNTIL_REPAIR = 10

/** Messages that come too often for the log, whatever module they are about. */
const blackListLogs = new Set([
  'HAS_NEW_DATA',
  'SYNC_PROCESS_NOTIFY',
  'QUERY_SYNC_PROCESS',
  'HAS_ALBUM_DATA',
  'START_SYNC',
  'END_SYNC',
  'TOKEN_EXPIRE',
  'NOTE_DATA_CHANGE',
  'DOCUMENT_SYNC_PROGRESS',
  'DOWNLOAD_DOCUMENT_RECYCLE_BIN_PROGRESS',
])

export class SyncServiceManager {
  static readonly baseUrl = `ws://127.0.0.1:${PORTS.syncService}`
  private static instance?: SyncServiceManager

  connectStatus = SYNC_CONNECT_STATUS.CONNECT_READ
  private ws?: WebSocket
  private timer?: NodeJS.Timeout
  private connectFailCount = 0
  private readonly waiting = new WaitingFrames()
  private readonly windowSyncInstanceMap = new Map<string, (message: SyncServiceMessage) => void>()

  /** The first call connects, and publishes the client as a global. */
  static getInstance(): SyncServiceManager {
    if (!this.instance) {
      commonLog('[new SyncServiceManager].......')
      this.instance = new this()
      globalThis.__quorSyncManager = this.instance
    }
    return this.instance
  }

  constructor(
    private readonly baseUrl = SyncServiceManager.baseUrl,
    private readonly reconnectMs = RECONNECT_MS,
  ) {
    commonLog('connect syncService init', 'error')
    void this.connectServer()
  }

  /** True once the connection is open, undefined after its first failure. Never rejects. */
  connectServer(): Promise<true | undefined> {
    commonLog('runing in connectToWebSocketServer ')
    // One message for each turn of the event loop: a sync of a thousand notes sends as many at once.
    const client = new WebSocket(this.baseUrl, { handshakeTimeout: this.reconnectMs, allowSynchronousEvents: false })
    this.ws = client
    // An earlier connection may end long after a later one has taken its place.
    const isOvertaken = () => this.ws !== undefined && this.ws !== client
    return new Promise((resolve) => {
      client.on('open', () => {
        this.onOpen()
        resolve(true)
      })
      client.on('error', (error) => {
        commonLog(`connect syncService onerror: ${JSON.stringify({ message: error.message })}`, 'error')
        if (!isOvertaken()) this.onFailure()
        resolve(undefined)
      })
      client.on('close', (code, reason) => {
        commonLog(`connect syncService close: ${JSON.stringify({ code, reason: String(reason) })}`, 'error')
        if (!isOvertaken()) this.onEnd()
        resolve(undefined)
      })
      client.on('message', (data) => this.onMessage(String(data)))
    })
  }

  /** Sends a frame, or keeps it until the service is back. `done` is called either way. */
  async sendServiceMsg(frame: SyncFrame, done?: () => void): Promise<void> {
    const { cmd } = frame.msg
    if (this.ws) {
      commonLog(`[framework sendMsg]: ${cmd}`)
      try {
        await sendText(this.ws, JSON.stringify(frame))
      } catch (error) {
        commonLog(`[framework sendMsg error]: ${error}`)
        this.waiting.addErrorTask(frame)
      }
    } else {
      commonLog(`[framework sendMsg ws is null]: ${cmd}`)
      this.waiting.addErrorTask(frame)
    }
    done?.()
  }

  /** The service lives on when this program ends, and then need hardly look for changes. */
  async sleepPollingRate() {
    const exdata = JSON.stringify(allModulesEvery(modfyLoopTime.MODIFY_LOOP_TIME_8H))
    const msg = { cmd: CommonMsg.MODIFY_LOOP_TIME, exdata, taskId: 0 }
    await this.sendServiceMsg({ moduleId: SyncModuleEnum.SYNC_MODULE_COMMON, msg })
  }

  /** The window's callback gets every message of the service from now on. */
  addWindowsSyncInstance({
    callback,
    winId,
  }: {
    callback: (message: SyncServiceMessage) => void
    winId: number | string
  }) {
    this.windowSyncInstanceMap.set(String(winId), callback)
    commonLog(`window[${winId}]addWindowsSyncInstance:${winId}`)
  }

  removeWindowsSyncInstance(winId: number | string) {
    this.windowSyncInstanceMap.delete(String(winId))
    commonLog(`[websocket]removeWindowsSyncInstance-----${winId}`)
  }

  repairWinService() {
    ToolsManager.getInstance().repairService()
    commonLog('ToolsManagerInstance.repairService')
  }

  closeConnection() {
    this.ws?.close()
    this.ws = undefined
  }

  private setStatus(status: SYNC_CONNECT_STATUS) {
    this.connectStatus = status
    globalThis.connectStatus = status
  }

  private onOpen() {
    this.setStatus(SYNC_CONNECT_STATUS.CONNECT_SUCCESS)
    clearTimeout(this.timer)
    this.timer = undefined
    commonLog('CONNECT SYNC_SERVER WINDOW_RESTORE_MESSAGE')
    // The windows then send the service their polling intervals again.
    openMainWindow()?.page.send(APP_MESSAGE_ENUM.WINDOW_RESTORE_MESSAGE)
    if (isWindows()) {
      const msg = { cmd: CommonMsg.USER_APPDATA_CHANGE, exdata: appPaths.appData, taskId: 0 }
      void this.sendServiceMsg({ moduleId: SyncModuleEnum.SYNC_MODULE_COMMON, msg })
    }
    for (const frame of this.waiting.takeAll()) void this.sendServiceMsg(frame)
  }

  private onFailure() {
    this.connectFailCount++
    if (this.connectFailCount === FAILURES_UNTIL_REPAIR) {
      commonLog('restart service', 'error')
      if (isMac()) RelationServiceManager.getInstance().openMacAllServiceDialog()
    }
    this.onEnd()
  }

  private onEnd() {
    this.setStatus(SYNC_CONNECT_STATUS.CONNECT_ERROR)
    this.closeConnection()
    this.reconnection()
    void recordWsBreakLog()
  }

  private reconnection() {
    if (this.timer) return
    this.timer = setTimeout(() => {
      this.timer = undefined
      void this.connectServer()
    }, this.reconnectMs)
    this.timer.unref()
  }

  private onMessage(text: string) {
    if (!text) return
    try {
      this.sendToRenderMsg(JSON.parse(text))
    } catch (error) {
      commonLog(`[bridges]:receiveMsg error: ${error}`, 'error')
    }
  }

  private sendToRenderMsg({ moduleId, msg }: { moduleId: SyncModuleEnum; msg: SyncServiceMessage }) {
    if (isMainWindowClosed()) return commonLog('[bridges]:sendToRenderMsg: window is destroyed!')
    if (!blackListLogs.has(msg.cmd)) {
      const text = withoutTokens(msg, storedLogin()?.token)
      commonLog(`[bridges]:receiveMsg-[${msg.cmd}]:${AES.Encrypt(text)}`)
    }
    for (const callback of this.windowSyncInstanceMap.values()) callback({ ...msg, moduleId, taskId: msg.taskId + 1 })
  }
}

/** Resolves when the text is on its way, and rejects when the connection isn't open. */
function sendText(socket: WebSocket, text: string): Promise<void> {
  return new Promise((resolve, reject) => socket.send(text, (error) => (error ? reject(error) : resolve())))
}
