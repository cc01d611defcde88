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
  private isClosed = false

  constructor(
    private readonly toBrowser: Writable,
    fromBrowser: Readable,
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
      this.waiting.set(id, { sessionId, resolve, reject })
      this.toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    })
  }

  private read(chunk: Buffer) {
    let start = 0
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
      const text = Buffer.concat([...this.rest, chunk.subarray(start, end)]).toString()
      this.rest = []
      start = end + 1
      this.take(JSON.parse(text))
    }
    if (start < chunk.length) this.rest.push(chunk.subarray(start))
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
        // The messages behind this one must still be read.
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
