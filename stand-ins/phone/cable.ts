/**
 * The phone's side of a USB cable: what an adb server, the stand-in or a real one, gets from the device. While the
 * cable is in, the phone shows up again at every adb server that comes up on the port.
 */
import { createConnection, createServer, type AddressInfo, type Server, type Socket } from 'node:net'
import type { Duplex } from 'node:stream'
import { counted, readBytes, readCounted } from '../../src/protocol/main/counted-fields.ts'
import { Transport } from '../adb/transport.ts'
import type { StandInPhone } from '../phone.ts'
import { runProgram } from './programs.ts'
import { runLine } from './shell.ts'

/**
 * The pause starts after the previous request has been answered, so two requests from one cable
 * never overlap.
 */
const LOOK_FOR_SERVER_MS = 100

export class Cable {
  /** The phone's ports that lead to ports of the computer. */
  readonly reverses = new Map<string, string>()
  private phone: StandInPhone
  private adbPort: number
  /**
   * Set exactly while the cable is in; `showUp` ends its loop as soon as this is undefined.
   */
  private server: Server | undefined
  /**
   * One for each connection that an adb server has opened to this phone. While it is empty,
   * `showUp` keeps asking to be connected.
   */
  private transports = new Set<Transport>()
  private search: NodeJS.Timeout | undefined

  constructor(phone: StandInPhone, adbPort: number) {
    this.phone = phone
    this.adbPort = adbPort
  }

  async plugIn() {
    // The adb server reaches the phone as it would a network device: it is told a free local port
    // and connects back to it.
    const server = createServer({ noDelay: true }, (socket) => this.attach(socket))
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
    this.server = server
    void this.showUp()
  }

  /**
   * Needs a finished `plugIn`, since the port is read from the listening server. It is read before
   * closing because the adb server knows the phone by it and must be told to forget that address.
   */
  async pullOut() {
    clearTimeout(this.search)
    const { port } = this.server!.address() as AddressInfo
    this.server!.close()
    this.server = undefined
    for (const transport of this.transports) transport.close()
    await this.ask(`host:disconnect:127.0.0.1:${port}`)
  }

  /** The phone's user allows debugging: a server that waits for it gets its greeting. */
  allow() {
    for (const transport of this.transports) transport.greet()
  }

  /** Connects from the phone to one of its own ports that is reversed to the computer. */
  dial(port: number): Duplex {
    // The keys are whole specs, as `reverse` stores them: port 5000 is looked up as `tcp:5000`.
    const target = this.reverses.get(`tcp:${port}`)
    const [transport] = this.transports
    if (!target || !transport) throw new Error(`Port ${port} of the phone leads nowhere`)
    return transport.open(target)
  }

  private async showUp() {
    if (!this.server) return
    const { port } = this.server.address() as AddressInfo
    if (!this.transports.size) await this.ask(`host:connect:127.0.0.1:${port}`)
    // The cable may have been pulled out during the request, when no timer existed for `pullOut`
    // to clear, hence the second check.
    if (this.server) this.search = setTimeout(() => void this.showUp(), LOOK_FOR_SERVER_MS)
  }

  private async ask(request: string) {
    const socket = createConnection(this.adbPort, '127.0.0.1')
    // No adb server on the port is an ordinary case while waiting for one. Without a listener the
    // refused connection would end the process.
    socket.on('error', () => {})
    socket.write(counted(request))
    await readBytes(socket, 4)
    await readCounted(socket)
    socket.destroy()
  }

  private attach(socket: Socket) {
    const { facts, behaviour } = this.phone
    const serial = facts.properties['ro.serialno']
    const transport = new Transport(socket, `device::ro.serialno=${serial};features=`, {
      serial,
      // Read anew at each call, so a change of the behaviour counts for connections that are
      // already there.
      allows: () => behaviour.debuggingAllowed,
      serve: (service) => this.serve(service),
      closed: () => {
        this.transports.delete(transport)
        this.reverses.clear()
      },
    })
    this.transports.add(transport)
  }

  private serve(service: string): ((stream: Duplex) => void) | undefined {
    // The `s` flag lets a command span several lines. `reverse:forward:tcp:5000;tcp:6000` gives
    // the kind `reverse` and the rest `forward:tcp:5000;tcp:6000`; a service of another form
    // leaves the kind undefined and is refused at the end.
    const [, kind, rest = ''] = /^([a-z]+):(.*)$/s.exec(service) ?? []
    if (kind === 'tcp') return this.phone.ownPort(Number(rest))
    if (kind === 'shell' || kind === 'exec') return (stream) => this.run(rest, stream)
    if (kind === 'sync') return (stream) => void takeFiles(stream, this.phone.facts.files)
    if (kind === 'reverse') return (stream) => this.reverse(rest, stream)
    return undefined
  }

  private run(line: string, stream: Duplex) {
    const { commands, behaviour } = this.phone
    const output = runLine(line, (words, input) => {
      commands.push(words)
      return runProgram(this.phone, words, input)
    })
    // The command has already taken effect here; only its output is held back by the delay.
    setTimeout(() => stream.end(output), behaviour.delay)
  }

  private reverse(request: string, stream: Duplex) {
    const forward = /^forward:(?:norebind:)?(tcp:\d+);(.+)$/.exec(request)
    if (forward) this.reverses.set(forward[1]!, forward[2]!)
    else if (request.startsWith('killforward:')) this.reverses.delete(request.slice('killforward:'.length))
    else if (request === 'killforward-all') this.reverses.clear()
    // Built after the change above, one line per entry, such as `(reverse) tcp:5000 tcp:6000`.
    const list = [...this.reverses].map(([from, to]) => `(reverse) ${from} ${to}\n`).join('')
    stream.end(request === 'list-forward' ? counted(list) : 'OKAY')
  }
}

/** The file service, as far as files are sent to the phone. */
async function takeFiles(stream: Duplex, files: Map<string, Buffer>) {
  let path = ''
  let chunks: Buffer[] = []
  for (;;) {
    // Each packet starts with four letters and a little-endian number, which is the length of the
    // data that follows, except in DONE.
    const header = await readBytes(stream, 8)
    if (!header) return void stream.end()
    const id = header.toString('latin1', 0, 4)
    // Here the number is the file's time, so this must come before the read below, which would
    // wait for that many bytes. The file is stored only now, and a transfer that breaks off leaves
    // the earlier one in place.
    if (id === 'DONE') {
      files.set(path, Buffer.concat(chunks))
      stream.write(Buffer.from('OKAY\0\0\0\0'))
      continue
    }
    const data = await readBytes(stream, header.readUInt32LE(4))
    if (!data || id === 'QUIT') return void stream.end()
    // The mode is cut off the path: `/sdcard/a.txt,33188` becomes `/sdcard/a.txt`.
    if (id === 'SEND') [path, chunks] = [data.toString().replace(/,\d+$/, ''), []]
    else if (id === 'DATA') chunks.push(data)
    else if (id === 'STAT') stream.write(Buffer.concat([Buffer.from('STAT'), Buffer.alloc(12)]))
  }
}
