/** How every mode begins an attempt: it starts the attempt record, which blocks other attempts, and updates the screen. */
import { sleep } from '@/base/common/sleep'
import { eventBus } from '@/base/event-bus'
import { CONNECT_DIRECTION } from '@/protocol/common/connect-steps'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_STATE } from '@/protocol/common/vocabulary'
import { ConnectBuryingPoint } from '../attempt/attempt-record'
import { ConnectionModal } from '../dialog/connection-modal'
import { ConnectionStore } from '../connection-store'
import { cancelAccountLink } from './connect-service'

const attempts = ConnectBuryingPoint.getInstance()

export const isAttemptRunning = () => attempts.getConnectType() !== ''

/** Whether the program has begun the running attempt by itself. It gives way to whatever the user connects. */
export const isUnasked = () => attempts.getIsAutoConnect()

/** Whether a device is shown as being connected. */
export const isConnecting = () => ConnectionStore.get_connect_state() === CONNECT_STATE.CONNECTING

/** Whether the user has to wait for the device that is shown as being connected. */
export const mustUserWait = () => isConnecting() && !isUnasked()

const LOOK_MS = 100

/** Automatic connections wait here while another device is being connected. */
export async function untilFree() {
  // Each caller has its own timer, so the first to continue can begin before the next one checks.
  while (isConnecting() || isAttemptRunning()) await sleep(LOOK_MS)
}

let serviceIsFree: Promise<void> | undefined

/** The connect service links one device at a time, and has to let go of one that gave way. */
export const untilServiceIsFree = () => serviceIsFree

export interface AttemptStart {
  /** The ready-to-connect record. */
  record: DeviceRecord & Required<Pick<DeviceRecord, 'connectionId' | 'connectFlag'>>
  direction?: CONNECT_DIRECTION
  phoneDeviceId?: string
  /** Silent and without the user. */
  isAutomatic?: boolean
  isForeground?: boolean
  connectingStyle?: 'CONNECTING' | 'REQUESTING'
  isSilenceConnect?: boolean
}

/**
 * Records the attempt and shows it. An answer that comes after the signal is aborted belongs to an attempt that was
 * cancelled or overtaken: it must change nothing.
 */
export function beginAttempt({ record, ...start }: AttemptStart): AbortSignal {
  const overtaken = isUnasked() ? ConnectionStore.get_phoneReadytoConnect() : null
  attempts.initData()
  if (overtaken) {
    eventBus.emit('device-missing', overtaken)
    serviceIsFree = cancelAccountLink()
  }
  attempts.setConnectId(record.connectionId)
  attempts.setConnectDirection(start.direction ?? CONNECT_DIRECTION.PC_TO_PHONE)
  attempts.setConnectType(record.connectFlag)
  attempts.setPhoneDeviceId(start.phoneDeviceId)
  attempts.setDeviceType(record.deviceType)
  attempts.setIsAutoConnect(start.isAutomatic)
  attempts.setIsForeConnect(start.isForeground ? '1' : '0')
  attempts.setMarketName(record.mobileDeviceName)
  ConnectionStore.setIsAutoConnect(start.isAutomatic ?? false)
  ConnectionStore.phoneReadytoConnect(record)
  ConnectionStore.connectingStype(start.connectingStyle ?? 'CONNECTING')
  ConnectionStore.connect_state(CONNECT_STATE.CONNECTING)
  void ConnectionModal.show_connecting_modal({ deviceType: record.deviceType }, record, start.isSilenceConnect)
  return attempts.getSignal()!
}
