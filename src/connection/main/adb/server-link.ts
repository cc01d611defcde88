/** Reaches the adb server, and has it started when nobody answers. */
import { connect, type Socket } from 'node:net'
import { counted, readBytes, readCounted } from '@/protocol/main/counted-fields'
import { FailError } from './fail-error'

export interface AdbServerSettings {
  host: string
  port: number
  /** Completes when a server answers on the port. */
  startServer(): Promise<unknown>
}

/** The server may be killed just as a request arrives; the retry reaches the next server. */
const TRIES = 3
const NOBODY_THERE = ['ECONNREFUSED', 'ECONNRESET']

/** The server ended before it answered: what it was asked has not been done. */
class NoAnswer extends Error {
  constructor() {
    super('The adb server has closed the connection')
  }
}

export class AdbServerLink {
  private readonly settings: AdbServerSettings
  private starting: Promise<unknown> | undefined

  constructor(settings: AdbServerSettings) {
    this.settings = settings
  }

  /** Returns the socket once the server has accepted the request. The result can be read from it. */
  request(request: string): Promise<Socket> {
    return untilAnswered(async () => ask(await this.connect(), request))
  }

  /** The text with which the server answers a request. */
  text(request: string): Promise<string> {
    return untilAnswered(async () => readAnswer(await ask(await this.connect(), request)))
  }

  /** A connection to a service on the device. */
  async onDevice(serial: string, service: string): Promise<Socket> {
    return ask(await this.request(`host:transport:${serial}`), service)
  }

  /** Connects without starting a server. Undefined when none is running. */
  connectIfRunning(): Promise<Socket | undefined> {
    const { host, port } = this.settings
    return new Promise((resolve, reject) => {
      const failed = (error: NodeJS.ErrnoException) =>
        NOBODY_THERE.includes(error.code ?? '') ? resolve(undefined) : reject(error)
      const socket = connect({ host, port }, () => {
        socket.off('error', failed)
        // A later error closes the socket, which its reader notices.
        socket.on('error', () => {})
        resolve(socket)
      })
      socket.once('error', failed)
    })
  }

  private async connect(): Promise<Socket> {
    const socket = await this.connectIfRunning()
    if (socket) return socket
    await this.start()
    const started = await this.connectIfRunning()
    if (!started) throw new NoAnswer()
    return started
  }

  // Requests that come at the same time wait for one start.
  private async start() {
    this.starting ??= this.settings.startServer().finally(() => {
      this.starting = undefined
    })
    await this.starting
  }
}

async function untilAnswered<T>(attempt: () => Promise<T>): Promise<T> {
  for (let tries = 1; ; tries++) {
    try {
      return await attempt()
    } catch (error) {
      if (!(error instanceof NoAnswer) || tries === TRIES) throw error
    }
  }
}

async function ask(socket: Socket, request: string): Promise<Socket> {
  socket.write(counted(request))
  await expectOkay(socket)
  return socket
}

/** Reads the server's OKAY. On any other answer it closes the socket and throws. */
export async function expectOkay(socket: Socket) {
  const status = (await readBytes(socket, 4))?.toString()
  if (status === 'OKAY') return
  const reason = status === 'FAIL' ? await readCounted(socket) : undefined
  socket.destroy()
  throw reason === undefined ? new NoAnswer() : new FailError(reason)
}

export async function readAnswer(socket: Socket): Promise<string> {
  const text = await readCounted(socket)
  socket.destroy()
  if (text === undefined) throw new NoAnswer()
  return text
}
