/** One device at the stand-in adb server, with the local ports that are forwarded to it. */
import { createConnection, createServer, type AddressInfo, type Server, type Socket } from 'node:net'
import type { Duplex } from 'node:stream'
import { Transport } from './transport.ts'

type State = 'connecting' | 'unauthorized' | 'device'

interface Forward {
  to: string
  port: Server
  sockets: Set<Socket>
}

export class AttachedDevice {
  readonly address: string
  serial: string
  state: State = 'connecting'
  private transport: Transport
  private openForwards = new Map<string, Forward>()

  constructor(link: Duplex, address: string, changed: (change: 'state' | 'left') => void) {
    this.address = address
    this.serial = address
    const turn = (state: State) => {
      this.state = state
      changed('state')
    }
    this.transport = new Transport(link, 'host::features=', {
      // Serves a reversed port: what the phone opens is connected to a port of this computer.
      serve(service) {
        const port = /^tcp:(\d+)$/.exec(service)?.[1]
        return port ? (stream) => joined(createConnection(Number(port), '127.0.0.1'), stream) : undefined
      },
      met: (banner) => {
        this.serial = serialIn(banner) ?? this.serial
        turn('device')
      },
      locked: (serial) => {
        this.serial = serial || this.serial
        if (this.state === 'connecting') turn('unauthorized')
      },
      closed: () => {
        for (const { port, sockets } of this.openForwards.values()) {
          port.close()
          for (const socket of sockets) socket.destroy()
        }
        changed('left')
      },
    })
    this.transport.greet()
  }

  open(service: string): Duplex {
    return this.transport.open(service)
  }

  close() {
    this.transport.close()
  }

  forwards(): string {
    return [...this.openForwards].map(([from, { to }]) => `${this.serial} ${from} ${to}\n`).join('')
  }

  /** Forwards the local port to the device, and returns the port's number. */
  async forward(from: string, to: string): Promise<string> {
    const existing = this.openForwards.get(from)
    if (existing) {
      existing.to = to
      return from.slice('tcp:'.length)
    }
    const sockets = new Set<Socket>()
    const port = createServer({ noDelay: true }, (socket) => {
      sockets.add(socket)
      socket.on('close', () => sockets.delete(socket))
      joined(socket, this.transport.open(forward.to))
    })
    const forward: Forward = { to, port, sockets }
    await new Promise<void>((resolve, reject) =>
      port.once('error', reject).listen(Number(from.slice('tcp:'.length)), '127.0.0.1', resolve),
    )
    const number = String((port.address() as AddressInfo).port)
    this.openForwards.set(`tcp:${number}`, forward)
    return number
  }
}

function joined(socket: Socket, stream: Duplex) {
  socket.on('error', () => {})
  socket.on('close', () => stream.destroy())
  stream.on('close', () => socket.destroySoon())
  socket.pipe(stream).pipe(socket)
}

// The stand-in phone names its serial number in its greeting; a phone on a real cable does so to the USB driver.
const serialIn = (banner: string) => /ro\.serialno=([^;]+)/.exec(banner)?.[1]
