/**
 * `ScanToUSB`: the pieces by which a phone's connection moves from the network to the cable, and back to the network when
 * the cable goes.
 */
import { $message } from '@/ui-kit/feedback/message'
import { errorText } from '@/base/common/error-text'
import { settings } from '@/base/common/settings'
import { deepCopy } from '@/base/deep-copy'
import { eventBus } from '@/base/event-bus'
import { t } from '@/base/texts'
import { lookUp } from '@/platform/channels'
import type { AdbDeviceEntry, DeviceRecord } from '@/protocol/common/device-record'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { ConnectionStore } from '../connection-store'
import { isSameDevice } from '../device/device-ids'
import { MobileDeviceManager } from '../device/device-registry'
import { logFrom } from '../log'
import { getLoginAccountOpenId } from '../services/account'
import { MobileDevice } from '../device/mobile-device'
import { createConnectionId } from '@/base/random'
import { ConnectionErrorCodeFO, ConnectionErrorFO } from '../attempt/connection-result'
import { WebsocketManager } from '../attempt/websocket-manager'
import { untilFree } from './attempt'
import { getBluetoothAddressByADB, isTheGivenIpTheSameWithADB } from './usb-questions'

/** Stands for the address of a device that has none. */
const NO_ADDRESS = 'empty ip'

const log = (operation: string, message: string) => logFrom('ScanToUSB', operation)(message)

export class ScanToUSB {
  private static readonly instance = new ScanToUSB()
  static getInstance = () => ScanToUSB.instance

  /** Which of the connected devices the attached one is; null when it is none of them, or can't be asked. */
  async findSameDevice(entry: AdbDeviceEntry, devices: MobileDevice[]): Promise<MobileDevice | null> {
    try {
      for (const mobileDevice of devices) if (await isSame(entry, mobileDevice)) return mobileDevice
    } catch (error) {
      log('findSameDevice', errorText(error))
    }
    return null
  }

  async compareIPAddress(entry: AdbDeviceEntry, mobileDevice: Pick<MobileDevice, 'device'>): Promise<boolean> {
    try {
      return await isSame(entry, mobileDevice)
    } catch (error) {
      log('compareIPAddress', errorText(error))
      return false
    }
  }

  async compareBluetoothAddress({ id }: AdbDeviceEntry, { device }: MobileDevice): Promise<boolean> {
    return device.bleIdOrignal === (await getBluetoothAddressByADB(id))
  }

  /** Resolves once the device has gone. With the flag it is told that its connection is only moving to USB. */
  async disconnectDeviceBySilence(mobileDevice: MobileDevice, isScanToUsb = false) {
    mobileDevice.disconnect(isScanToUsb)
    await mobileDevice.ended
  }

  /** @public */
  currentScanConnctionStateSave(record: DeviceRecord): true {
    ConnectionStore.lastScanConnectionInfo(record)
    return true
  }

  /** After the cable is pulled, resumes the network connection that USB had replaced. */
  async ReConnectByScanInfo(left: DeviceRecord): Promise<boolean> {
    if (left.connectFlag !== CONNECT_MODE.USB || !left.currentUsbIsSwitchByScanFlag) return false
    return returnToNetwork({ ...left.scanDeviceInfo, mirrorScreenPort: left.mirrorScreenPort }, left.adb_serial_id)
  }
}

/** The returned function tells whether the device may still return: what was connected by account leaves with it. */
export function followAccount({ isPreConnect }: DeviceRecord): () => boolean {
  const account = getLoginAccountOpenId()
  return () => !isPreConnect || getLoginAccountOpenId() === account
}

/** In the order in which the user has cancelled their connections. */
const givenUp: DeviceRecord[] = []
eventBus.on('device-given-up', (device) => void givenUp.push(device))

/** The returned function tells whether the user has cancelled a connection of the device since this call. */
export function followUser(device: DeviceRecord): () => boolean {
  const { length } = givenUp
  return () => givenUp.slice(length).some((each) => isSameDevice(each, device))
}

/**
 * Connects a device over the network as before, once its cable is out. Whatever else is being connected comes first.
 * False when the device is still away at the end.
 */
export async function returnToNetwork(
  before: DeviceRecord,
  serial = '',
  isGivenUp = followUser(before),
): Promise<boolean> {
  const mayReturn = followAccount(before)
  for (;;) {
    await untilFree()
    if (!mayReturn()) return false
    // The cable may be back by now, or another device in the place that was free.
    if (MobileDeviceManager.getMobileDeviceById(before.mobileDeviceId)) return true
    if (isGivenUp() || !MobileDeviceManager.hasRoom()) return false
    try {
      await connectAsBefore(before)
      return true
    } catch (error) {
      log('returnToNetwork', errorText(error))
      if (isOvertaken(error)) continue
      // If the cable was out for a moment only, the phone reconnects through it anyway.
      if (!lookUp('deviceManager/attachedSince', serial)) $message.error(t('home.switch-failed-connect-again'))
      return false
    }
  }
}

const isOvertaken = (error: unknown) =>
  error instanceof ConnectionErrorFO && error.code === ConnectionErrorCodeFO.AlreadyCancelConnect

async function connectAsBefore(before: DeviceRecord) {
  const connectionId = createConnectionId()
  const mobileDevice = new MobileDevice(connectionId)
  // Not the store's `phoneReadytoConnect`: that is the device that was connected last, perhaps another one.
  mobileDevice.device = { ...deepCopy(before), currentScanIsSwitchByUsbFlag: true }
  ConnectionStore.phoneReadytoConnect(mobileDevice.device)
  const { ip = '', isPreConnect, pre } = before
  await WebsocketManager.getInstance().connect_device2({
    connectionId,
    token: settings.switchToScanToken,
    mobileDeviceIp: ip,
    connectFlag: CONNECT_MODE.SCAN,
    connectType: 'pc',
    deviceName: mobileDevice.device.mobileDeviceName ?? '',
    quorAccount: mobileDevice.device.quorAccount ?? '',
    mobileDevice,
    // It leaves again with the account that it was connected by.
    isPreConnect,
    modeDeviceData: pre,
    switchUsbToScan: true,
    isSilenceConnect: true,
  })
  mobileDevice.quorScreenServer.sendMsg('ReConnected', {
    ip,
    port: ConnectionConstants.mirrorServcerPort,
    connectedFlag: mobileDevice.device.connectFlag,
  })
}

async function isSame({ id }: AdbDeviceEntry, { device }: Pick<MobileDevice, 'device'>): Promise<boolean> {
  return (await isTheGivenIpTheSameWithADB(id, device.ip || NO_ADDRESS)) === true
}
