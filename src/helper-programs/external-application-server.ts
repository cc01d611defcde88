/**
 * `ExternalApplicationServer`: the page's connection to one native helper program. It opens and closes the program
 * through the hub, follows whether it is connected and alive, and exchanges events and calls with it.
 */
import { shallowRef } from 'vue'
import { commonLog } from '@/base/common/log'
import { guid } from '@/base/common/random-words'
import { APPIPCMsgType, AppProcessMsgType, type AppProcessName } from '@/protocol/common/helper-programs'
import { ExternalAppCommunicationChannel } from './communication-channel'
import { ConnectionStatus, ExternalApplicationBase, type ServedDevice } from './external-application-base'

/**
 * Passed on so that users of the server class can take the status enum from the same module.
 */
export { ConnectionStatus }

export enum APPRunningStatus {
  STARTED = 'STARTED',
  STARTING = 'STARTING',
  STOPPED = 'STOPPED',
}

/**
 * Emitted on the connection's own emitter, which also carries the events of the program under
 * their names and the receipts under their `msgId`.
 */
export enum APPPublicEvent {
  APP_CONNECTING = 'app:connecting',
  APP_CONNECTED = 'app:connected',
  APP_DISCONNECTED = 'app:disconnected',
  APP_CLOSE_MSG = 'app:close-msg',
  APP_PROCESS_ALIVE = 'app:process-alive',
}

const OPEN_MS = 15_000
const INVOKE_MS = 3000
/**
 * A program that does not acknowledge its close within this time is destroyed all the same.
 */
const CLOSE_MS = 1000

const STATUS_EVENTS = {
  [ConnectionStatus.CONNECTING]: APPPublicEvent.APP_CONNECTING,
  [ConnectionStatus.CONNECTED]: APPPublicEvent.APP_CONNECTED,
  [ConnectionStatus.DISCONNECTED]: APPPublicEvent.APP_DISCONNECTED,
}

/** The answer to a failed call, in either direction. */
export interface CallFailure {
  error: string
  /**
   * 0 means success, and the same record then holds the result in `data`. Failures without a code
   * of their own get -1.
   */
  errCode: number
  data?: unknown
}

/**
 * The JSON that follows a frame's prefix. `payload` is itself text, usually JSON again, as in
 * `msg:{"msgId":"1","name":"news","payload":"5"}`. The fields are optional because the program
 * fills them, so the handlers check those they need.
 */
interface Frame {
  deviceId?: string
  name?: string
  msgId?: string
  payload?: string
}

/**
 * A string passes unchanged, so JSON that a caller has already encoded is not encoded twice, while
 * `[1, 2]` becomes `"[1,2]"`. `undefined` stays undefined, and the key then drops out of the
 * frame.
 */
const asText = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value))

export class ExternalApplicationServer extends ExternalApplicationBase {
  readonly runningStatusRef = shallowRef(APPRunningStatus.STOPPED)
  /**
   * Kept apart from the connection status, because a program can lose its connection and still
   * run.
   */
  readonly processAliveRef = shallowRef(false)
  /** A single instance lives as long as the page, and so hears its program whenever it connects. */
  protected isSingleInstance = false
  private readonly channel = ExternalAppCommunicationChannel.getInstance()
  /**
   * The functions that end the current hub subscriptions. Empty while the connection listens to
   * nothing.
   */
  private subscriptions: (() => void)[] = []

  constructor(appName: AppProcessName, device?: ServedDevice, baseId?: string) {
    super(appName, device, baseId)
    this.initEvent()
    // Either of the two ends can come first, so this runs on both events and acts once both hold.
    // Leaving at the disconnect alone would miss the later news that the process has ended.
    // `isSingleInstance` is read when an event fires, not here, because the fields of a subclass
    // are set only after this constructor.
    const leaveWhenOver = () => {
      const isOver = !this.processAlive && this.connectionStatus === ConnectionStatus.DISCONNECTED
      if (isOver && !this.isSingleInstance) this.clearEvent()
    }
    this.on(APPPublicEvent.APP_DISCONNECTED, leaveWhenOver)
    this.on(APPPublicEvent.APP_PROCESS_ALIVE, leaveWhenOver)
  }

  get connectionStatus(): ConnectionStatus {
    return this.connectionStatusRef.value
  }

  /** Emits on every write, even when the status is unchanged. */
  set connectionStatus(status: ConnectionStatus) {
    // Written before the emit, because listeners such as `leaveWhenOver` read the status back from
    // here.
    this.connectionStatusRef.value = status
    this.emit(STATUS_EVENTS[status])
  }

