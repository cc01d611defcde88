/**
 * A stand-in for a phone or tablet with the companion app. `startPhone` is for tests; run by itself it takes the
 * phone's usual ports on this machine, and `npm run stand-in phone` changes how it behaves. Further ones take addresses of
 * their own: `node stand-ins/phone.ts --host=127.0.0.3 --name=T2`, or `--pad`.
 */
import { parseArgs } from 'node:util'
import type { Duplex } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import type { WebSocket } from 'ws'
import { PORTS } from '../src/base/common/ports.ts'
import { openControl } from './control-route.ts'
import { PHONE_HOST } from './phone/address.ts'
import { Cable } from './phone/cable.ts'
import { phoneCommands } from './phone/commands.ts'
import { answerTo } from './phone/frames.ts'
import { answerMirrorRequest, MirrorSockets } from './phone/mirror.ts'
import { baseInfo, routes, versionReply, type PhoneRequest } from './phone/routes.ts'
import { PhoneServer } from './phone/server.ts'
import { createFacts, normalBehaviour, type PhoneBehaviour, type PhoneFacts } from './phone/state.ts'
import { endWhereTaken } from './taken-port.ts'

/** How often, every 50 ms, a phone tries to get its ports back from the adb server. */
const PORT_TRIES = 10

export interface PhoneOptions {
  /** The phone's address; 127.0.0.1 when absent. Further phones may take 127.0.0.2 and so on. */
  host?: string
  /** The connection server's port; a free one when absent. The mirror service takes the next one. */
  port?: number
  /** The mirror service also takes the fixed port at which browsers look for it, and pages may read every answer. */
  servesBrowsers?: boolean
  facts?: Partial<PhoneFacts>
  behaviour?: Partial<PhoneBehaviour>
}

export async function startPhone(options: PhoneOptions = {}): Promise<StandInPhone> {
  const phone = new StandInPhone(options)
  await phone.joinNetwork(options.port)
  return phone
}

export class StandInPhone {
  host: string
  port = 0
  mirrorPort = 0
  readonly facts: PhoneFacts
  readonly behaviour: PhoneBehaviour
  /** Everything that was asked of the phone, in order. */
  readonly requests: PhoneRequest[] = []
  readonly frames: string[] = []
  /** The open long-lived websockets, `/ws/heart-beat`. */
  readonly sockets = new Set<WebSocket>()
  readonly mirror = new MirrorSockets()
  /** What was run over adb, each command as the words that the phone's shell made of it. */
  readonly commands: string[][] = []
  /** The sizes of the packages that were installed over adb. */
  readonly installed: number[] = []
  /** What the portal service was last started with. */
  portal: Record<string, string | number> | undefined
  cable: Cable | undefined
  private readonly connectionServer: PhoneServer
  private readonly mirrorServer: PhoneServer
  private readonly servesBrowsers: boolean

  constructor({ host = '127.0.0.1', servesBrowsers = false, facts, behaviour }: PhoneOptions = {}) {
    this.servesBrowsers = servesBrowsers
    this.host = host
    this.facts = createFacts(facts)
    this.behaviour = { ...structuredClone(normalBehaviour), ...behaviour }
    this.connectionServer = new PhoneServer({
      behaviour: this.behaviour,
      isOpenToPages: servesBrowsers,
      answer: (request) => {
        this.requests.push(request)
        return routes[request.path]?.(request, this.facts, this.behaviour) ?? { status: 404 }
      },
      accept: (socket, path) => this.accept(socket, path),
    })
    this.mirrorServer = new PhoneServer({
      behaviour: this.behaviour,
      isOpenToPages: true,
      answer: (request) => {
        this.requests.push(request)
        return answerMirrorRequest(request)
      },
      accept: (socket, path) => {
        socket.on('message', (data, isBinary) => isBinary || this.frames.push(String(data)))
        this.mirror.accept(socket, path, this)
      },
    })
  }

  /** Opens the phone's ports on its address. */
  async joinNetwork(port = this.port) {
    this.port = await this.connectionServer.listen(this.host, port)
    this.mirrorPort = await this.mirrorServer.listen(this.host, this.mirrorPort || (port && port + 1))
    if (this.servesBrowsers) await this.mirrorServer.listen(this.host, PORTS.phoneScreenShare)
  }

  /** Sends one text frame to every connected computer. */
  send(frame: string) {
    if (this.behaviour.silent) return
    for (const socket of this.sockets) socket.send(frame)
  }

  /** Breaks every connection without a word; the phone can be reached again at once. */
  drop() {
    this.connectionServer.drop()
    this.mirrorServer.drop()
  }

  leaveNetwork() {
    this.connectionServer.stopListening()
    this.mirrorServer.stopListening()
  }

