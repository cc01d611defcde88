/**
 * A stand-in for every native helper program: it registers at the local server's hub, answers calls and makes its own.
 * `startHelper` is for tests. Run by itself, with a helper's file name and its arguments, it plays that helper, and
 * `npm run stand-in NAME` changes how it behaves. TOLVANE_HELPER_DELAY lets it register that many ms late, and
 * TOLVANE_HELPER_PORT at another port.
 */
import { randomUUID } from 'node:crypto'
import { basename } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { WebSocket } from 'ws'
import { PORTS } from '../src/base/common/ports.ts'
import { openControl, type Commands } from './control-route.ts'
import { helperPrograms, type HelperStart } from './helpers/programs.ts'
import { tools } from './helpers/tools.ts'

const HEARTBEAT_MS = 5000
/** Long enough for a window on a busy computer: the relay takes silence for "nothing is mirrored". */
const CALL_MS = 20_000

export interface HelperOptions extends HelperStart {
  port?: number
  /** How long it takes until it registers. */
  delay?: number
}

interface Frame {
  msgId?: string
  name?: string
  payload?: string
}

export async function startHelper(options: HelperOptions): Promise<StandInHelper> {
  const helper = new StandInHelper(options)
  await helper.register()
  return helper
}

export class StandInHelper {
  /** Every frame that came, as text. */
  readonly frames: string[] = []
  /** What the helper answers to a call; by default the call itself. */
  readonly answers: Record<string, (payload: unknown) => unknown> = {
    sayHello: (payload) => `Hello ${(payload as { name: string }).name}`,
  }
  /** What the helper does on an event from the window. */
  readonly events: Record<string, (payload: never) => unknown> = {}
  /** Reads everything and says nothing more. */
  silent = false
  /** How long each answer takes. */
  delay = 0
  socket: WebSocket | undefined
  private readonly options: HelperOptions
  private readonly calls = new Map<string, (payload: string) => void>()

  constructor(options: HelperOptions) {
    this.options = options
  }

  /** Connects to the hub, again when it was connected before. */
  async register() {
    const { path, hashId, port = PORTS.localServer, delay } = this.options
    await wait(delay || 0)
    const socket = new WebSocket(`ws://127.0.0.1:${port}${path}?hashId=${encodeURIComponent(hashId)}`)
    socket.on('message', (data) => this.hear(String(data)))
    const heartbeat = setInterval(() => this.heartbeat(), HEARTBEAT_MS)
    socket.on('close', () => clearInterval(heartbeat))
    await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
    this.socket = socket
  }

  write(prefix: string, body: object) {
    if (!this.silent) this.socket?.send(prefix + JSON.stringify(body))
  }

  heartbeat() {
    this.write('heartbeat:', { msgId: randomUUID() })
  }

  /** Sends an event to the window. */
  send(name: string, payload: unknown, deviceId?: string) {
    this.write('msg:', { deviceId, name, msgId: randomUUID(), payload: JSON.stringify(payload) })
  }

  /** Calls a procedure of the window, and gives its result or throws the answer's record. */
  async call(name: string, payload: string): Promise<unknown> {
    const msgId = randomUUID()
    const answer = new Promise<string>((resolve) => this.calls.set(msgId, resolve))
    this.write('command:', { name, msgId, payload })
    const text = await Promise.race([answer, wait(CALL_MS, undefined, { ref: false })])
    if (text === undefined) throw new Error(`No answer to ${name}`)
    const result = JSON.parse(text)
    if (result.errCode !== 0) throw result
    return result.data
  }

  /** Sends a frame to other helpers: to those at the addresses, or to all. */
  forward(payload: string, to: string[] = []) {
    this.write('forward:', { from: `${this.options.path.slice(1)}$-$${this.options.hashId}`, to, payload })
  }

  close() {
    this.socket?.close()
  }

  private async hear(text: string) {
    this.frames.push(text)
    const [, prefix, body] = /^(\w+:)(.*)$/s.exec(text) ?? []
    if (!body) return
    const { msgId = '', name = '', payload = '' }: Frame = JSON.parse(body)
    if (prefix === 'receipt:') this.calls.get(msgId)?.(payload)
    if (prefix !== 'close:' && prefix !== 'command:' && prefix !== 'msg:') return
    await wait(this.delay)
    if (prefix === 'msg:') {
      if (!this.silent) await this.events[name]?.((payload && JSON.parse(payload)) as never)
      return
    }
    if (prefix === 'close:') {
      this.write('receipt:', { msgId })
      return
    }
    const data = await this.answer(name, payload)
    this.write('receipt:', { msgId, payload: JSON.stringify({ error: '', errCode: 0, data }) })
  }

  private answer(name: string, payload: string): unknown {
    const value = payload && JSON.parse(payload)
    return this.answers[name] ? this.answers[name](value) : { name, payload: value }
  }
}

export function helperCommands(helper: StandInHelper): Commands {
  return {
    silent: () => void (helper.silent = true),
    normal: () => void Object.assign(helper, { silent: false, delay: 0 }),
    slow: (ms = '5000') => void (helper.delay = Number(ms)),
    /** Stops working altogether, with its connection open. */
    hang: () => void setTimeout(() => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0), 100),
    /** Ends only by force from now on. */
    stubborn() {
      process.on('SIGTERM', () => {})
      helper.socket?.removeAllListeners('close')
    },
    crash: () => void setTimeout(() => process.abort(), 100),
    exit: (code = '0') => void setTimeout(() => process.exit(Number(code)), 100),
    send: (name = '', payload = '{}') => helper.send(name, JSON.parse(payload)),
    call: (name = '', payload = '') => helper.call(name, payload),
    forward: (payload = '', ...to) => helper.forward(payload, to),
    state: () => ({ silent: helper.silent, delay: helper.delay, frames: helper.frames.slice(-20) }),
  }
}

if (import.meta.main) {
  const [program = '', ...args] = process.argv.slice(2)
  const name = basename(program)
    .replace(/\.exe$/i, '')
    .toLowerCase()
  const tool = tools[name]
  if (tool) process.exit(tool(args))
  const played = helperPrograms[name]
  const start = played?.start(args)
  if (start) {
    const { TOLVANE_HELPER_PORT: port, TOLVANE_HELPER_DELAY: delay } = process.env
    const helper = new StandInHelper({ ...start, port: Number(port) || PORTS.localServer, delay: Number(delay) })
    const commands = { ...helperCommands(helper), ...played!.play?.(helper, args) }
    // A second helper of the kind leaves the control line to the first.
    await openControl('127.0.0.1', played!.controlPort, commands).catch(() => {})
    await helper.register()
    helper.socket!.on('close', () => process.exit())
  }
}
