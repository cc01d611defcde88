/** Reaches the adb server, and starts it from the program's own adb when nobody answers. */
import { connect, type Socket } from 'node:net'
import { runCommand } from '@/platform/main/commands'
import { FailError } from './fail-error'
import { counted, readBytes, readCounted } from './read-bytes'

export interface AdbServerSettings {
  host: string
  port: number
  /** The adb program. */
  program: string
}

export class AdbServerLink {
  readonly #settings: AdbServerSettings
  #starting: Promise<unknown> | undefined

  constructor(settings: AdbServerSettings) {
    this.#settings = settings
  }

  /** A connection on which the server has agreed to the request. What the request gives can be read from it. */
  async request(request: string): Promise<Socket> {
    const socket = await this.connect()
    try {
      return await ask(socket, request)
    } catch (error) {
      socket.destroy()
      throw error
    }
  }

  /** A connection to a service on the device. */
  async onDevice(serial: string, service: string): Promise<Socket> {
    const socket = await this.request(`host:transport:${serial}`)
    try {
      return await ask(socket, service)
    } catch (error) {
      socket.destroy()
      throw error
    }
  }

  /** The text with which the server answers a request. */
  async text(request: string): Promise<string> {
    return readAnswer(await this.request(request))
  }

  async connect(): Promise<Socket> {
    try {
      return await this.connectIfRunning()
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ECONNREFUSED') throw error
    }
    await this.#start()
    return this.connectIfRunning()
  }

  connectIfRunning(): Promise<Socket> {
    const { host, port } = this.#settings
    return new Promise((resolve, reject) => {
      const socket = connect({ host, port }, () => {
        socket.off('error', reject)
        // A connection that breaks later ends: whoever reads from it sees that.
        socket.on('error', () => {})
        resolve(socket)
      })
      socket.once('error', reject)
    })
  }

  // Requests that come at the same time wait for one start.
  async #start() {
    const { program, port } = this.#settings
    this.#starting ??= runCommand(program, ['-P', String(port), 'start-server']).finally(() => {
      this.#starting = undefined
    })
    await this.#starting
  }
}

async function ask(socket: Socket, request: string): Promise<Socket> {
  socket.write(counted(request))
  await expectOkay(socket)
  return socket
}

export async function expectOkay(socket: Socket) {
  const status = (await readBytes(socket, 4))?.toString()
  if (status === 'OKAY') return
  if (status === 'FAIL') throw new FailError((await readCounted(socket)) ?? '')
  throw new Error(status === undefined ? 'The adb server has closed the connection' : `Unexpected answer: ${status}`)
}

export async function readAnswer(socket: Socket): Promise<string> {
  const text = await readCounted(socket)
  socket.destroy()
  if (text === undefined) throw new Error('The adb server has closed the connection')
  return text
}
