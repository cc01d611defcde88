/**
 * `ApplicationMananger`: the one hub between the native helper programs and their connections in the main window's page.
 * Helpers register with their websocket at the local server, under an `appHashId` that names one running program; the
 * page starts, calls and stops them with packets on the channel `APP_PROCESS_COMMUNICATION`.
 */
import type { WebSocket } from 'ws'
import { on, type PageHandle } from '@/platform/main/channels'
import {
  APPIPCMsgType,
  AppProcessMsgType,
  AppProcessName,
  type PacketToHub,
  type PacketToPage,
} from '@/protocol/common/helper-programs'
import { ConnectionMainEvent } from '@/protocol/common/main-channels'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import type { ApplicationProcess, LaunchParams } from './launchers/application-process'
import {
  BackupApplicationMain,
  exampleProcessMain,
  QuorScreenCaptureProcessMain,
  RemoteControlMain,
  TindrelProcessMain,
  XDFSClientProcessMain,
  XDFSServerProcessMain,
} from './launchers/helper-programs'
import { KeyboardMouseCoordinationMain } from './launchers/relay'
import { withoutKeys } from '@/base/common/without-keys'
import { limitedLog } from '@/base/main/limited-log'

/** Between module name and `appHashId` in a helper's address. */
const SEPARATOR = '$-$'
const LIST_PUSH_MS = 1000
/** A helper that leaves this much unread has stopped reading, and would fill this program's memory. */
const MAX_UNREAD_BYTES = 64 * 1024 * 1024

/** Frames that contain every word of one group aren't logged: they come in floods, or carry the login token. */
const QUIET = [['DRAG_COMMON_LOGIC:', 'inTransmission'], ['fileTransferRecord', 'fileName'], ['system:login']]
const QUIET_FROM_HELPERS = [...QUIET, ['AlbumBackupInfo']]
const isQuiet = (text: string, groups = QUIET) => groups.some((words) => words.every((word) => text.includes(word)))

/** Ended with this program, in this order. Remote control is meant to live on. */
const KILLED_AT_QUIT = [
  AppProcessName.EXAMPLE,
  AppProcessName.QUORSCREEN,
  AppProcessName.XDFS_SERVER,
  AppProcessName.XDFS_CLIENT,
  AppProcessName.TINDREL,
  AppProcessName.KEYBOARD_MOUSE_COORDINATION,
  AppProcessName.BACKUP,
  AppProcessName.QUOR_SCREEN_CAPTURE,
]
const KNOWN_MODULES = new Set<string>(Object.values(AppProcessName))

const write = limitedLog()
const log = (text: string) => write(`[ApplicationMananger] ${withoutKeys(text)}`)
const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null

interface Registration {
  socket: WebSocket
  /** A newer program has taken over this id, so this connection's frames are ignored. */
  isReplaced: boolean
}

export class ApplicationMananger {
  private static instance?: ApplicationMananger

  static getInstance() {
    return (this.instance ??= new this())
  }

  /** The launchers by helper. The mirroring program's comes from the mirroring feature. */
  readonly launchers = new Map<string, ApplicationProcess>([
    [AppProcessName.EXAMPLE, exampleProcessMain.getInstance()],
    [AppProcessName.KEYBOARD_MOUSE_COORDINATION, KeyboardMouseCoordinationMain.getInstance()],
    [AppProcessName.REMOTE_CONTROL, RemoteControlMain.getInstance()],
    [AppProcessName.XDFS_SERVER, XDFSServerProcessMain.getInstance()],
    [AppProcessName.XDFS_CLIENT, XDFSClientProcessMain.getInstance()],
    [AppProcessName.TINDREL, TindrelProcessMain.getInstance()],
    [AppProcessName.BACKUP, BackupApplicationMain.getInstance()],
    [AppProcessName.QUOR_SCREEN_CAPTURE, QuorScreenCaptureProcessMain.getInstance()],
  ])