  get processAlive(): boolean {
    return this.processAliveRef.value
  }

  set processAlive(isAlive: boolean) {
    this.processAliveRef.value = isAlive
    this.emit(APPPublicEvent.APP_PROCESS_ALIVE, isAlive)
  }

  get runningStatus(): APPRunningStatus {
    return this.runningStatusRef.value
  }

  /**
   * Unlike the other two states, this one emits no event. Only the ref tells of a change.
   */
  set runningStatus(status: APPRunningStatus) {
    this.runningStatusRef.value = status
  }

  /** Listens to the hub under the id that the connection has now. */
  initEvent() {
    // Drops the former subscriptions first, so repeated calls never make a packet count twice. The
    // id can change while the device record fills, which is why `open` subscribes afresh.
    this.clearEvent()
    const { appHashId, channel } = this
    this.subscriptions = [
      channel.on(appHashId, APPIPCMsgType.OPEN, (failure) => {
        // An OPEN with a payload reports a failed launch, which the listener in `sendOpen` turns
        // into a rejection.
        if (failure === undefined) this.onOpen()
      }),
      channel.on(appHashId, APPIPCMsgType.CLOSE, (code) => this.onClose(code)),
      channel.on(appHashId, APPIPCMsgType.MESSAGE, (frame) => void this.onMessage(frame)),
      channel.on(appHashId, APPIPCMsgType.PROCESS_ALIVE, (isAlive) => {
        this.processAlive = isAlive
      }),
    ]
  }

  clearEvent() {
    // `splice(0)` empties the list before the first function runs, so calling this again is
    // harmless.
    for (const stop of this.subscriptions.splice(0)) stop()
  }

  /** @public */
  clearStatus() {
    this.connectionStatus = ConnectionStatus.DISCONNECTED
  }

  /** Starts the program, and resolves when it has connected. */
  async open(params?: unknown): Promise<unknown> {
    this.appLog('Open')
    // Set before anything is sent. While connecting, `onClose` ignores the late close of an
    // earlier program, and `leaveWhenOver` does not unsubscribe.
    this.connectionStatus = ConnectionStatus.CONNECTING
    this.initEvent()
    try {
      // The `await` matters: without it a rejection would bypass the `catch`, and the status would
      // stay at CONNECTING.
      return await this.sendOpen(params)
    } catch (error) {
      this.appLog(`open err: ${error}`)
      this.destroy()
      throw error
    }
  }

  protected sendOpen(params: unknown, timeout = OPEN_MS): Promise<true> {
    const { appHashId, appName, channel } = this
    return new Promise((resolve, reject) => {
      // Whichever comes first, an OPEN, the end of the process or the timeout, removes the other
      // two. Called without a failure it resolves.
      const settle = (failure?: string) => {
        stopOpen()
        stopAlive()
        clearTimeout(timer)
        if (failure !== undefined) return reject(new Error(failure))
        this.appLog('Open successfully')
        resolve(true)
      }
      // The payload of the OPEN packet becomes `failure`: undefined means connected, a text is the
      // reason for the rejection.
      const stopOpen = channel.on(appHashId, APPIPCMsgType.OPEN, settle)
      const stopAlive = channel.on(appHashId, APPIPCMsgType.PROCESS_ALIVE, (isAlive) => {
        if (!isAlive) settle('Process exit')
      })
      const timer = setTimeout(() => settle('App open timeout'), timeout)
      // Sent last, when both listeners and the timer exist, so that even an immediate answer is
      // heard and can be cleaned up after.
      channel.send({
        appHashId,
        type: APPIPCMsgType.OPEN,
        payload: { appName, params: params as Record<string, unknown> },
      })
    })
  }

  /** Asks the program to close, and then ends its connection and, unless told otherwise, the program. */
  async close(_reason?: unknown, kill = true): Promise<void> {
    this.appLog('close')
    try {
      // A missing receipt is logged and no more, because the program has to go whether or not it
      // answers.
      await this.sendClose()
    } catch (error) {
      this.appLog(`send close msg count=1 err: ${error}`)
    }
    this.destroy(kill)
    // Without a kill the process may go on running, so there is no exit to wait for.
    if (kill) await this.onProcessExit()
  }

  private async sendClose(): Promise<void> {
    const msgId = guid()
    this.appLog(`sendClose: ${msgId}`)
    const payload = AppProcessMsgType.CLOSE + JSON.stringify({ msgId })
    // The request travels as a CLOSE packet, but its receipt comes back as an ordinary MESSAGE
    // frame and is matched by `msgId`.
    await this.receiptOf(msgId, CLOSE_MS, 'timeout', () =>
      this.channel.send({ appHashId: this.appHashId, type: APPIPCMsgType.CLOSE, payload }),
    )
  }

