/**
 * A stand-in for the adb server, speaking its real protocol. Devices come by `adb connect`, which the stand-in phone
 * does by itself when it is plugged in. `startAdbServer` is for tests; run by itself it takes the server's usual port.
 */
import { createConnection, createServer, type AddressInfo, type Server, type Socket } from 'node:net'
import { PORTS } from '../src/base/common/ports.ts'
import { counted, readCounted } from '../src/protocol/main/counted-fields.ts'
import { AttachedDevice } from './adb/attached-device.ts'
import { endWhereTaken } from './taken-port.ts'

const VERSION = 41
const BACK_AFTER_KILL_MS = 50

export interface AdbServerOptions {
  /** A free port by default. */
  port?: number
  version?: number
  /** Comes back by itself after it was killed, as where another program needs it too. */
  comesBack?: boolean
}

export async function startAdbServer(options: AdbServerOptions = {}): Promise<StandInAdbServer> {
  const server = new StandInAdbServer(options)
  await server.start()
  return server
}

/**
 * Keeps one table of attached devices, which every client connection reads and every device's own
 * callback updates. A client's request is read in `serve`, then either answered by `answer` and
 * `answerAbout`, which end the connection, or joined to a stream on a device.
 */
export class StandInAdbServer {
  port: number
  version: number
  /**
   * By serial number, in order of arrival. That order matters: a request that names no device gets
   * the first one.
   */
  readonly devices = new Map<string, AttachedDevice>()
  /** How often a client has killed the server. */
  kills = 0
  private comesBack: boolean
  private server: Server | undefined
  private clients = new Set<Socket>()
  /**
   * The clients among `clients` that asked for `track-devices`. Their connections stay open and
   * get the list again after each change.
   */
  private trackers = new Set<Socket>()

  constructor({ port = 0, version = VERSION, comesBack = false }: AdbServerOptions) {
    this.port = port
    this.version = version
    this.comesBack = comesBack
  }

  /**
   * Does nothing while the server runs. `server` is set only once listening has succeeded, so a
   * failed start can be repeated. The port is written back, so a server started with port 0
   * returns to the same number after a kill.
   */
  async start() {
    if (this.server) return
    const server = createServer({ noDelay: true }, (client) => {
      this.clients.add(client)
      // Without a listener, a connection reset by the client would be thrown as an uncaught error
      // and end the process.
      client.on('error', () => {})
      client.on('close', () => {
        this.clients.delete(client)
        this.trackers.delete(client)
      })
      this.serve(client).catch(() => client.destroy())
    })
    await new Promise<void>((resolve, reject) => server.once('error', reject).listen(this.port, '127.0.0.1', resolve))
    this.server = server
    this.port = (server.address() as AddressInfo).port
  }

  /** Stops the server with its trackers, devices and forwards. */
  stop() {
    this.server?.close()
    this.server = undefined
    // `close` only stops new connections, so the open ones are ended here. `destroySoon` first
    // sends what is already written, which the answer to `kill` relies on.
    for (const client of this.clients) client.destroySoon()
    for (const device of this.devices.values()) device.close()
    this.devices.clear()
  }

  private async serve(client: Socket) {
    let device: AttachedDevice | undefined
    for (;;) {
      const request = await readCounted(client)
      if (request === undefined) return client.destroy()
      if (device && !request.startsWith('host')) return this.openOnDevice(client, device, request)
      // The bare colon comes last, or it would take `serial:` into the name. `host:transport:abc`
      // and `host:tport:serial:abc` both give `abc`; `host:transport-any` gives an empty name,
      // which `find` takes as the first device. The loop then goes on, because the service for
      // that device follows on the same connection.
      const transport = /^host:(?:transport|tport)(?:-any|:any|:serial:|:)(.*)$/s.exec(request)
      if (!transport) return this.answer(client, request, device?.serial)
      device = this.find(transport[1]!)
      if (!device) return fail(client, this.missing(transport[1]!))
      client.write('OKAY')
      if (request.startsWith('host:tport')) client.write(Buffer.of(1, 0, 0, 0, 0, 0, 0, 0))
    }
  }

  private openOnDevice(client: Socket, device: AttachedDevice, service: string) {
    const stream = device.open(service)
    const refused = () => fail(client, 'closed')
    // A stream that closes before it has opened was refused. Once it is open this listener has to
    // go, or the end of a normal stream would put a FAIL into the client's data.
    stream.once('close', refused)
    stream.once('opened', () => {
      stream.off('close', refused)
      client.write('OKAY')
      stream.pipe(client).pipe(stream)
      // `pipe` passes on a regular end but not a broken connection, so the device's stream is
      // closed explicitly.
      client.on('close', () => stream.destroy())
    })
  }

