/**
 * Talks to the browser over its debugging pipe: messages are JSON texts, each ended by a zero byte. It is all that the
 * window layer needs of a browser library, and it is there 0.2 s and 40 MB earlier.
 */
import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events
type CommandArgs<C extends keyof Commands> = Commands[C]['paramsType']
type Waiting = { sessionId?: string; resolve: (result: never) => void; reject: (error: Error) => void }
type Listener = (params: never) => void

interface Message {
  id?: number
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
  sessionId?: string
}

const MB = 1024 * 1024
/** The browser ends the connection when it gets a message of 100 MB. */
const LARGEST_OUTGOING = 99 * MB
/** A held request carries its whole body, up to seven times enlarged; a string can't be longer than 512 MB. */
const LARGEST_INCOMING = 256 * MB
const END_BYTES = 256

/** One debugging session: the browser's own, or that of one page or frame. */
export interface DevtoolsSession {
  readonly sessionId?: string
  send<C extends keyof Commands>(method: C, ...params: CommandArgs<C>): Promise<Commands[C]['returnType']>
  on<E extends keyof Events>(method: E, listener: (params: Events[E][0]) => void): void
}

export class DevtoolsPipe {
  /** The browser's own session. */
  readonly browser: DevtoolsSession
  private readonly waiting = new Map<number, Waiting>()
  private readonly listeners = new Map<string, Listener[]>()
  private lastId = 0
  private rest: Buffer[] = []
  private restBytes = 0
  private isClosed = false

  constructor(
    private readonly toBrowser: Writable,
    fromBrowser: Readable,
    private readonly largestIncoming = LARGEST_INCOMING,
  ) {
    this.browser = this.session(undefined)
    fromBrowser.on('data', (chunk: Buffer) => this.read(chunk))
    fromBrowser.on('close', () => this.close())
    // The browser's death shows as a broken pipe here first; the process's exit event tells the program about it.
    toBrowser.on('error', () => this.close())
  }

  session(sessionId: string | undefined): DevtoolsSession {
    return {
      sessionId,
      send: (method, ...params) => this.send(sessionId, method, params[0]),
      on: (method, listener) => {
        const key = `${sessionId ?? ''}/${method}`
        this.listeners.set(key, [...(this.listeners.get(key) ?? []), listener as Listener])
      },
    }
  }

  /** A session has ended: nothing more comes from it. */
  forget(sessionId: string) {
    for (const [id, waiting] of this.waiting) {
      if (waiting.sessionId !== sessionId) continue
      this.waiting.delete(id)
      waiting.reject(new Error('The page has closed'))
    }
    for (const key of this.listeners.keys()) if (key.startsWith(`${sessionId}/`)) this.listeners.delete(key)
  }

  private send<T>(sessionId: string | undefined, method: string, params: unknown): Promise<T> {
    return new Promise((resolve, reject) => {
      if (this.isClosed) return reject(new Error(`${method}: the browser has ended`))
      const id = ++this.lastId
      const message = Buffer.from(`${JSON.stringify({ id, method, params, sessionId })}\0`)
      if (message.length > LARGEST_OUTGOING) return reject(new Error(`${method}: the message is too large`))
      this.waiting.set(id, { sessionId, resolve, reject })
      this.toBrowser.write(message)
    })
  }

  private read(chunk: Buffer) {
    let start = 0
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
      this.collect(chunk.subarray(start, end))
      const text = Buffer.concat(this.rest).toString()
      const isWhole = this.restBytes <= this.largestIncoming
      this.rest = []
      this.restBytes = 0
      start = end + 1
      if (isWhole) this.take(JSON.parse(text))
      else this.refuse(text)
    }
    if (start < chunk.length) this.collect(chunk.subarray(start))
  }

  /** Of a message that grows too large only the two ends are kept: they say whom it concerns. */
  private collect(piece: Buffer) {
    this.rest.push(piece)
    this.restBytes += piece.length
    if (this.restBytes <= this.largestIncoming) return
    const head = Buffer.concat(this.rest, END_BYTES)
    const tail = Buffer.concat(this.rest.slice(-2)).subarray(-END_BYTES)
    this.rest = [head, tail]
  }

  /** Fails the one command or request that an oversized message belongs to. */
  private refuse(ends: string) {
    const id = /^\{"id":(\d+)/.exec(ends)?.[1]
    if (id) return this.take({ id: Number(id), error: { message: 'The answer is too large' } })
    const [, method, requestId] = /^\{"method":"([\w.]+)"(?:,"params":\{"requestId":"([^"]+)")?/.exec(ends) ?? []
    globalThis.__log?.error(`A message of the browser is too large: ${method}`)
    if (method !== 'Fetch.requestPaused') return
    const sessionId = /"sessionId":"(\w+)"\}$/.exec(ends)?.[1]
    this.send(sessionId, 'Fetch.failRequest', { requestId, errorReason: 'Failed' }).catch(() => {})
  }

  private take({ id, method, params, result, error, sessionId }: Message) {
    if (id === undefined) return this.tell(`${sessionId ?? ''}/${method}`, params)
    const waiting = this.waiting.get(id)
    this.waiting.delete(id)
    if (error) waiting?.reject(new Error(error.message))
    else waiting?.resolve(result as never)
  }

  private tell(key: string, params: unknown) {
    for (const listener of this.listeners.get(key) ?? []) {
      try {
        listener(params as never)
      } catch (error) {
        // A listener's error must not stop the following messages from being read.
        globalThis.__log?.error(`Listener of ${key} failed: `, error)
      }
    }
  }

  private close() {
    if (this.isClosed) return
    this.isClosed = true
    for (const { reject } of this.waiting.values()) reject(new Error('The browser has ended'))
    this.waiting.clear()
  }
}