  destroy(kill = false) {
    this.appLog('destroy')
    const payload = { appName: this.appName, isKillProcess: kill }
    this.channel.send({ appHashId: this.appHashId, type: APPIPCMsgType.DESTROY, payload })
    // If the process is already gone, this also ends the subscriptions through `leaveWhenOver`. If
    // it still runs they stay, and `onProcessExit` relies on them.
    this.connectionStatus = ConnectionStatus.DISCONNECTED
  }

  /** Resolves when the program has ended. */
  async onProcessExit(): Promise<void> {
    // A process that is already over sends no further news, so waiting for the event would never
    // end.
    if (this.processAlive) {
      await new Promise<void>((resolve) => {
        const stop = this.on(APPPublicEvent.APP_PROCESS_ALIVE, (isAlive: boolean) => {
          if (isAlive) return
          stop()
          resolve()
        })
      })
    }
    this.appLog('process exit successfully')
  }

  private send(prefix: AppProcessMsgType, body: object) {
    const payload = prefix + JSON.stringify(body)
    this.channel.send({ appHashId: this.appHashId, type: APPIPCMsgType.MESSAGE, payload })
  }

  /** Sends the program an event. */
  sendMsg(name: string, payload?: unknown) {
    // The `msgId` is sent along, but no receipt is awaited.
    this.send(AppProcessMsgType.MSG, { deviceId: this.deviceId, name, msgId: guid(), payload: asText(payload) })
  }

  /** Calls a procedure of the program. Rejects with the answer's record when the program reports a failure. */
  async invoke(name: string, payload?: unknown, timeout = INVOKE_MS): Promise<unknown> {
    const msgId = guid()
    const body = { deviceId: this.deviceId, name, msgId, payload: asText(payload) }
    // Composed beforehand, so that the timeout error shows the call exactly as it was sent.
    const late = `msg timeout: type=${AppProcessMsgType.RPC} payload=${JSON.stringify(body)}`
    const answer = await this.receiptOf(msgId, timeout, late, () => this.send(AppProcessMsgType.RPC, body))
    const result = this.readAnswer(msgId, answer)
    // Throws the plain record, such as `{ error: 'x', errCode: 3 }`, not an `Error`. An answer
    // without an `errCode` counts as a failure too.
    if (result.errCode !== 0) throw result
    return result.data
  }

  /**
   * Throws the payload itself when it is no string or no JSON, so a catcher of `invoke` can meet
   * values other than errors and records.
   */
  private readAnswer(msgId: string, answer: unknown): CallFailure {
    if (typeof answer !== 'string') {
      this.appLog(`(msgId=${msgId}) res type error: ${answer}`)
      throw answer
    }
    try {
      return JSON.parse(answer)
    } catch (error) {
      this.appLog(`(msgId=${msgId}) parsing error: ${error}`)
      throw answer
    }
  }

  /** Sends a frame that the program acknowledges, and returns the payload of its receipt. */
  private receiptOf(msgId: string, timeout: number, late: string, ask: () => void): Promise<unknown> {
    return new Promise((resolve, reject) => {
      // `receiptHandle` emits each receipt under its `msgId`, so a one-time listener for that name
      // is all the matching needed.
      const stop = this.once(msgId, (payload: unknown) => {
        clearTimeout(timer)
        resolve(payload)
      })
      const timer = setTimeout(
        () => {
          // Removes the listener, so a receipt that comes after the timeout finds nobody waiting.
          stop()
          reject(new Error(late))
        },
        Math.max(timeout, 0),
      )
      // Runs after listener and timer are in place, since the receipt may come at once.
      ask()
    })
  }

  sendReceiptMsg(msgId: string, result: unknown) {
    this.send(AppProcessMsgType.RECEIPT, { msgId, payload: asText(result) })
  }

  protected onOpen() {
    this.appLog('On open')
    // The setter emits on every write, so a repeated OPEN is only logged and APP_CONNECTED is not
    // told twice.
    if (this.connectionStatus === ConnectionStatus.CONNECTED) this.appLog('App is open')
    else this.connectionStatus = ConnectionStatus.CONNECTED
  }

  /**
   * The code is logged but decides nothing.
   */
  protected onClose(code: number) {
    this.appLog(`onClose : code=${code}`)
    // During an opening, a close can only come from the previous program.
    if (this.connectionStatus === ConnectionStatus.CONNECTED) this.connectionStatus = ConnectionStatus.DISCONNECTED
    else this.appLog(`onClose : connectionStatus=${this.connectionStatus}`)
  }

