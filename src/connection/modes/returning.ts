/**
 * Brings devices back whose connection broke: the computer slept, the phone changed its network, or its cable was out for
 * a moment. They come over the account or the cable, never by their last address, which may be a stranger's by now.
 * What the user or the phone has sent away stays away. A device that was locked when it was to be connected automatically
 * is waited for in the same way.
 */
import { errorText } from '@/base/common/error-text'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { on } from '@/platform/channels'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { ConnectionErrorCodeFO, type ConnectionErrorFO } from '../attempt/connection-result'
import { bleIdOf, isSameDevice } from '../device/device-ids'
import { MobileDeviceManager } from '../device/device-registry'
import { logFrom } from '../log'
import { isScreenLocked } from '../attempt/phone-check'
import type { PhoneAnswer } from '../device/phone-server'
import { untilFree } from './attempt'
import { AutoConnectManager, connectSilently, findHindrance } from './auto-connect-manager'
import type { ServiceAnswer } from './connect-service'
import { UsbMode } from './usb-mode'

/** In ms. */
export const RETURNING_TIMES = {
  /** Whatever ended the connection may be about to start another. */
  first: 2000,
  /** The pause before the next try, by the number of failed tries so far. */
  next: [15_000, 15_000, 60_000, 240_000],
  /** The pause for a phone that has been locked for long. */
  locked: 60_000,
  /** A connection that breaks sooner counts as a failed attempt. */
  lasting: 10_000,
}
/** A locked phone is asked this many times before the pauses get longer. Each attempt keeps other devices waiting. */
const TRIES_WHILE_LOCKED = 40

/** The phone's codes for a computer that is not authorised, and for one that its user has turned down. */
const PHONE_DECLINES = new Set<string | undefined>(['0009', '0010'])
/** The connect service's code for a user who declined. */
const NOT_ACCEPTED = -10_004
const BY_USER = 1

/** Failed attempts in a row. A phone that was at its cable for a moment may still be reached well in the network. */
interface Tally {
  cable: number
  network: number
}

/** A device that should be connected, and hasn't been since it went missing. */
interface Absence {
  left: DeviceRecord
  search: AbortController
  /** The ids of the devices that stayed connected, or were away already. */
  neighbours: (string | undefined)[]
}

const pauseAfter = (failures: number) => RETURNING_TIMES.next[failures] ?? RETURNING_TIMES.next.at(-1)!

const linkOf = ({ connectFlag }: DeviceRecord) => (connectFlag === CONNECT_MODE.USB ? 'cable' : 'network')

const wasBrief = ({ lastSuccessTime = 0 }: DeviceRecord) => Date.now() - lastSuccessTime < RETURNING_TIMES.lasting

/** Not every device has a Bluetooth identity. */
const keyOf = (device: DeviceRecord) => bleIdOf(device) || device.mobileDeviceId

const isConnected = (device: DeviceRecord) =>
  MobileDeviceManager.getAllDevices().some((each) => keyOf(each.device) === keyOf(device))

const { Success, NeedUpdate } = ConnectionErrorCodeFO
const log = logFrom('returning')

/** Watches for broken connections. The returned function stops that, and every reconnection in progress. */
export function bringDevicesBack(): () => void {
  /** By device, like the tallies: two phones may be away at once. */
  const absences = new Map<string | undefined, Absence>()
  const tallies = new Map<string | undefined, Tally>()

  function endSearch(id: string | undefined) {
    absences.get(id)?.search.abort()
    absences.delete(id)
  }

  function startSearch(left: DeviceRecord) {
    const id = keyOf(left)
    endSearch(id)
    const search = new AbortController()
    const connected = MobileDeviceManager.getAllDevices().map(({ device }) => keyOf(device))
    const neighbours = [...connected, ...absences.keys()]
    absences.set(id, { left, search, neighbours })
    const tally = { cable: 0, network: 0, ...(wasBrief(left) && tallies.get(id)) }
    if (wasBrief(left)) tally[linkOf(left)]++
    tallies.set(id, tally)
    bringBack(left, tally, search.signal).catch((error) => log(errorText(error)))
  }

  const stops = [
    eventBus.on('device-added', (connected) => {
      const newcomer = keyOf(connected)
      if (absences.has(newcomer)) return endSearch(newcomer)
      // A newcomer has taken the place of those of its type that are away. A neighbour has only changed its link.
      for (const [id, { left, neighbours }] of absences) {
        if (left.deviceType === connected.deviceType && !neighbours.includes(newcomer)) endSearch(id)
      }
    }),
    eventBus.on(EVENT_BUS_ENUM.DEVICE_DISCONNECT, (left) => {
      if (!left.lastSuccessTime) return
      // A connection that lasted ends the row, also when the device has only moved to its cable.
      if (!wasBrief(left)) tallies.delete(keyOf(left))
      // A device that has connected anew ends its old connection.
      if (!left.haveSendCloseFalg && !isConnected(left)) startSearch(left)
    }),
    eventBus.on('device-missing', startSearch),
    eventBus.on('device-given-up', (device) => {
      for (const [id, { left }] of absences) if (isSameDevice(device, left)) endSearch(id)
    }),
  ]
  return () => {
    for (const stop of stops) stop()
    for (const { search } of absences.values()) search.abort()
  }
}