  private readonly wsList = new Map<string, Registration>()
  /** Connections that were told to close and haven't yet. */
  private readonly closing = new Map<string, Registration>()
  /** Module name to the ids that are registered under it. */
  private readonly appHashIdList = new Map<string, Set<string>>()
  private page?: PageHandle
  private isQuitting = false
  private listPush?: NodeJS.Timeout
  private isListStale = false

  constructor() {
    on(ConnectionMainEvent.APP_PROCESS_COMMUNICATION, (_sender, packet) => this.onIpcMessage(packet))
  }

  /** Called each time the main window's page is mounted. A reloaded page is told which helpers are connected. */
  setWebContent(page: PageHandle) {
    this.page = page
    for (const appHashId of this.wsList.keys()) this.ipcSendHandle({ appHashId, type: APPIPCMsgType.OPEN })
  }

  /** Registers a helper's websocket; called by the local server. */
  addWs(appHashId: string, socket: WebSocket, moduleName: string) {
    log(`addWs: moduleName=${moduleName} appHashId=${appHashId}`)
    if (this.wsList.has(appHashId)) log(`Replacement occurs: moduleName=${moduleName} appHashId=${appHashId}`)
    this.forgetEarlier(appHashId)
    const registration: Registration = { socket, isReplaced: false }
    this.wsList.set(appHashId, registration)
    socket.on('message', (data) => {
      if (this.wsList.get(appHashId) !== registration) return
      // An exception here would end the reading of this connection for good.
      try {
        this.onWsMessage(appHashId, String(data))
      } catch (error) {
        log(`(appHashId=${appHashId}) onWsMessage err: ${error}`)
      }
    })
    socket.on('close', (code, reason) => {
      if (registration.isReplaced) return
      log(`moduleName=${moduleName} appHashId=${appHashId} onclose: code=${code} reason=${reason}`)
      this.onWsClose(appHashId, registration, code)
    })
    socket.on('error', (error) => {
      if (!registration.isReplaced) log(`appHashId=${appHashId} onWsError ${error}`)
    })
    this.ipcSendHandle({ appHashId, type: APPIPCMsgType.OPEN })
    this.dropFromModules(appHashId)
    const ids = this.appHashIdList.get(moduleName) ?? new Set()
    this.appHashIdList.set(moduleName, ids.add(appHashId))
    this.pushModuleList()
  }

  onIpcMessage(packet: PacketToHub) {
    if (!isRecord(packet)) return log(`bad packet: ${JSON.stringify(packet)}`)
    const { appHashId, type, payload } = packet
    switch (type) {
      case APPIPCMsgType.MESSAGE:
        return this.wsSendHandle(appHashId, payload)
      case APPIPCMsgType.OPEN:
        if (!isRecord(payload)) return log(`bad open packet: ${JSON.stringify(packet)}`)
        return void this.openHandle(payload.appName, appHashId, payload.params as LaunchParams)
      case APPIPCMsgType.CLOSE:
        if (typeof payload !== 'string') return log(`bad close packet: ${JSON.stringify(packet)}`)
        return this.wsSendHandle(appHashId, payload)
      case APPIPCMsgType.DESTROY:
        return this.destroyHandle(payload, appHashId)
      default:
        return log(`bad packet: ${JSON.stringify(packet)}`)
    }
  }

  /** Kills the helper programs. Every kill has been sent by the time this returns. */
  async killProcess(): Promise<void> {
    log('killProcess')
    this.isQuitting = true
    await Promise.all(
      KILLED_AT_QUIT.map((name) => {
        log(`killProcess ${name}`)
        return this.launchers.get(name)?.killProcess()
      }),
    )
  }

  /** A new program takes over the id, and earlier connections under it are ignored from now on. */
  private forgetEarlier(appHashId: string) {
    for (const earlier of [this.wsList.get(appHashId), this.closing.get(appHashId)]) {
      if (earlier) earlier.isReplaced = true
    }
    this.closing.delete(appHashId)
  }