  private async onMessage(frame: string): Promise<void> {
    if (typeof frame !== 'string') return this.appLog(`onMessage Bad data: ${JSON.stringify(frame)}`)
    try {
      // Takes the leading word with its colon: `msg:{"a":1}` gives `msg:` and the body `{"a":1}`.
      // A frame without one yields an empty prefix and is logged as unknown.
      const prefix = /^\w+:/.exec(frame)?.[0] ?? ''
      const body = frame.slice(prefix.length)
      if (prefix === AppProcessMsgType.MSG) this.msgHandle(body)
      else if (prefix === AppProcessMsgType.RECEIPT) this.receiptHandle(body)
      else if (prefix === AppProcessMsgType.RPC) await this.rpcHandle(body)
      else if (prefix === AppProcessMsgType.CLOSE) this.closeMsgHandle(body)
      else this.appLog(`Unknown message: ${frame}`)
    } catch (error) {
      // The caller does not wait for this method, so a malformed frame has to end here instead of
      // as an unhandled rejection.
      this.appLog(`onMessage err: ${error}`)
    }
  }

  private receiptHandle(body: string) {
    const { msgId, payload }: Frame = JSON.parse(body)
    if (msgId) this.emit(msgId, payload)
    else this.appLog(`receiptHandle Bad data: ${body}`)
  }

  /** Emits the program's event, with its data as a JSON string. */
  private msgHandle(body: string) {
    const { deviceId, msgId, name, payload }: Frame = JSON.parse(body)
    if (!msgId || !name) return this.appLog(`msgHandle Bad data: ${body}`)
    if (this.isForAnother(deviceId)) return
    let data: unknown
    try {
      const value = JSON.parse(payload!)
      // `null` has the type `object` and would otherwise be spread into an event that holds
      // nothing but the device id.
      if (value === null) throw new Error('no payload')
      // Arrays stay as they are. Objects get this connection's `deviceId`, replacing one of their
      // own, and a plain value is wrapped: `5` becomes `{ deviceId: 'm1', value: 5 }`.
      if (Array.isArray(value)) data = value
      else data = typeof value === 'object' ? { ...value, deviceId: this.deviceId } : { deviceId: this.deviceId, value }
    } catch (error) {
      return this.appLog(`msgHandle err: ${error}`)
    }
    this.emit(name, JSON.stringify(data))
  }

  private async rpcHandle(body: string): Promise<void> {
    const { deviceId, msgId, name, payload }: Frame = JSON.parse(body)
    // Without a `msgId` there is nothing to address an answer to, so the call is only logged.
    if (!msgId || !name) return this.appLog(`rpcHandle Bad data: ${body}`)
    if (this.isForAnother(deviceId)) return
    try {
      const data = await this.callbackRPC(name, payload!)
      // Inside the `try` on purpose: a result that can not be turned into JSON throws before it is
      // sent, and the program gets a failure instead of silence.
      this.sendReceiptMsg(msgId, { error: '', errCode: 0, data })
    } catch (error) {
      this.appLog(`callbackRPC err: ${error}`)
      this.sendReceiptMsg(msgId, { ...failureOf(error), data: '' })
    }
  }

  private isForAnother(deviceId: string | undefined): boolean {
    // True only when both ids are known and differ. A frame without an id, or a connection without
    // a device, lets everything through.
    return Boolean(deviceId && this.deviceId && deviceId !== this.deviceId)
  }

  private closeMsgHandle(body: string) {
    this.appLog(`Received client shutdown message: ${body}`)
    // Only passes the news on. The status changes when the hub reports the close or `destroy` is
    // called.
    this.emit(APPPublicEvent.APP_CLOSE_MSG)
  }

  protected appLog(text: string) {
    const id = `name=${this.appName} appHashId=${this.appHashId}`
    commonLog(`[connectionModule][ExternalApplicationServer] (${id}) ${text}`)
  }
}

function failureOf(error: unknown): CallFailure {
  if (typeof error === 'string') return { error, errCode: -1 }
  if (error instanceof Error) return { error: error.message, errCode: -1 }
  // `Object()` turns null and undefined into an empty object, which can be destructured without
  // throwing.
  const { error: text, errCode } = Object(error) as Partial<CallFailure>
  // A record like `{ error: 'busy', errCode: 3 }` keeps its code. Anything else is shown as JSON,
  // so `{ code: 7 }` becomes the text `{"code":7}` with -1.
  return text && typeof errCode === 'number' ? { error: text, errCode } : { error: JSON.stringify(error), errCode: -1 }
}
