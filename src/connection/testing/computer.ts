/**
 * For tests of the receivers: the page with all of them at work, a phone and a tablet in the network, and the main
 * process as far as connecting needs it. A cable leads a port of this computer to a phone, as adb's forwards do.
 */
import { connect as dial, createServer, type AddressInfo, type Server, type Socket } from 'node:net'
import { connectShell } from '@/platform/channels'
import type { ToPage } from '@/platform/common/channels'
import { decode, encode } from '@/platform/common/wire'
import type { AdbDeviceEntry } from '@/protocol/common/device-record'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { CONNECT_STATE } from '@/protocol/common/vocabulary'
import { startPhone, type StandInPhone } from '../../../stand-ins/phone'
import { ConnectBuryingPoint } from '../attempt/attempt-record'
import { ConnectionModal } from '../dialog/connection-modal'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { httpClient } from '../services/http-client'
import { DEVICE_TIMES } from '../device/mobile-device'
import { RETURNING_TIMES } from '../modes/returning'
import { USB_TIMES } from '../modes/usb-mode'
import { CONNECT_TIMES } from '../attempt/websocket-manager'
import { receiveConnectionRequests } from '../receivers/receive-connection-requests'
import { LOCK_TIMES } from '../receivers/attached-devices'
import { provideTestChannels } from './channels'

// Runs on import, so the channels are provided before a test can make a device.
provideTestChannels()

/**
 * One shape for both directions. `request` is there only when the sender waits for a reply, which
 * must carry the same number.
 */
interface Message {
  channel: string
  args: unknown[]
  request?: number
}

/**
 * Does nothing until `joinMainProcess` puts the page's listener here; whatever is told earlier is
 * lost.
 */
let hear: (text: string) => void = () => {}

/** What the page has told the main process. */
export const told: Message[] = []
export const toldOn = (channel: string) => told.filter((message) => message.channel === channel).map(({ args }) => args)

export const tellPage = <C extends keyof ToPage>(channel: C, ...args: Parameters<ToPage[C]>) =>
  hear(encode({ channel, args }))

/**
 * A plugged-in phone: the entry that adb would report and, once `forward` has run, a local server
 * that joins each connection to the phone's own port.
 */
class Cable {
  /**
   * Stays 0 until `forward` has run. The port look-up then answers 0, as its fallback serves only
   * serials without a cable.
   */
  port = 0
  readonly since = Date.now()
  readonly entry: AdbDeviceEntry
  readonly phone: StandInPhone
  /**
   * Holds both ends of each connection, so that `cut` can end those still open.
   */
  private readonly streams = new Set<Socket>()
  private forwarder?: Server

  constructor(phone: StandInPhone) {
    const { deviceType, mobileDeviceName, properties } = phone.facts
    this.phone = phone
    this.entry = { id: properties['ro.serialno']!, type: deviceType, model: mobileDeviceName, brand: 'quor' }
  }

  get addressText() {
    // Imitates the address line that a phone's shell prints for wlan0; it is sent as bytes in
    // answer to GET_IP_ADDRESS.
    return `    inet ${this.phone.host}/24 brd 127.0.0.255 scope global wlan0`
  }

  /** The phone is brought up: from now on the port leads to it. */
  async forward() {
    // A second bring-up reuses the server, so the port stays the same while the cable is in.
    this.forwarder ??= createServer((near) => {
      const far = dial(this.phone.port, this.phone.host)
      for (const [stream, other] of [
        [near, far],
        [far, near],
      ] as const) {
        this.streams.add(stream)
        // A socket error without a listener would be thrown as an uncaught exception. The clean-up
        // is left to 'close', which follows an error.
        stream.on('error', () => {})
        stream.on('close', () => {
          this.streams.delete(stream)
          other.destroy()
        })
        stream.pipe(other)
      }
    })
    // Port 0 lets the system choose a free one, which can be read only once the server listens.
    if (!this.forwarder.listening) await new Promise<void>((resolve) => this.forwarder!.listen(0, '127.0.0.1', resolve))
    this.port = (this.forwarder.address() as AddressInfo).port
  }

  cut() {
    // Closing the server only stops new connections; the open ones have to be destroyed one by
    // one.
    this.forwarder?.close()
    for (const stream of this.streams) stream.destroy()
  }
}

/** By adb serial, in the order in which they were plugged in. */
const cables = new Map<string, Cable>()

/** adb reports the whole list at every change. */
export const tellAttached = () =>
  tellPage(
    ConnectionRendererEvent.UPDATE_DEVICE_LIST,
    [...cables.values()].map(({ entry }) => entry),
  )

export function plugIn(phone: StandInPhone): AdbDeviceEntry {
  const cable = new Cable(phone)
  // Must come before `tellAttached`, which builds its list from this map.
  cables.set(cable.entry.id, cable)
  tellAttached()
  return cable.entry
}