  private dropFromModules(appHashId: string) {
    for (const [moduleName, ids] of this.appHashIdList) {
      ids.delete(appHashId)
      if (!ids.size && !KNOWN_MODULES.has(moduleName)) this.appHashIdList.delete(moduleName)
    }
  }

  private onWsMessage(appHashId: string, text: string) {
    if (text.startsWith(AppProcessMsgType.HEARTBEAT)) return this.onHeartbeatMsgHandle(appHashId, text)
    if (!isQuiet(text, QUIET_FROM_HELPERS)) log(`(appHashId=${appHashId}) onWsMessage: msg=${text}`)
    if (text.startsWith(AppProcessMsgType.CLOSE)) this.onCloseMsgHandle(appHashId, text)
    if (text.startsWith(AppProcessMsgType.FORWARD) && this.onForwardMsgHandle(text)) return
    this.ipcSendHandle({ appHashId, type: APPIPCMsgType.MESSAGE, payload: text })
  }

  private onHeartbeatMsgHandle(appHashId: string, text: string) {
    const msgId = readMsgId(text, AppProcessMsgType.HEARTBEAT)
    if (!msgId) return log(`onHeartbeatMsgHandle Bad data: ${text}`)
    this.send(appHashId, AppProcessMsgType.RECEIPT + JSON.stringify({ msgId }))
  }

  private onCloseMsgHandle(appHashId: string, text: string) {
    const msgId = readMsgId(text, AppProcessMsgType.CLOSE)
    if (msgId) this.wsSendHandle(appHashId, AppProcessMsgType.RECEIPT + JSON.stringify({ msgId }))
    else log(`onCloseMsgHandle Bad data: ${text}`)
  }

  /** Routes a frame to other helpers. False when it can't be parsed; it then goes to the page like any other frame. */
  private onForwardMsgHandle(text: string): boolean {
    let to: unknown
    try {
      ;({ to } = JSON.parse(text.slice(AppProcessMsgType.FORWARD.length)))
    } catch (error) {
      log(`onForwardMsgHandle data=${text} err: ${error}`)
      return false
    }
    to ??= []
    if (!Array.isArray(to) || !to.every((address) => typeof address === 'string')) {
      log(`onForwardMsgHandle Parameter err: ${JSON.stringify(to)}`)
      return true
    }
    if (!isQuiet(text, QUIET_FROM_HELPERS)) log(`onForwardMsgHandle data=${text}`)
    if (!to.length) this.sendBroadcastMsg(text)
    for (const address of to) {
      const [moduleName = '', appHashId = ''] = address.split(SEPARATOR)
      this.forwardMsg(moduleName, appHashId, text)
    }
    return true
  }

  private forwardMsg(module: string, appHashId: string, text: string) {
    const moduleName = module.toUpperCase()
    const ids = this.appHashIdList.get(moduleName)
    if (!ids) return log(`[forwardMsg] moduleName=${moduleName} appHashId=${appHashId} ws not found`)
    for (const id of ids) if (!appHashId || id === appHashId) this.wsSendHandle(id, text)
  }

  private sendBroadcastMsg(text: string) {
    for (const appHashId of this.wsList.keys()) this.wsSendHandle(appHashId, text)
  }

  private wsSendHandle(appHashId: string, text: string) {
    if (this.wsList.has(appHashId) && !isQuiet(text)) log(`(appHashId=${appHashId}) ws send: msg=${text}`)
    this.send(appHashId, text)
  }

  private send(appHashId: string, text: string) {
    const socket = this.wsList.get(appHashId)?.socket
    if (!socket) {
      const shown = isQuiet(text) ? '' : `; msg=${text}`
      return log(`(appHashId=${appHashId}) connection does not exist${shown}`)
    }
    socket.send(text)
    if (socket.bufferedAmount > MAX_UNREAD_BYTES) {
      log(`(appHashId=${appHashId}) has stopped reading and is disconnected`)
      socket.terminate()
    }
  }