async function bringBack(left: DeviceRecord, tally: Tally, signal: AbortSignal) {
  const failures = tally[linkOf(left)]
  await pause(failures ? pauseAfter(failures) : RETURNING_TIMES.first, signal)
  const isByCable = left.connectFlag === CONNECT_MODE.USB
  if (isByCable && left.adb && !signal.aborted) {
    const isAwaited = () =>
      !signal.aborted && !MobileDeviceManager.getMobileDeviceById(left.mobileDeviceId) && MobileDeviceManager.hasRoom()
    const usb = UsbMode.getInstance()
    await usb.connectInTurn(left.adb, isAwaited)
    // The user has cancelled that.
    if (usb.isDeivceInAdbDeviceList(left.adb.id) && usb.isLeftAlone(left.adb)) return
  }
  // A phone that had moved from the network to the cable may still be there.
  const inNetwork = isByCable ? left.scanDeviceInfo : left
  if (inNetwork) await searchAccount(inNetwork, tally, signal)
}

async function searchAccount(device: DeviceRecord, tally: Tally, signal: AbortSignal) {
  let triesWhileLocked = 0
  // Without an end: the user may sign out, and in again much later.
  for (;;) {
    await untilFree()
    if (signal.aborted || isConnected(device) || !MobileDeviceManager.hasRoom()) return
    const result = findHindrance() ? undefined : await connectAgain(device)
    if (result && isFinal(result)) return
    // A locked phone is no failure: its user will be back.
    if (isScreenLocked(result?.origin)) triesWhileLocked++
    else if (result) tally.network++
    await pause(triesWhileLocked < TRIES_WHILE_LOCKED ? pauseAfter(tally.network) : RETURNING_TIMES.locked, signal)
  }
}

/** Whether to stop trying: the device is back, or it or its user has refused. */
function isFinal({ code, origin }: ConnectionErrorFO): boolean {
  const answer = (origin ?? {}) as Partial<PhoneAnswer & ServiceAnswer>
  const isRefused = answer.error === NOT_ACCEPTED && answer.data === BY_USER
  return isRefused || PHONE_DECLINES.has(answer.code) || code === Success || code === NeedUpdate
}

/** Undefined when the connect service has no link to the device at the moment. */
function connectAgain(device: DeviceRecord): Promise<ConnectionErrorFO> | undefined {
  const entry = AutoConnectManager.getInstance().getUpToDataDevice({ id: bleIdOf(device) })
  return entry?.isConnected ? connectSilently(entry) : undefined
}

/** Ends early when the user unlocks the computer, so that lost devices are looked for at once. */
function pause(ms: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    if (signal.aborted) return resolve()
    const end = () => {
      clearTimeout(timer)
      stopListening()
      signal.removeEventListener('abort', end)
      resolve()
    }
    const timer = setTimeout(end, ms)
    const stopListening = on('power/screenUnlocked', end)
    signal.addEventListener('abort', end)
  })
}

declare module '@/base/event-bus' {
  interface BusEvents {
    /**
     * A device has gone while its connection was moving to the cable. Or it was to be connected by itself, but was
     * locked, or gave way to another one.
     */
    'device-missing': (device: DeviceRecord) => void
    /** The user has cancelled an attempt to connect the device. */
    'device-given-up': (device: DeviceRecord) => void
  }
}
