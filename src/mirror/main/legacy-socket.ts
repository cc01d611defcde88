/**
 * `MirroProcessManager`: serves the mirroring program's older way of talking to this program, a plain text websocket on
 * the local server's root path. It relays what comes there to the page, and answers the program's "close".
 */
import type { WebSocket } from 'ws'
import { commonLog } from '@/base/common/log'
import { sendStableIpcMessage, type PageHandle } from '@/platform/main/channels'
import '../common/launch'

const CLOSE = 'close'
const CLOSE_ANSWER_MS = 100

export class MirroProcessManager {
  private static instance?: MirroProcessManager
  private webContent?: PageHandle
  private ws?: WebSocket

  static getInstance() {
    return (this.instance ??= new this())
  }

  setWebContent(page: PageHandle) {
    this.webContent = page
  }

  /** A later socket takes the place of the held one, which keeps relaying until it closes. */
  initWs(socket: WebSocket) {
    this.ws = socket
    socket.on('message', (data) => {
      const text = String(data)
      if (text === CLOSE) setTimeout(() => this.killMirrorProcess(), CLOSE_ANSWER_MS).unref()
      sendStableIpcMessage(this.webContent, 'WS_MESSAGE', text)
    })
    socket.on('close', () => sendStableIpcMessage(this.webContent, 'WS_DISCONNECT'))
    socket.on('error', logFailure)
    sendStableIpcMessage(this.webContent, 'WS_CONNECTED')
  }

  wsSend(text: string) {
    this.ws?.send(text, (error) => error && logFailure(error))
  }

  isWs(): boolean {
    return this.ws !== undefined
  }

  killMirrorProcess() {
    this.wsSend(CLOSE)
    this.ws = undefined
  }
}

function logFailure(error: Error) {
  commonLog(`[MirroProcessManager] ${error}`)
}
