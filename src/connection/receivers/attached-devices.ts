/**
 * Connects devices as they are plugged in, and moves those to the cable that were connected over the network. Both adb
 * and the local connect service tell of attached devices.
 */
import { is_quor } from '@/base/common/phone-brand'
import { lookUp } from '@/platform/channels'
import type { AdbDeviceEntry } from '@/protocol/common/device-record'
import { ConnectionRendererEvent } from '@/protocol/common/page-channels'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { ConnectBuryingPoint } from '../attempt/attempt-record'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { logFrom } from '../log'
import type { MobileDevice } from '../device/mobile-device'
import { isAttemptRunning, isConnecting, untilFree } from '../modes/attempt'
import { ScanToUSB } from '../modes/scan-to-usb'
import { closePromptOfService, UsbMode } from '../modes/usb-mode'
import { receive } from './receive'
import { connectedByCable, reconnectedPhoneToUsb, samePhoneToUsb } from './switch-to-usb'

const log = logFrom('ConnectionIpcRendererEventHandler', 'attachedDevices')
const attempts = ConnectBuryingPoint.getInstance()

const isPhone = ({ type }: AdbDeviceEntry) => type === DeviceType.PHONE

const isOverNetwork = ({ device }: MobileDevice) =>
  device.connectFlag === CONNECT_MODE.SCAN || device.connectFlag === CONNECT_MODE.WLAN

export function receiveAttachedDevices() {
  receive(ConnectionRendererEvent.UPDATE_DEVICE_LIST, takeAttachedDevices)
  receive(ConnectionRendererEvent.UPDATE_USB_DEVICE_LIST, takeReconnectedDevice)
}

async function takeAttachedDevices(attached: AdbDeviceEntry[]) {
  log(`${attached.length} ${JSON.stringify(attached)}`)
  const devices = attached.filter(({ brand }) => is_quor(brand))
  for (const { id, brand } of attached) if (!is_quor(brand)) log(`${id} is of another brand`)
  ConnectionStore.adb_devices_list(devices)
  if (!devices.length) return UsbMode.getInstance().clearPreDevice()
  // A device that is connected or connecting by cable is left alone, however often adb reports it.
  const waiting = devices.filter((device) => !connectedByCable(device) && !isOnItsWay(device))
  const phones = waiting.filter(isPhone)
  const pads = waiting.filter((device) => !isPhone(device))
  const connected = MobileDeviceManager.getAllDevices()
  if (connected.length > 1) return attachBesideTwo(connected, phones[0] ?? pads[0])
  await attach(phones[0], DeviceType.PHONE)
  await attach(pads[0], DeviceType.PAD)
}

/** An attempt no longer counts if the cable was out since it began, even briefly. */
function isOnItsWay({ id }: AdbDeviceEntry): boolean {
  const isBeingConnected = isAttemptRunning() && ConnectionStore.get_phoneReadytoConnect()?.adb_serial_id === id
  return isBeingConnected && (lookUp('deviceManager/attachedSince', id) ?? 0) <= attempts.getStartTime()
}

async function attach(entry: AdbDeviceEntry | undefined, deviceType: DeviceType) {
  if (!entry) return log(`No new device: ${deviceType}`)
  await untilFree()
  const isAttached = UsbMode.getInstance().isDeivceInAdbDeviceList(entry.id)
  if (!isAttached || connectedByCable(entry)) return log(`${entry.id} is connected already, or has gone`)
  const current = MobileDeviceManager.getMobileDevice({ deviceType })
  if (!current || !isOverNetwork(current)) return connectByCable(entry, current)
  if (await ScanToUSB.getInstance().compareIPAddress(entry, current)) return samePhoneToUsb(current, entry)
  await connectInTurn(entry, current)
}

/** Connects the device once it is its turn, beside the current device of its type if there is one. */
async function connectInTurn(entry: AdbDeviceEntry, current: MobileDevice | undefined) {
  const deviceType = isPhone(entry) ? DeviceType.PHONE : DeviceType.PAD
  let isOther = false
  await UsbMode.getInstance().connectInTurn(entry, () => {
    isOther = MobileDeviceManager.getMobileDevice({ deviceType }) !== current
    return !isOther && !connectedByCable(entry)
  })
  // The device that connected while this one waited may be the same phone, over the network.
  if (isOther) await attach(entry, deviceType)
}

/** There is no room for a third device, but one of the two may have been plugged in. */
async function attachBesideTwo(connected: MobileDevice[], entry: AdbDeviceEntry | undefined) {
  if (!entry) return log('No new device')
  if (isConnecting()) return log('alreay have device in connecting')
  if (!connected.some(isOverNetwork)) {
    if (!ConnectionStore.get_adb_devices_list(DeviceType.PHONE).length) return log('no attached phone')
    return connectByCable(entry, MobileDeviceManager.getMobileDevice({ deviceType: DeviceType.PHONE }))
  }
  const same = await ScanToUSB.getInstance().findSameDevice(entry, connected)
  if (!same) return log(`${entry.id} is none of the connected devices`)
  ConnectionStore.resetDoubleDeviceButtonType()
  await samePhoneToUsb(same, entry)
}

async function connectByCable(entry: AdbDeviceEntry, current: MobileDevice | undefined) {
  if (current?.device.connectFlag === CONNECT_MODE.USB) return log('alreay have usb device in connected')
  const usb = UsbMode.getInstance()
  usb.closeUSBConnectPopup()
  closePromptOfService()
  await connectInTurn(entry, current)
}

/** The connect service has found a phone at the cable that it had connected over the network. */
async function takeReconnectedDevice(entry: AdbDeviceEntry) {
  ConnectionStore.adb_devices_list([entry])
  const current = MobileDeviceManager.getMobileDevice({ deviceType: entry.type })
  if (isConnecting()) return log('alreay have device in connecting')
  if (current?.device.connectFlag === CONNECT_MODE.USB) return log('alreay have usb device in connected')
  if (current && isOverNetwork(current)) await reconnectedPhoneToUsb(current, entry)
}
