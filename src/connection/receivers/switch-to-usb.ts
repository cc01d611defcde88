/**
 * Moves a phone that is connected over the network to the cable, without a visible break: the old connection goes
 * silently, and the program that mirrors the phone stays and is told the new way.
 */
import { sleep } from '@/base/common/sleep'
import { $message } from '@/ui-kit/feedback/message'
import { deepCopy } from '@/base/deep-copy'
import { t } from '@/base/texts'
import { lookUp } from '@/platform/channels'
import type { AdbDeviceEntry } from '@/protocol/common/device-record'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { CONNECT_MODE, CONNECT_STATE } from '@/protocol/common/vocabulary'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { logFrom } from '../log'
import type { MobileDevice } from '../device/mobile-device'
import { untilFree } from '../modes/attempt'
import { returnToNetwork, ScanToUSB } from '../modes/scan-to-usb'
import { UsbMode } from '../modes/usb-mode'

/** The interval at which the connected devices are checked, in ms. */
export const SWITCH_TIMES = { coming: 500 }
const LOOKS_FOR_COMING = 20

const THIS_COMPUTER = '127.0.0.1'

const log = logFrom('ConnectionIpcRendererEventHandler', 'switchToUsb')

const isAttached = ({ id }: AdbDeviceEntry) => Boolean(lookUp('deviceManager/attachedSince', id))

/** The connected device at the other end of this very cable. */
export const connectedByCable = ({ id }: AdbDeviceEntry): MobileDevice | undefined =>
  MobileDeviceManager.getAllDevices().find(
    ({ device }) => device.connectFlag === CONNECT_MODE.USB && device.adb_serial_id === id,
  )

export const isOverNetwork = ({ device }: MobileDevice) =>
  device.connectFlag === CONNECT_MODE.SCAN || device.connectFlag === CONNECT_MODE.WLAN

/** False when the attached device isn't one of those that are connected over the network. */
export async function moveToCable(entry: AdbDeviceEntry): Promise<boolean> {
  const overNetwork = MobileDeviceManager.getAllDevices().filter(isOverNetwork)
  const same = await ScanToUSB.getInstance().findSameDevice(entry, overNetwork)
  if (!same) return false
  const connect = () => UsbMode.getInstance().usb_connect_device(entry, { isSilent: true })
  const isThere = await switchOver(same, entry, THIS_COMPUTER, connect)
  // The cable was in for a moment only.
  if (!isThere && !isAttached(entry)) await returnToNetwork(same.device, entry.id)
  return true
}

/** The connect service has brought the phone up already. */
export async function reconnectedPhoneToUsb(connected: MobileDevice, entry: AdbDeviceEntry) {
  const usb = UsbMode.getInstance()
  const connect = () => usb.usb_connect_to_phone(entry, { isSilent: true })
  const isThere = await switchOver(connected, entry, entry.ip || THIS_COMPUTER, connect)
  if (!isThere) $message.error(t('home.switch-failed-connect-again'))
}

/** False when the phone has left the network but didn't connect by cable. */
async function switchOver(
  connected: MobileDevice,
  entry: AdbDeviceEntry,
  ip: string,
  connect: () => Promise<unknown>,
): Promise<boolean> {
  const { device } = connected
  // The connect service also finds devices that adb doesn't see.
  const isSeenByAdb = isAttached(entry)
  // adb reports attached devices repeatedly, also during a switch.
  if (device.inSwitchingScanToUsb || ConnectionStore.get_connect_state() === CONNECT_STATE.CONNECTING) return true
  log(`${device.deviceType} ${device.ip} -> ${entry.id}`)
  ConnectionStore.phoneReadytoConnect(device)
  device.inSwitchingScanToUsb = true
  await ScanToUSB.getInstance().disconnectDeviceBySilence(connected, true)
  // While the phone was leaving, another device may have begun to connect.
  await untilFree()
  await connect()
  device.inSwitchingScanToUsb = false
  const moved = (await untilConnected(entry, () => isSeenByAdb && !isAttached(entry)))?.device
  if (!moved) {
    log('wait usb mobileDevice connected failed ')
    return false
  }

  // The mirroring program keeps the port with which it was started.
  const mirrorScreenPort = device.mirrorScreenPort ?? moved.mirrorScreenPort
  Object.assign(moved, { scanDeviceInfo: deepCopy(device), currentUsbIsSwitchByScanFlag: true, mirrorScreenPort })
  ConnectionStore.updateDevice(moved)
  connected.quorScreenServer.sendMsg('ReConnected', {
    ip,
    // Each USB device has its own block of ports, and mirroring uses the second.
    port: (moved.port ?? ConnectionConstants.connectionServerPort) + 1,
    connectedFlag: moved.connectFlag,
  })
  return true
}

async function untilConnected(entry: AdbDeviceEntry, isPulledOut: () => boolean): Promise<MobileDevice | undefined> {
  for (let look = 0; look < LOOKS_FOR_COMING && !connectedByCable(entry) && !isPulledOut(); look++) {
    await sleep(SWITCH_TIMES.coming)
  }
  return connectedByCable(entry)
}
