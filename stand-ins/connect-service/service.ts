/**
 * The running connect service: it finds the stand-in phones, links them and lets them go at the program's wish, and tells
 * the program's local server of every change.
 */
import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { PORTS } from '../../src/base/common/ports.ts'
import { frame, IsJson, readFrame, readFrameRaw } from '../../src/protocol/common/local-framing.ts'
import type { ServiceAnswer, ServiceReply } from './answers.ts'
import { events, type EventGround, type ScanRoute } from './events.ts'
import { PhoneLinks } from './phone-links.ts'
import { findRunningPhones, type PhoneSearch } from './phones-in-reach.ts'
import { RelayRunner } from './relay.ts'

const LOCAL_SERVER = `http://127.0.0.1:${PORTS.localServer}`

/** Without a length in their frame, unlike all others. */
const UNMEASURED = new Set(['sendAppData', 'accountChange'])

/** What the program's local server answers: "000000" when it has done what it was told. */
interface LocalServerReply {
  code: string
  data?: unknown
}

export interface ConnectServiceOptions {
  /** Free ports by default. */
  ports?: [number, number]
  search?: PhoneSearch
  /** Tells the program's local server something. */
  notify?: (route: string, body: unknown) => Promise<LocalServerReply>
  /** How often the service looks for phones, in ms. */
  lookEvery?: number
}

export interface ServiceRequest {
  event: string
  app?: string
  args?: unknown
  /** Whether it came to the first port or to the second. */
  port: 1 | 2
}

export class StandInConnectService implements EventGround {
  ports: [number, number]
  readonly phones: PhoneLinks
  readonly relays = new RelayRunner(() => void this.notify('/relayClose', {}).catch(() => {}))
  /** Everything that was asked, in order. */
  readonly requests: ServiceRequest[] = []
  /** How long every answer takes, in ms. */
  delay = 0
  readonly adapters: Record<string, unknown> = {
    ble: true,
    ble_enable: true,
    ble_model: 'Stand-in Bluetooth',
    ble_version: '5.2',
    wlan: true,
    wlan_enable: true,
    wlan_model: 'Stand-in WLAN',
    wlan_channel: 36,
    ssid: 'Stand-in network',
    wiredNet: false,
    wiredNet_enable: false,
    vpn: false,
    mac: '02:00:00:00:00:10',
    pc_device_id: 'stand-in-pc',
    pc_ip: ['127.0.0.1'],
  }
  readonly systemStatus = { firewall: false, hotspot_fre: '', hotspot_share: '', projection_com: true }

  private readonly notify: NonNullable<ConnectServiceOptions['notify']>
  private readonly lookEvery: number
  private readonly told = new Map<string, ServiceAnswer[]>()
  private readonly scans = new Set<string>()
  /** The last list that each route accepted. */
  private readonly taken = new Map<string, string>()
  private servers: Server[] = []
  private looking: NodeJS.Timeout | undefined
  private taps = 0

  get urls() {
    return this.ports.map((port) => `http://127.0.0.1:${port}/`) as [string, string]
  }

  constructor(options: ConnectServiceOptions = {}) {
    const { ports = [0, 0], search = findRunningPhones, notify = callLocalServer, lookEvery = 1000 } = options
    this.ports = ports
    this.phones = new PhoneLinks(search)
    this.notify = notify
    this.lookEvery = lookEvery
  }

  async start() {
    this.servers = [await this.listen(0), await this.listen(1)]
    void this.keepLooking()
  }

  private async listen(at: 0 | 1): Promise<Server> {
    const server = createServer((request, response) => void this.take(request, response, at ? 2 : 1))
    server.listen(this.ports[at], '127.0.0.1')
    await once(server, 'listening')
    this.ports[at] = (server.address() as AddressInfo).port
    return server
  }

  stop() {
    clearTimeout(this.looking)
    this.relays.stopAll()
    for (const server of this.servers.splice(0)) {
      server.close()
      server.closeAllConnections()
    }
  }

  /** The next requests with this event get these answers, one each. */
  tell(event: string, ...answers: ServiceAnswer[]) {
    this.told.set(event, [...(this.told.get(event) ?? []), ...answers])
  }

  private async keepLooking() {
    await this.look()
    if (this.servers.length) this.looking = setTimeout(() => void this.keepLooking(), this.lookEvery)
  }

  /** Looks for phones, and tells the program of every list that has changed. */
  async look() {
    await this.phones.look()
    for (const route of this.scans) await this.push(route, this.phones.foundDevices())
    await this.push('/RH2RF_PUSH_GATT_CLIENT_LIST', this.accountDevices())
  }

  accountDevices = () => this.phones.accountDevices(String(this.adapters.ssid))

  startScan(route: ScanRoute): ServiceReply {
    this.scans.add(route)
    this.taken.delete(route)
    setTimeout(() => void this.look())
    return { error: 0 }
  }

  private async push(route: string, list: unknown[]) {
    const text = JSON.stringify(list)
    if ((this.taken.get(route) ?? '[]') === text) return
    // The program may not be there yet: then it is told at the next look.
    const reply = await this.notify(route, list).catch(() => undefined)
    if (reply?.code === '000000') this.taken.set(route, text)
  }

  /** A phone is held to the computer's NFC tag: the one with this id or name, or the first. */
  async tap(name?: string): Promise<LocalServerReply> {
    const phones = await this.phones.look()
    const phone = name ? phones.find(({ id, deviceName }) => id === name || deviceName === name) : phones[0]
    if (!phone) throw new Error('No such phone is in reach')
    return this.notify('/nfcConection', {
      deviceIp: phone.host,
      deviceName: phone.deviceName,
      deviceType: phone.deviceType,
      quorAccount: phone.account,
      addr: phone.id,
      ConnectFlag: 'BLE',
      iSeqNo: String(++this.taps),
    })
  }

  /** The service has found a device at the cable, which waits for its user to allow the connection. */
  connectByCable(deviceType = 'phone'): Promise<LocalServerReply> {
    return this.notify('/connectDeviceUSB', { deviceId: '', isFastConnect: 2, deviceType })
  }

  private async take(request: IncomingMessage, response: ServerResponse, port: 1 | 2) {
    const body = Buffer.concat(await request.toArray()).toString()
    const answer = body ? await this.answer(body, port) : { error: 0 }
    await wait(this.delay)
    if (answer === 'silence') return
    if (answer === 'gone') return void request.socket.destroy()
    response.end(typeof answer === 'string' ? answer : frame(JSON.stringify(answer)))
  }

  private async answer(body: string, port: 1 | 2): Promise<ServiceAnswer> {
    const payload = readFrameRaw(body)
    if (!IsJson(payload)) return { error: -1, error_message: 'no JSON' }
    const request = JSON.parse(payload) as ServiceRequest
    const { event, args } = request
    const isWellFramed = UNMEASURED.has(event) ? body.startsWith('#') : readFrame(body) === payload
    if (!isWellFramed) return { error: -1, error_message: 'bad length' }
    this.requests.push({ ...request, port })
    const told = this.told.get(event)?.shift()
    if (told !== undefined) return told
    const handler = Object.hasOwn(events, event) ? events[event] : undefined
    const words = Array.isArray(args) ? args.map((arg) => String(arg ?? '')) : []
    return handler?.(this, words) ?? { error: -1, error_message: `unknown event ${event}` }
  }
}

async function callLocalServer(route: string, body: unknown): Promise<LocalServerReply> {
  const response = await fetch(LOCAL_SERVER + route, { method: 'POST', body: JSON.stringify(body) })
  return (await response.json()) as LocalServerReply
}