  /** The phone gets another address; whatever was connected is not told. */
  async moveTo(host: string) {
    this.leaveNetwork()
    this.drop()
    this.host = host
    await this.joinNetwork()
  }

  /** The phone has read the QR code, and calls the computer whose address stands in it. */
  async callScannedComputer(address: string) {
    const { deviceType, mobileDeviceName: deviceName, baseInfo } = this.facts
    const quorAccount = String(baseInfo.quorAccount ?? '')
    const query = new URLSearchParams({ deviceType, deviceName, quorAccount, phoneIp: this.host })
    // The program doesn't decode a plus sign as a space.
    const text = String(query).replaceAll('+', '%20')
    const response = await fetch(`http://${address}:${PORTS.localServer}/notifyConnection?${text}`)
    return response.json()
  }

  /**
   * Attaches the phone to the adb server on that port. A phone at 127.0.0.1 then leaves its ports to the forwards, which
   * lie on the same address; connections that are there go on.
   */
  async plugIn(adbPort: number) {
    if (this.cable) return
    if (this.host === '127.0.0.1') this.leaveNetwork()
    this.cable = new Cable(this, adbPort)
    await this.cable.plugIn()
  }

  async unplug() {
    await this.cable?.pullOut()
    this.cable = undefined
    if (this.host !== '127.0.0.1') return
    for (let tries = 0; tries < PORT_TRIES; tries++) {
      try {
        return await this.joinNetwork()
      } catch {
        // The adb server still holds the ports, perhaps for good: another USB phone may have been given them.
        this.leaveNetwork()
        await wait(50)
      }
    }
  }

  /** The handler for a connection that comes through the cable to one of the phone's ports. */
  ownPort(port: number): ((stream: Duplex) => void) | undefined {
    if (port === PORTS.phoneConnection) return (stream) => this.connectionServer.take(stream)
    if (port === PORTS.phoneScreenShare || port === PORTS.phoneConnection + 1)
      return (stream) => this.mirrorServer.take(stream)
    return undefined
  }

  /** Switches the phone off. */
  async close() {
    this.leaveNetwork()
    this.drop()
    await this.cable?.pullOut()
    this.cable = undefined
  }

  private accept(socket: WebSocket, path: string) {
    if (path === '/ws/heart-beat') {
      this.sockets.add(socket)
      socket.on('close', () => this.sockets.delete(socket))
      socket.on('message', (data) => this.hear(socket, String(data)))
    } else if (path === '/version/web') {
      socket.on('message', () => socket.send(JSON.stringify(versionReply(this.facts, this.behaviour.versionAnswer))))
    } else if (path === '/base-info/web') {
      socket.on('message', () => socket.send(JSON.stringify({ code: '0000', data: baseInfo(this.facts) })))
    } else socket.close()
  }

  private hear(socket: WebSocket, frame: string) {
    this.frames.push(frame)
    if (this.behaviour.silent) return
    if (frame.startsWith('close')) {
      if (this.behaviour.obeysClose) socket.close()
      return
    }
    const answer = answerTo(frame, this.facts, this.behaviour)
    if (answer !== undefined) setTimeout(() => socket.send(answer), this.behaviour.delay)
  }
}

/** Gives a phone beside the first one an identity of its own, by the last number of its address. */
function becomeAnother({ facts }: StandInPhone, host: string) {
  const number = host.split('.').at(-1)!
  facts.mobileDeviceId += `-at-${number}`
  facts.properties['ro.serialno'] = facts.properties['ro.serialno']!.replace(/1$/, number)
  const phoneBleId = number.padStart(4, '0')
  Object.assign(facts.baseInfo, { phoneBleId, bleId: `02:00:00:00:01:${number}`, vaid: `vaid-${facts.mobileDeviceId}` })
}

if (import.meta.main) {
  const { values } = parseArgs({
    options: {
      host: { type: 'string', default: PHONE_HOST },
      port: { type: 'string', default: String(PORTS.phoneConnection) },
      pad: { type: 'boolean', default: false },
      name: { type: 'string' },
    },
  })
  const phone = await startPhone({
    host: values.host,
    port: Number(values.port),
    servesBrowsers: Number(values.port) === PORTS.phoneConnection,
    facts: { deviceType: values.pad ? 'pad' : 'phone', ...(values.name && { mobileDeviceName: values.name }) },
  }).catch(endWhereTaken)
  if (phone.host !== PHONE_HOST) becomeAnother(phone, phone.host)
  const commands = phoneCommands(phone)
  // It belongs to the stand-in account, and so is offered as soon as somebody signs in.
  commands['sign-in']!()
  await openControl(phone.host, phone.port - 1, commands)
  console.log(`${phone.facts.mobileDeviceName} is at ${phone.host}:${phone.port}`)
}
