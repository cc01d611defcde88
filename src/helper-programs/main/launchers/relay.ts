/**
 * The launcher of the mouse and keyboard relay. The local connect service runs the relay when it can, since it may do
 * so with higher rights; otherwise this program starts it directly.
 */
import { EventEmitter } from 'node:events'
import { setTimeout as delay } from 'node:timers/promises'
import { PORTS } from '@/base/common/ports'
import { commonLog } from '@/base/common/log'
import { PathUtil } from '@/base/main/paths'
import { frame, readFrameStrictly } from '@/protocol/common/local-framing'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { registrationPath } from '../registration'
import { ApplicationProcess, programPath, type HelperProcess } from './application-process'

const SERVICE_TIMEOUT_MS = 10_000
/** How long the service needs to stop a relay. */
const STOP_MS = 300

const connectService = { url: ConnectionConstants.DUNMERE_SERVER_URL as string, timeout: SERVICE_TIMEOUT_MS }

/** A relay that the connect service runs. It raises `close` when the service reports the relay's end. @public */
export class RelayProcessManagerByConnectServer extends EventEmitter {
  constructor(
    private readonly hashId: string,
    private readonly service = connectService,
  ) {
    super()
  }

  async startVuzuVedod(commandLine: string): Promise<void> {
    const reply = await this.httpRequest('startVuzuVedod', [commandLine])
    if (reply?.error !== 0) throw new Error(`startVuzuVedod: ${JSON.stringify(reply?.error)}`)
  }

  /** Asks the service to stop the relay. A silent service doesn't hold up the program's end. */
  async kill(): Promise<void> {
    const stopped = this.httpRequest('stopVuzuVedod', [this.hashId])
      .catch((error) => commonLog(`[RelayProcessManagerByConnectServer][kill] error: ${error}`))
      // Emit the close ourselves: the service only reports ends that it wasn't asked for.
      .then(() => this.emit('close', 0, 0))
    await Promise.race([stopped, delay(STOP_MS, undefined, { ref: false })])
  }

  private async httpRequest(event: string, args: string[]): Promise<{ error?: unknown } | null> {
    const body = JSON.stringify({ event, app: 'brolane', args })
    commonLog(`[RelayProcessManagerByConnectServer][httpRequest] params: ${body}`)
    const response = await fetch(this.service.url, {
      method: 'POST',
      headers: { 'Content-Type': 'text/plain' },
      body: frame(body),
      signal: AbortSignal.timeout(this.service.timeout),
    })
    const reply = await response.text()
    commonLog(`[RelayProcessManagerByConnectServer][httpRequest] res: ${reply}`)
    return JSON.parse(readFrameStrictly(reply))
  }
}

export class KeyboardMouseCoordinationMain extends ApplicationProcess {
  isConnectServerLaunch = false

  constructor(private readonly service = connectService) {
    super()
  }

  override get executePath() {
    return programPath({ windows: 'vuzuvedod/vuzuvedod.exe' })
  }

  protected override async launchWorkerProcess(appHashId: string): Promise<HelperProcess> {
    const url = registrationPath('keyboardMouseCoordination', appHashId)
    const log = PathUtil.getRelayLogPath()
    const commandLine = `"${this.executePath}" --url "${url}" --port ${PORTS.localServer} --log "${log}"`
    commonLog(`[connectionModule][KeyboardMouseCoordinationMain] launchWorkerProcess: ${commandLine}`)
    if (!this.executePath) throw new Error('The program does not exist on this system')
    const relay = new RelayProcessManagerByConnectServer(appHashId, this.service)
    try {
      await relay.startVuzuVedod(commandLine)
      this.isConnectServerLaunch = true
      return relay
    } catch (error) {
      commonLog(`[connectionModule][KeyboardMouseCoordinationMain] launchWorkerProcess error: ${error}`)
    }
    // The service may have started it after all.
    void relay.kill()
    await delay(STOP_MS)
    const program = this.launchWorkerProcess_old(url, log)
    this.isConnectServerLaunch = false
    return program
  }

  private launchWorkerProcess_old(url: string, log: string) {
    const port = String(PORTS.localServer)
    commonLog(
      `[connectionModule][KeyboardMouseCoordinationMain] launchWorkerProcess_old: --url ${url}, --log ${log}, --port ${port}`,
    )
    return this.start(['--url', url, '--port', port, '--log', `"${log}"`])
  }

  /** The connect service tells that its relay has ended. */
  onRelayClose() {
    if (!this.isConnectServerLaunch) return
    for (const relay of this.getPrpcessById()) {
      if (relay instanceof RelayProcessManagerByConnectServer) relay.emit('close', 0, 0)
    }
  }
}
