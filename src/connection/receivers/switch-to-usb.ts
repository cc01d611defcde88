/**
 * Moves a phone that is connected over the network to the cable, without a visible break: the old connection goes
 * silently, and the program that mirrors the phone stays and is told the new way.
 */
import { deepCopy } from '@/base/deep-copy'
import { eventBus } from '@/base/event-bus'
import type { AdbDeviceEntry, DeviceRecord } from '@/protocol/common/device-record'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { ConnectionModal } from '../dialog/connection-modal'
import { logFrom } from '../log'
import type { MobileDevice } from '../device/mobile-device'
import { followAccount, followUser, returnToNetwork, ScanToUSB } from '../modes/scan-to-usb'
import { UsbMode } from '../modes/usb-mode'

const THIS_COMPUTER = '127.0.0.1'

const log = logFrom('ConnectionIpcRendererEventHandler', 'switchToUsb')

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
  const moved = await findOverNetwork(entry)
  if (!moved) return false
  const usb = UsbMode.getInstance()
  if (isUsersWish) {
    usb.allowAgain(entry)
    if (await usb.hasScreenLocked(entry.id))
      await ConnectionModal.show_usb_lock_screen_guide_modal({ deviceType: entry.type }, entry)
  }
  return switchOver(moved, entry, THIS_COMPUTER, () => usb.connectInTurn(entry, () => moved.ws !== null, { moved }))
}

/** By the user's wish. A device that is connected already only changes its link. */
export async function connectOrMove(entry: AdbDeviceEntry) {
  if (connectedByCable(entry) || (await moveToCable(entry, true))) return
  await UsbMode.getInstance().usb_connect_device(entry)
}

/** The connect service has brought the phone up already. */
export function reconnectedPhoneToUsb(moved: MobileDevice, entry: AdbDeviceEntry) {
  const connect = () => UsbMode.getInstance().usb_connect_to_phone(entry, { moved })
  return switchOver(moved, entry, entry.ip || THIS_COMPUTER, connect)
}

/** False when the device has left the network before it could move. */
async function switchOver(
  connected: MobileDevice,
  entry: AdbDeviceEntry,
  ip: string,
  connect: () => Promise<unknown>,
): Promise<boolean> {
  const { device } = connected
  log(`${device.deviceType} ${device.ip} -> ${entry.id}`)
  const mayReturn = followAccount(device)
  const isGivenUp = followUser(device)
  await connect()
  if (!device.inSwitchingScanToUsb) return connected.ws !== null
  device.inSwitchingScanToUsb = false
  const moved = connectedByCable(entry)?.device
  if (!moved) {
    log('USB reconnect failed')
    const usb = UsbMode.getInstance()
    // Otherwise adb's next report would interrupt the connection again. One that was locked on its way is waited for.
    if (!(await usb.hasScreenLocked(entry.id))) usb.leaveAlone(entry.id)
    if (mayReturn() && !(await returnToNetwork(device, entry.id, isGivenUp)) && !isGivenUp())
      eventBus.emit('device-missing', device)
    // The cable may have been out for a moment only, and have connected the device anew.
    const connectedAnew = connectedByCable(entry)?.device
    if (connectedAnew && !isGivenUp()) keepWayBack(connectedAnew)
    return true
  }

  keepWayBack(moved)
  connected.quorScreenServer.sendMsg('ReConnected', {
    ip,
    // Each USB device has its own block of ports, and mirroring uses the second.
    port: (moved.port ?? ConnectionConstants.connectionServerPort) + 1,
    connectedFlag: moved.connectFlag,
  })
  return true

  /** Once its cable is out, the device returns to the network as it was there. */
  function keepWayBack(atCable: DeviceRecord) {
    if (mayReturn()) Object.assign(atCable, { scanDeviceInfo: deepCopy(device), currentUsbIsSwitchByScanFlag: true })
    ConnectionStore.updateDevice(atCable)
  }
}
