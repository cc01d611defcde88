/**
 * Connects devices as they are plugged in, and moves those to the cable that were connected over the network. Both adb
 * and the local connect service tell of attached devices.
 */
import { is_quor } from '@/base/common/phone-brand'
import { sleep } from '@/base/common/sleep'
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { lookUp } from '@/platform/channels'
import type { AdbDeviceEntry, DeviceRecord } from '@/protocol/common/device-record'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { ConnectBuryingPoint } from '../attempt/attempt-record'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { MODAL_PAGE } from '../dialog/modal-pages'
import { logFrom } from '../log'
import type { MobileDevice } from '../device/mobile-device'
import { isAttemptRunning, isConnecting, untilFree } from '../modes/attempt'
import { ScanToUSB } from '../modes/scan-to-usb'
import { closePromptOfService, UsbMode } from '../modes/usb-mode'
import { receive } from './receive'
import { connectedByCable, findOverNetwork, isOverNetwork, moveToCable, reconnectedPhoneToUsb } from './switch-to-usb'

/** How often a locked device is checked, in ms. */
export const LOCK_TIMES = { unlocking: 3000 }

const log = logFrom('ConnectionIpcRendererEventHandler', 'attachedDevices')
const attempts = ConnectBuryingPoint.getInstance()

const isPhone = ({ type }: AdbDeviceEntry) => type === DeviceType.PHONE

export function receiveAttachedDevices() {
  receive(ConnectionRendererEvent.UPDATE_DEVICE_LIST, takeAttachedDevices)
  receive(ConnectionRendererEvent.UPDATE_USB_DEVICE_LIST, takeReconnectedDevice)
  eventBus.on(EVENT_BUS_ENUM.DEVICE_DISCONNECT, leaveAlone)
  eventBus.on('attached-device-locked', attachOnceUnlocked)
}

/** A device that was sent away isn't connected again by its cable, until that is plugged in anew. */
async function leaveAlone(left: DeviceRecord) {
  if (!left.haveSendCloseFalg || left.inSwitchingScanToUsb) return
  const usb = UsbMode.getInstance()
  if (left.connectFlag === CONNECT_MODE.USB) return usb.leaveAlone(left.adb_serial_id)
  // A locked device is at its cable while it is still connected over the network.
  for (const entry of ConnectionStore.get_adb_devices_list())
    if (await ScanToUSB.getInstance().compareIPAddress(entry, { device: left })) usb.leaveAlone(entry.id)
}

async function takeAttachedDevices(attached: AdbDeviceEntry[]) {
  log(`${attached.length} ${JSON.stringify(attached)}`)
  const devices = attached.filter(({ brand }) => is_quor(brand))
  for (const { id, brand } of attached) if (!is_quor(brand)) log(`${id} is of another brand`)
  ConnectionStore.adb_devices_list(devices)
  const usb = UsbMode.getInstance()
  if (!devices.length) return usb.clearPreDevice()
  // A device that is connected or connecting by cable is left alone, however often adb reports it.
  const waiting = devices.filter(
    (device) => !connectedByCable(device) && !isOnItsWay(device) && !usb.isLeftAlone(device),
  )
  const isOverNetwork = await Promise.all(waiting.map(findOverNetwork))
  const newcomers = waiting.filter((_, at) => !isOverNetwork[at])
  // Of several newcomers one phone and one tablet are connected. Those that are connected already all move to their cable.
  await attachOne(newcomers.filter(isPhone))
  await attachOne(newcomers.filter((device) => !isPhone(device)))
  for (const device of waiting) if (!newcomers.includes(device)) await attach(device)
}

/** Connects the first that isn't locked. The others are connected once they are unlocked, if there is room by then. */
async function attachOne(devices: AdbDeviceEntry[]) {
  if (!devices.length) log('No new device')
  for (const device of devices) {
    await attach(device)
    if (!locked.has(device.id)) return
  }
}

/** An attempt no longer counts if the cable was out since it began, even briefly. */
function isOnItsWay({ id }: AdbDeviceEntry): boolean {
  const isBeingConnected = isAttemptRunning() && ConnectionStore.get_phoneReadytoConnect()?.adb_serial_id === id
  return isBeingConnected && (lookUp('deviceManager/attachedSince', id) ?? 0) <= attempts.getStartTime()
}

async function attach(entry: AdbDeviceEntry) {
  const usb = UsbMode.getInstance()
  await untilFree()
  if (!usb.isDeivceInAdbDeviceList(entry.id) || connectedByCable(entry))
    return log(`${entry.id} is connected already, or has gone`)

  if (await moveToCable(entry)) return
  if (!MobileDeviceManager.hasRoom()) return log(`${entry.id} is none of the two connected devices`)
  const current = MobileDeviceManager.getMobileDevice({ deviceType: entry.type })
  if (current?.device.connectFlag === CONNECT_MODE.USB) return log('alreay have usb device in connected')
  usb.closeUSBConnectPopup()
  closePromptOfService()
  await connectInTurn(entry, current)
}

/** By serial. */
const locked = new Set<string>()

/** Nothing happens when the device is pulled out or sent away before. While its guide shows, that connects it. */
async function attachOnceUnlocked(entry: AdbDeviceEntry) {
  const usb = UsbMode.getInstance()
  if (locked.has(entry.id)) return
  locked.add(entry.id)
  do await sleep(LOCK_TIMES.unlocking)
  while (usb.isExpected(entry) && (isGuideShown(entry) || (await usb.hasScreenLocked(entry.id))))
  locked.delete(entry.id)
  if (!isOnItsWay(entry)) await attach(entry)
}

function isGuideShown({ id }: AdbDeviceEntry): boolean {
  const { show, pageName, data } = ConnectionStore.getconnectionModal()
  const { device } = data as { device?: AdbDeviceEntry }
  return show && pageName === MODAL_PAGE.CONNECT_USB_LOCK_SCREEN_GUIDE.name && device?.id === id
}

/** Connects the device once it is its turn, beside the current device of its type if there is one. */
async function connectInTurn(entry: AdbDeviceEntry, current: MobileDevice | undefined) {
  let isOther = false
  await UsbMode.getInstance().connectInTurn(entry, () => {
    isOther = MobileDeviceManager.getMobileDevice({ deviceType: entry.type }) !== current
    return !isOther && !connectedByCable(entry) && MobileDeviceManager.hasRoom()
  })
  // The device that connected while this one waited may be the same phone, over the network.
  if (isOther) await attach(entry)
}

/** The connect service has found a phone at the cable that it had connected over the network. */
async function takeReconnectedDevice(entry: AdbDeviceEntry) {
  const others = ConnectionStore.get_adb_devices_list().filter(({ id }) => id !== entry.id)
  ConnectionStore.adb_devices_list([...others, entry])
  if (isConnecting()) return log('alreay have device in connecting')
  if (connectedByCable(entry)) return log('alreay have usb device in connected')
  const returned = await findReturned(entry)
  if (returned) await reconnectedPhoneToUsb(returned, entry)
  else log(`${entry.id} is not connected over the network`)
}

/** Two devices of one type may be connected. What can't be asked over adb is known by its address. */
async function findReturned(entry: AdbDeviceEntry): Promise<MobileDevice | undefined> {
  const possible = MobileDeviceManager.getAllDevices().filter(
    (connected) => connected.device.deviceType === entry.type && isOverNetwork(connected),
  )
  const same = await ScanToUSB.getInstance().findSameDevice(entry, possible)
  const atAddress = possible.find(({ device }) => device.ip === entry.ip)
  return same ?? atAddress ?? (possible.length === 1 ? possible[0] : undefined)
}