  private async answer(client: Socket, request: string, serial = '') {
    const toDevice = /^host-serial:((?:[^:]+:\d+(?=:))|[^:]+):(.*)$/s.exec(request)
    if (toDevice) return this.answerAbout(client, toDevice[1]!, toDevice[2]!)
    const name = request.replace(/^host:/, '')
    // Four hexadecimal digits: 41 is sent as `0029`.
    if (name === 'version') return okay(client, this.version.toString(16).padStart(4, '0'))
    if (name === 'devices' || name === 'devices-l') return okay(client, this.list())
    if (name === 'track-devices') {
      // OKAY goes out only with this first list; the later ones from `changed` come without it.
      client.write(Buffer.concat([Buffer.from('OKAY'), counted(this.list())]))
      this.trackers.add(client)
      return undefined
    }
    if (name === 'kill') return this.kill(client)
    if (name === 'host-features') return okay(client, '')
    // A failed connection is also answered with OKAY; only the text tells the difference.
    if (name.startsWith('connect:')) return okay(client, await this.connect(name.slice('connect:'.length)))
    if (name.startsWith('disconnect:')) return okay(client, this.disconnect(name.slice('disconnect:'.length)))
    if (name === 'list-forward') return okay(client, [...this.devices.values()].map((each) => each.forwards()).join(''))
    return this.answerAbout(client, serial, name)
  }

  private async answerAbout(client: Socket, serial: string, request: string) {
    const device = this.find(serial)
    // The real server, too, gives no reason for a refused forward.
    if (!device) return fail(client, request.startsWith('forward:') ? '' : this.missing(serial))
    if (request === 'get-state') return okay(client, device.state)
    if (request === 'get-serialno') return okay(client, device.serial)
    if (request === 'features') return okay(client, '')
    if (request === 'list-forward') return okay(client, device.forwards())
    const forward = /^forward:(norebind:)?(tcp:\d+);(.+)$/.exec(request)
    if (!forward) return fail(client, `unknown host service '${request}'`)
    try {
      const port = await device.forward(forward[2]!, forward[3]!)
      // Two OKAYs, then the port. For `forward:tcp:0;tcp:80` the system picks the local port, and
      // this is how the client learns which.
      client.end(Buffer.concat([Buffer.from('OKAYOKAY'), counted(port)]))
    } catch (error) {
      fail(client, `cannot bind listener: ${(error as Error).message}`)
    }
    return undefined
  }

  /**
   * Finds only a device that is ready for use. One that still waits for its user's permission is
   * in the list, but counts as missing here, and `missing` then names its state.
   */
  private find(serial: string): AttachedDevice | undefined {
    const device = serial ? this.devices.get(serial) : [...this.devices.values()][0]
    return device?.state === 'device' ? device : undefined
  }

  private missing(serial: string): string {
    if (!serial) return 'no devices/emulators found'
    const device = this.devices.get(serial)
    return device ? `device ${device.state}` : `device '${serial}' not found`
  }

  private list(): string {
    return [...this.devices.values()].map(({ serial, state }) => `${serial}\t${state}\n`).join('')
  }

  private changed() {
    for (const tracker of this.trackers) tracker.write(counted(this.list()))
  }

  /**
   * Never rejects: a failure becomes the answer's text. Success is reported at the device's first
   * change, not when the socket connects, so by then a device that has greeted is in the list.
   */
  private connect(address: string): Promise<string> {
    const [host, port] = address.split(':')
    return new Promise((resolve) => {
      const link = createConnection({ host, port: Number(port), noDelay: true })
      link.once('error', () => resolve(`failed to connect to ${address}`))
      link.once('connect', () => {
        const device = new AttachedDevice(link, address, (change) => {
          if (change === 'left') {
            // A device that connects again under the same serial number replaces its older entry.
            // When the older connection ends afterwards, it must not remove the newer one.
            if (this.devices.get(device.serial) === device) this.devices.delete(device.serial)
          } else this.devices.set(device.serial, device)
          this.changed()
          resolve(`connected to ${address}`)
        })
      })
    })
  }

  /**
   * Compares addresses, because the key in `devices` may be the serial number from the greeting.
   * The entry goes later, when the closed connection reports that it has left.
   */
  private disconnect(address: string): string {
    for (const device of this.devices.values()) if (device.address === address) device.close()
    return `disconnected ${address}`
  }

  /**
   * The OKAY has to be written before `stop`, which ends this client's connection too.
   */
  private kill(client: Socket) {
    this.kills++
    client.end('OKAY')
    this.stop()
    // Another adb server may have taken the port meanwhile; the phones find that one.
    if (this.comesBack) setTimeout(() => this.start().catch(() => {}), BACK_AFTER_KILL_MS)
  }
}

/**
 * Ends the connection after the answer, so a client needs a new one for its next request.
 */
const okay = (client: Socket, text: string) => void client.end(Buffer.concat([Buffer.from('OKAY'), counted(text)]))
const fail = (client: Socket, text: string) => void client.end(Buffer.concat([Buffer.from('FAIL'), counted(text)]))

if (import.meta.main) {
  // An unset, non-numeric or zero variable falls back to the usual port.
  const port = Number(process.env.ANDROID_ADB_SERVER_PORT) || PORTS.adbServer
  await startAdbServer({ port, comesBack: true }).catch(endWhereTaken)
  console.log(`The adb server is at 127.0.0.1:${port}`)
}
