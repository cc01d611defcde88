/**
 * Brings devices back whose connection broke: the computer slept, the phone changed its network, or its cable was out for
 * a moment. What the user or the phone has sent away stays away.
 */
import { errorText } from '@/base/common/error-text'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { on } from '@/platform/channels'
import { CONNECT_DIRECTION } from '@/protocol/common/connect-steps'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { ConnectionErrorCodeFO, type ConnectionErrorFO } from '../attempt/connection-result'
import { MobileDeviceManager } from '../device/device-registry'
import { logFrom } from '../log'
import { isScreenLocked } from '../attempt/phone-check'
import { askBaseInfo, testPhone, type PhoneAnswer } from '../device/phone-server'
import { createConnectionId } from '@/base/random'
import { isConnecting, untilFree } from './attempt'
import { AutoConnectManager, connectSilently, findHindrance } from './auto-connect-manager'
import type { ServiceAnswer } from './connect-service'
import { connectReachedDevice } from './reached-device'
import { UsbMode } from './usb-mode'

/** In ms. */
export const RETURNING_TIMES = {
  /** Whatever ended the connection may be about to start another. */
  first: 2000,
  /** The pause before the next try, by the number of failed tries so far. */
  next: [15_000, 15_000, 60_000, 240_000],
}
/**
 * So many looks are there for a device that isn't of the user's account: it was allowed to be connected then, and not
 * whenever it comes near. The time that the computer sleeps doesn't count.
 */
const LOOKS_FOR_GUESTS = 40

/** The phone's codes for a computer that is not authorised, and for one that its user has turned down. */
const PHONE_DECLINES = new Set<string | undefined>(['0009', '0010'])
/** The connect service's code for a user who declined. */
const NOT_ACCEPTED = -10_004
const BY_USER = 1

const { Success, NeedUpdate } = ConnectionErrorCodeFO
const log = logFrom('returning')

/** Watches for broken connections. The returned function stops that, and every reconnection in progress. */
export function bringDevicesBack(): () => void {
  /** By device type: aborts the reconnection of the device that went last. */
  const searches = new Map<string | undefined, AbortController>()
  const endSearch = ({ deviceType }: DeviceRecord) => searches.get(deviceType)?.abort()
  const stops = [
    eventBus.on(EVENT_BUS_ENUM.DEVICE_CONNECT, endSearch),
    eventBus.on(EVENT_BUS_ENUM.DEVICE_DISCONNECT, (left) => {
      if (!left.lastSuccessTime || left.haveSendCloseFalg) return
      endSearch(left)
      const search = new AbortController()
      searches.set(left.deviceType, search)
      bringBack(left, search.signal).catch((error) => log(errorText(error)))
    }),
  ]
  return () => {
    for (const stop of stops) stop()
    for (const search of searches.values()) search.abort()
  }
}

async function bringBack(left: DeviceRecord, signal: AbortSignal) {
  await pause(RETURNING_TIMES.first, signal)
  const isByCable = left.connectFlag === CONNECT_MODE.USB
  if (isByCable && left.adb && !signal.aborted) {
    const isMissing = () => !signal.aborted && !MobileDeviceManager.getMobileDeviceById(left.mobileDeviceId)
    await UsbMode.getInstance().connectInTurn(left.adb, isMissing)
  }
  // A phone that had moved from the network to the cable may still be there.
  const inNetwork = isByCable ? left.scanDeviceInfo : left
  if (inNetwork) await searchNetwork(inNetwork, signal)
}

async function searchNetwork(device: DeviceRecord, signal: AbortSignal) {
  const { deviceType, isPreConnect } = device
  const isGuest = () => !isPreConnect && !accountEntry(device)
  const pauses = RETURNING_TIMES.next
  for (let looks = 0, failures = 0; looks < LOOKS_FOR_GUESTS || !isGuest(); looks++) {
    await untilFree()
    if (signal.aborted || MobileDeviceManager.getMobileDevice({ deviceType })) return
    const result = findHindrance() ? undefined : await connectAgain(device)
    if (result && isFinal(result)) return
    // A locked phone is no failure: its user will be back.
    if (result && !isScreenLocked(result.origin)) failures++
    await pause(pauses[failures] ?? pauses.at(-1)!, signal)
  }
}

/** Whether to stop trying: the device is back, or it or its user has refused. */
function isFinal({ code, origin }: ConnectionErrorFO): boolean {
  const answer = (origin ?? {}) as Partial<PhoneAnswer & ServiceAnswer>
  const isRefused = answer.error === NOT_ACCEPTED && answer.data === BY_USER
  return isRefused || PHONE_DECLINES.has(answer.code) || code === Success || code === NeedUpdate
}

const accountEntry = ({ bleId }: DeviceRecord) => AutoConnectManager.getInstance().getUpToDataDevice({ id: bleId })

/** Undefined when the device can't be reached at the moment. */
async function connectAgain(device: DeviceRecord): Promise<ConnectionErrorFO | undefined> {
  const entry = accountEntry(device)
  if (entry?.isConnected) return connectSilently(entry)
  // A device that came by its account comes by it again, or the account has been left.
  if (device.isPreConnect || !(await isWhereItWas(device)) || isConnecting()) return undefined
  const { deviceType, connectFlag, ip, mobileDeviceName, quorAccount, autoConnect, ble, wlan } = device
  return connectReachedDevice(
    {
      connectionId: createConnectionId(),
      deviceType,
      connectFlag: connectFlag!,
      device_id: '',
      adb_serial_id: '',
      ip: ip!,
      mobileDeviceName,
      quorAccount,
      autoConnect,
    },
    {
      direction: CONNECT_DIRECTION.PC_TO_PHONE,
      modeDeviceData: ble ?? wlan,
      isAutomatic: true,
      isSilenceConnect: true,
    },
  ).catch((failure: ConnectionErrorFO) => failure)
}

/** Another phone may have been given the address meanwhile. */
async function isWhereItWas(device: DeviceRecord): Promise<boolean> {
  try {
    await testPhone(device)
    return (await askBaseInfo(device)).mobileDeviceId === device.mobileDeviceId
  } catch {
    return false
  }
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
