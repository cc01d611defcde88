/**
 * Moves a phone that is connected over the network to the cable, without a visible break: the old connection goes
 * silently, and the program that mirrors the phone stays and is told the new way.
 */
import { sleep } from '@/base/common/sleep'
import { deepCopy } from '@/base/deep-copy'
import { eventBus } from '@/base/event-bus'
import { lookUp } from '@/platform/channels'
import type { AdbDeviceEntry } from '@/protocol/common/device-record'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { ConnectionModal } from '../dialog/connection-modal'
import { logFrom } from '../log'
import type { MobileDevice } from '../device/mobile-device'
import { untilFree } from '../modes/attempt'
import { followAccount, returnToNetwork, ScanToUSB } from '../modes/scan-to-usb'
import { UsbMode } from '../modes/usb-mode'

/** How often a locked device is checked, in ms. */
export const SWITCH_TIMES = { unlocking: 3000 }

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

/** Which of the devices that are connected over the network is the attached one. */
export const findOverNetwork = (entry: AdbDeviceEntry): Promise<MobileDevice | null> =>
  ScanToUSB.getInstance().findSameDevice(entry, MobileDeviceManager.getAllDevices().filter(isOverNetwork))

/**
 * False when the attached device isn't one of those that are connected over the network. A locked device can't be brought
 * up at the cable: it stays in the network until it is unlocked. The user is asked for that if the move is their wish.
 */
export async function moveToCable(entry: AdbDeviceEntry, isUsersWish = false): Promise<boolean> {
  const same = await findOverNetwork(entry)
  if (!same) return false
  const usb = UsbMode.getInstance()
  if (await usb.hasScreenLocked(entry.id)) {
    if (isUsersWish) await ConnectionModal.show_usb_lock_screen_guide_modal({ deviceType: entry.type }, entry)
    void moveOnceUnlocked(entry)
    return true
  }
  await switchOver(same, entry, THIS_COMPUTER, () => usb.usb_connect_device(entry, { isSilent: true }))
  return true
}

/** By the user's wish. A device that is connected already only changes its link. */
export async function connectOrMove(entry: AdbDeviceEntry) {
  if (connectedByCable(entry) || (await moveToCable(entry, true))) return
  await UsbMode.getInstance().usb_connect_device(entry)
}

/** By serial. */
const locked = new Set<string>()

async function moveOnceUnlocked(entry: AdbDeviceEntry) {
  if (locked.has(entry.id)) return
  locked.add(entry.id)
  do await sleep(SWITCH_TIMES.unlocking)
  while (isAttached(entry) && (await UsbMode.getInstance().hasScreenLocked(entry.id)))
  locked.delete(entry.id)
  if (isAttached(entry)) await moveToCable(entry)
}

/** The connect service has brought the phone up already. */
export function reconnectedPhoneToUsb(connected: MobileDevice, entry: AdbDeviceEntry) {
  const connect = () => UsbMode.getInstance().usb_connect_to_phone(entry, { isSilent: true })
  return switchOver(connected, entry, entry.ip || THIS_COMPUTER, connect)
}

async function switchOver(connected: MobileDevice, entry: AdbDeviceEntry, ip: string, connect: () => Promise<unknown>) {
  const { device } = connected
  // The device keeps its connection while another one is on its way.
  await untilFree()
  // adb reports attached devices repeatedly, also during a switch.
  if (device.inSwitchingScanToUsb || !connected.ws) return
  log(`${device.deviceType} ${device.ip} -> ${entry.id}`)
  const mayReturn = followAccount(device)
  ConnectionStore.phoneReadytoConnect(device)
  device.inSwitchingScanToUsb = true
  await ScanToUSB.getInstance().disconnectDeviceBySilence(connected, true)
  // While the phone was leaving, another device may have begun to connect.
  await untilFree()
  await connect()
  // The next report of adb may have started the same connection first.
  await untilFree()
  device.inSwitchingScanToUsb = false
  const moved = connectedByCable(entry)?.device
  if (!moved) {
    log('USB reconnect failed')
    // Otherwise adb's next report would interrupt the connection again.
    UsbMode.getInstance().leaveAlone(entry.id)
    if (mayReturn() && !(await returnToNetwork(device, entry.id))) eventBus.emit('device-lost', device)
    return
  }

  // The mirroring program keeps the port with which it was started.
  moved.mirrorScreenPort = device.mirrorScreenPort ?? moved.mirrorScreenPort
  if (mayReturn()) Object.assign(moved, { scanDeviceInfo: deepCopy(device), currentUsbIsSwitchByScanFlag: true })
  ConnectionStore.updateDevice(moved)
  connected.quorScreenServer.sendMsg('ReConnected', {
    ip,
    // Each USB device has its own block of ports, and mirroring uses the second.
    port: (moved.port ?? ConnectionConstants.connectionServerPort) + 1,
    connectedFlag: moved.connectFlag,
  })
}
