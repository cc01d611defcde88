/**
 * The protocol between an adb server and a device: any number of byte streams over one connection, each opened by
 * naming a service. Both ends speak it, the stand-in phone as the device and the stand-in adb server.
 */
import { Duplex } from 'node:stream'
import { readBytes } from '../../src/protocol/main/counted-fields.ts'

const VERSION = 0x01000001
const MAX_PAYLOAD = 256 * 1024
const AUTH_TOKEN = 1
const AUTH_PUBLIC_KEY = 3

type Command = 'CNXN' | 'AUTH' | 'OPEN' | 'OKAY' | 'WRTE' | 'CLSE'

export interface TransportWork {
  /** Returns the handler for a service that the other side opens, or undefined to refuse it. */
  serve(service: string): ((stream: Duplex) => void) | undefined
  /** The other side has introduced itself. */
  met?(banner: string): void
  /** Server only: the device, by its serial number, wants its user to allow this computer first. */
  locked?(serial: string): void
  /** Device only: whether the computer is allowed. */
  allows?(): boolean
  /** Device only. */
  serial?: string
  closed(): void
}

export class Transport {
  private link: Duplex
  private work: TransportWork
  private banner: string
  private streams = new Map<number, TransportStream>()
  private lastId = 0

  constructor(link: Duplex, banner: string, work: TransportWork) {
    this.link = link
    this.work = work
    this.banner = banner
    link.on('error', () => {})
    void this.listen()
  }

  greet() {
    this.send('CNXN', VERSION, MAX_PAYLOAD, Buffer.from(`${this.banner}\0`))
  }

  /** Opens a service on the other side. The stream emits "opened" when it is there, or just closes. */
  open(service: string): Duplex {
    const stream = this.addStream(0)
    // A server's client may ask for a service on a device that has left since it was named.
    if (this.link.destroyed) stream.closeFromThere()
    else this.send('OPEN', stream.id, 0, Buffer.from(`${service}\0`))
    return stream
  }

  close() {
    this.link.destroy()
  }

  send(command: Command, first: number, second: number, data: Buffer = Buffer.alloc(0)) {
    const header = Buffer.alloc(24)
    header.write(command, 'latin1')
    header.writeUInt32LE(first, 4)
    header.writeUInt32LE(second, 8)
    header.writeUInt32LE(data.length, 12)
    header.writeUInt32LE(data.reduce((sum, byte) => sum + byte, 0) >>> 0, 16)
    header.writeUInt32LE((header.readUInt32LE(0) ^ 0xffffffff) >>> 0, 20)
    if (!this.link.destroyed) this.link.write(Buffer.concat([header, data]))
  }

  private async listen() {
    for (;;) {
      const header = await readBytes(this.link, 24)
      const data = header && (await readBytes(this.link, header.readUInt32LE(12)))
      if (!data) break
      this.take(header.toString('latin1', 0, 4) as Command, header.readUInt32LE(4), header.readUInt32LE(8), data)
    }
    this.link.destroy()
    for (const stream of this.streams.values()) stream.closeFromThere()
    this.work.closed()
  }

  private take(command: Command, first: number, second: number, data: Buffer) {
    const stream = this.streams.get(second)
    if (command === 'CNXN') this.meet(data)
    else if (command === 'AUTH') this.authorise(first, data)
    else if (command === 'OPEN') this.serve(first, textOf(data))
    else if (!stream) {
      if (command === 'WRTE') this.send('CLSE', 0, first)
    } else if (command === 'OKAY') stream.acknowledged(first)
    else if (command === 'WRTE') stream.receive(data)
    else if (command === 'CLSE') stream.closeFromThere()
  }

  private meet(data: Buffer) {
    const { allows, met } = this.work
    if (!allows) met?.(textOf(data))
    else if (allows()) this.greet()
    else this.askForSignature()
  }

  // A server offers one signature after another, then its public key; only the phone's user can accept that.
  private authorise(kind: number, data: Buffer) {
    const { allows, locked } = this.work
    if (!allows) locked?.(textOf(data))
    else if (kind !== AUTH_PUBLIC_KEY) this.askForSignature()
  }

  // Any 20 bytes will do for a real server; the stand-in server reads the serial number, which a USB driver would know.
  private askForSignature() {
    const token = Buffer.alloc(20)
    token.write(this.work.serial ?? '')
    this.send('AUTH', AUTH_TOKEN, 0, token)
  }

  private serve(remote: number, service: string) {
    const work = this.work.serve(service)
    if (!work) return this.send('CLSE', 0, remote)
    const stream = this.addStream(remote)
    this.send('OKAY', stream.id, remote)
    work(stream)
  }

  private addStream(remote: number): TransportStream {
    const stream = new TransportStream(this, ++this.lastId, remote)
    this.streams.set(stream.id, stream)
    stream.on('close', () => this.streams.delete(stream.id))
    return stream
  }
}

const textOf = (data: Buffer) => data.toString().replace(/\0+$/, '')

/** One stream. Each piece that is written waits until the other side has taken it. */
class TransportStream extends Duplex {
  readonly id: number
  private transport: Transport
  private remote: number
  private written: (() => void) | undefined
  private owesAnswer = false
  private isClosedThere = false

  constructor(transport: Transport, id: number, remote: number) {
    super({ allowHalfOpen: false })
    this.transport = transport
    this.id = id
    this.remote = remote
    this.on('error', () => {})
  }

  override _write(data: Buffer, encoding: BufferEncoding, done: () => void) {
    if (this.isClosedThere) return done()
    if (!this.remote) return void this.once('opened', () => this._write(data, encoding, done))
    const rest = data.subarray(MAX_PAYLOAD)
    this.written = rest.length ? () => this._write(rest, encoding, done) : done
    this.transport.send('WRTE', this.id, this.remote, data.subarray(0, MAX_PAYLOAD))
  }

  // The protocol knows no half-closed stream: the end of one direction is the end of both.
  override _final(done: () => void) {
    done()
    setImmediate(() => this.destroy())
  }

  override _read() {
    if (!this.owesAnswer) return
    this.owesAnswer = false
    this.transport.send('OKAY', this.id, this.remote)
  }

  override _destroy(error: Error | null, done: (error: Error | null) => void) {
    if (!this.isClosedThere) this.transport.send('CLSE', this.id, this.remote)
    done(error)
  }

  acknowledged(remote: number) {
    if (!this.remote) {
      this.remote = remote
      this.emit('opened')
      return
    }
    const written = this.written
    this.written = undefined
    written?.()
  }

  receive(data: Buffer) {
    this.owesAnswer = true
    if (this.push(data)) this._read()
  }

  closeFromThere() {
    this.isClosedThere = true
    this.push(null)
    this.written?.()
    if (!this.remote) this.destroy()
  }
}