  private ipcSendHandle(packet: PacketToPage) {
    if (this.isQuitting) return
    if (!this.page || this.page.isDestroyed()) {
      const payload = String(packet.payload)
      return log(`(appHashId=${packet.appHashId}) WebContent not set;msg=${isQuiet(payload) ? '' : payload}`)
    }
    this.page.send(ConnectionRendererEvent.APP_PROCESS_COMMUNICATION, packet)
  }

  private async openHandle(appName: AppProcessName, appHashId: string, params: LaunchParams) {
    log(`(appName = ${appName} appHashId=${appHashId}) openHandle`)
    // A program started now would never be killed.
    if (this.isQuitting) return
    try {
      const launcher = this.launchers.get(appName)
      if (!launcher) throw new Error('process does not exist')
      if (!this.wsList.has(appHashId)) this.forgetEarlier(appHashId)
      await launcher.launchProcess(appHashId, params, (isAlive) => {
        log(`(appName = ${appName} appHashId=${appHashId}) Alive:${isAlive}`)
        this.ipcSendHandle({ appHashId, type: APPIPCMsgType.PROCESS_ALIVE, payload: isAlive })
        if (isAlive && params?.isOnlyLaunch) this.ipcSendHandle({ appHashId, type: APPIPCMsgType.OPEN })
      })
    } catch (error) {
      log(`openHandle err:${error}`)
      this.ipcSendHandle({ appHashId, type: APPIPCMsgType.OPEN, payload: 'Process launch failed' })
    }
  }

  private destroyHandle(payload: { appName: string; isKillProcess: boolean }, appHashId: string) {
    if (!isRecord(payload) || !payload.appName) return log(`destroyHandle: appHashId=${appHashId} Parameter error`)
    const { appName, isKillProcess } = payload
    log(`destroyHandle: appName=${appName} appHashId=${appHashId} isKillProcess=${isKillProcess}`)
    const registration = this.wsList.get(appHashId)
    if (registration) {
      this.wsList.delete(appHashId)
      this.closing.set(appHashId, registration)
      registration.socket.close()
    }
    if (isKillProcess) {
      this.launchers
        .get(appName)
        ?.killProcess(appHashId)
        .catch((error) => log(`destroyHandle err: ${error}`))
    }
    this.dropFromModules(appHashId)
    this.pushModuleList()
  }

  private onWsClose(appHashId: string, registration: Registration, code: number) {
    if (this.closing.get(appHashId) === registration) this.closing.delete(appHashId)
    else {
      this.wsList.delete(appHashId)
      this.dropFromModules(appHashId)
      this.pushModuleList()
    }
    this.ipcSendHandle({ appHashId, type: APPIPCMsgType.CLOSE, payload: code })
  }

  private getAllModuleList(): string[] {
    return [...this.appHashIdList].flatMap(([moduleName, ids]) =>
      [...ids].map((id) => moduleName.toLowerCase() + SEPARATOR + id),
    )
  }

  /** Sends every helper the list of connected helpers: at once, and then at most once per interval. */
  private pushModuleList() {
    this.isListStale = true
    if (this.listPush) return
    this.isListStale = false
    const payload = JSON.stringify({ type: 'serviceList', data: this.getAllModuleList() })
    const body = { from: `system${SEPARATOR}system`, to: [], payload }
    this.sendBroadcastMsg(AppProcessMsgType.FORWARD + JSON.stringify(body))
    this.listPush = setTimeout(() => {
      this.listPush = undefined
      if (this.isListStale) this.pushModuleList()
    }, LIST_PUSH_MS)
    this.listPush.unref()
  }
}

function readMsgId(frame: string, prefix: AppProcessMsgType): unknown {
  try {
    return JSON.parse(frame.slice(prefix.length)).msgId
  } catch {
    return undefined
  }
}