export function pullOut(phone: StandInPhone) {
  const serial = phone.facts.properties['ro.serialno']!
  cables.get(serial)?.cut()
  // A phone that isn't plugged in causes no report, so `endDevices` can pass every device here.
  if (cables.delete(serial)) tellAttached()
}

async function bringUp({ device }: { device: AdbDeviceEntry }) {
  await new Promise((resolve) => setTimeout(resolve, 5))
  // Looked up after the pause, so a phone pulled out in the meantime fails as not found.
  const cable = cables.get(device.id)
  if (!cable) throw new Error('Not found; device')
  if (cable.phone.behaviour.activityError) throw new Error(cable.phone.behaviour.activityError)
  await cable.forward()
}

/**
 * Answers to the page's synchronous questions, by the first argument where one is needed. A
 * question that isn't listed gets undefined.
 */
const lookups: Record<string, (argument: string) => unknown> = {
  'program/facts': () => ({ platform: 'win32', pathSeparator: '\\', documents: 'D:', appData: 'C:' }),
  'deviceManager/attachedSince': (serial) => cables.get(serial)?.since,
  'deviceManager/port': (serial) => cables.get(serial)?.port ?? ConnectionConstants.connectionServerPort,
}

/**
 * Without a cable the screen counts as locked and the address is the text 'error' in place of
 * bytes.
 */
const usbAnswers: Record<string, (cable: Cable | undefined) => unknown> = {
  HAS_SCREEN_LOCKED: (cable) => cable?.phone.behaviour.screenLocked ?? true,
  GET_IP_ADDRESS: (cable) => (cable ? new TextEncoder().encode(cable.addressText) : 'error'),
}

function joinMainProcess() {
  connectShell({
    receive: (listener) => void (hear = listener),
    post(text) {
      const message = decode(text) as Message
      const { channel, args, request } = message
      told.push(message)
      const question = args[0] as { name: string; params: string }
      if (request !== undefined && channel === 'deviceManager/startConnect') {
        bringUp(args[0] as { device: AdbDeviceEntry }).then(
          () => hear(encode({ request })),
          (error) => hear(encode({ request, error })),
        )
      } else if (channel.startsWith('CONNECT_USB_CALLBACK')) {
        const answer = usbAnswers[question.name]!(cables.get(question.params))
        // The answer is worked out now but delivered in a later timer turn, after `post` has
        // returned. The reply's channel is made of the question's name and the serial, as in
        // `GET_IP_ADDRESS-REPLY--` plus serial.
        setTimeout(() => hear(encode({ channel: `${question.name}-REPLY--${question.params}`, args: [answer] })))
      }
    },
    ask(text) {
      const { question, args } = decode(text) as { question: string; args: string[] }
      return encode({ answer: lookups[question]?.(args[0]!) })
    },
  })
}

/** Starts the page's receivers, with shortened waits. */
export function startPage() {
  // The tables are changed in place, so the modules that read them see the short waits; nothing
  // here sets them back.
  Object.assign(DEVICE_TIMES, { heartbeat: 10, silence: 50, firstFrames: 5, closing: 20 })
  Object.assign(CONNECT_TIMES, { versionPause: 5 })
  Object.assign(LOCK_TIMES, { unlocking: 5 })
  Object.assign(USB_TIMES, { reconnecting: 5 })
  Object.assign(RETURNING_TIMES, { first: 20, next: [50] })
  joinMainProcess()
  receiveConnectionRequests()
}

export async function startDevices(): Promise<[phone: StandInPhone, pad: StandInPhone]> {
  // Emptied in place, because tests and `toldOn` share this array.
  told.length = 0
  // Load it now: loading it with the first request would outlast the shortened waits.
  await httpClient()
  const phone = await startPhone({ host: '127.0.0.2' })
  // The page knows a single server port for all phones, so the tablet must listen on the phone's
  // port, at a loopback address of its own.
  const { port } = phone
  Object.assign(ConnectionConstants, { connectionServerPort: port })
  return [phone, await startPhone({ host: '127.0.0.3', port, facts: { deviceType: 'pad' } })]
}

/** As the dialog does when the user gives up. */
export function cancelAttempt() {
  const attempts = ConnectBuryingPoint.getInstance()
  // Failure is reported only if an attempt has a type; the record is reset either way.
  if (attempts.getConnectType()) ConnectionStore.connect_state(CONNECT_STATE.FAILED)
  attempts.initData()
}

/**
 * Pulling the cables doesn't reach devices connected over the network, so those left in the
 * registry are closed too. The phones' servers stop last, when the page has let go of them.
 */
export async function endDevices(devices: StandInPhone[]) {
  for (const device of devices) pullOut(device)
  for (const device of MobileDeviceManager.getAllDevices()) device.closeConnection()
  cancelAttempt()
  ConnectionModal.close()
  await Promise.all(devices.map((device) => device.close()))
}
