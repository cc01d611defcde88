/**
 * `ScanToUSB`: the pieces by which a phone's connection moves from the network to the cable, and back to the network when
 * the cable goes.
 */
import { sleep } from '@/base/common/sleep'
import { $message } from '@/ui-kit/feedback/message'
import { errorText } from '@/base/common/error-text'
import { settings } from '@/base/common/settings'
import { deepCopy } from '@/base/deep-copy'
import { t } from '@/base/texts'
import { lookUp } from '@/platform/channels'
import type { AdbDeviceEntry, DeviceRecord } from '@/protocol/common/device-record'
import { ConnectionConstants } from '@/protocol/common/ports-and-versions'
import { CONNECT_MODE } from '@/protocol/common/vocabulary'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { logFrom } from '../log'
import { MobileDevice } from '../device/mobile-device'
import { WebsocketManager } from '../attempt/websocket-manager'
import { isAttemptRunning } from './attempt'
import { getBluetoothAddressByADB, isTheGivenIpTheSameWithADB } from './usb-questions'

export const SCAN_TO_USB_TIMES = {
  /** In ms. */
  leaving: 500,
}
/** How many times to wait for the old USB connection to end. */
const MAX_WAITS = 6

// Fixed for this way of connecting: there is no attempt record and no scanned code to take them from.
const NEW_DEVICE_ID = '6662878'
const CONNECTION_ID = '598517'

/** Stands for the address of a device that has none. */
const NO_ADDRESS = 'empty ip'

const log = (operation: string, message: string) => logFrom('ScanToUSB', operation)(message)

export class ScanToUSB {
  static readonly #instance = new ScanToUSB()
  static getInstance = () => ScanToUSB.#instance

  /** Which of the connected devices the attached one is; null when it is none of them, or can't be asked. */
  async findSameDevice(entry: AdbDeviceEntry, devices: MobileDevice[]): Promise<MobileDevice | null> {
    try {
      for (const mobileDevice of devices) if (await isSame(entry, mobileDevice)) return mobileDevice
    } catch (error) {
      log('findSameDevice', errorText(error))
    }
    return null
  }

  async compareIPAddress(entry: AdbDeviceEntry, mobileDevice: MobileDevice): Promise<boolean> {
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

  /** With the flag the phone is told that its connection is only moving to USB. */
  async disconnectDeviceBySilence(mobileDevice: MobileDevice, isScanToUsb = false) {
    mobileDevice.disconnect(isScanToUsb)
  }

  currentScanConnctionStateSave(record: DeviceRecord): true {
    ConnectionStore.lastScanConnectionInfo(record)
    return true
  }

  /** After the cable is pulled, resumes the network connection that USB had replaced. True on success. */
  async ReConnectByScanInfo(left: DeviceRecord): Promise<boolean> {
    if (left.connectFlag !== CONNECT_MODE.USB || !left.currentUsbIsSwitchByScanFlag) return false
    // The cable may be back by now, and the phone already connecting through it.
    if (!(await hasLeft(left.device_id)) || isAttemptRunning()) return false
    const mobileDevice = new MobileDevice(NEW_DEVICE_ID)
    // Not the store's `phoneReadytoConnect`: that is the device that was connected last, perhaps another one.
    mobileDevice.device = { ...deepCopy(left.scanDeviceInfo), currentScanIsSwitchByUsbFlag: true }
    const ip = left.scanDeviceInfo?.ip ?? ''
    try {
      await WebsocketManager.getInstance().connect_device2({
        connectionId: CONNECTION_ID,
        token: settings.switchToScanToken,
        mobileDeviceIp: ip,
        connectFlag: CONNECT_MODE.SCAN,
        connectType: 'pc',
        deviceName: mobileDevice.device.mobileDeviceName ?? '',
        quorAccount: mobileDevice.device.quorAccount ?? '',
        mobileDevice,
        switchUsbToScan: true,
        isSilenceConnect: true,
      })
    } catch (error) {
      log('ReConnectByScanInfo', errorText(error))
      // If the cable was out for a moment only, the phone reconnects through it anyway.
      if (!lookUp('deviceManager/attachedSince', left.adb_serial_id ?? '')) {
        $message.error(t('home.switch-failed-connect-again'))
      }
      return false
    }
    mobileDevice.quorScreenServer.sendMsg('ReConnected', {
      ip,
      port: ConnectionConstants.mirrorServcerPort,
      connectedFlag: mobileDevice.device.connectFlag,
    })
    return true
  }
}

async function isSame({ id }: AdbDeviceEntry, { device }: MobileDevice): Promise<boolean> {
  return (await isTheGivenIpTheSameWithADB(id, device.ip || NO_ADDRESS)) === true
}

async function hasLeft(mobileDeviceId: string | undefined): Promise<boolean> {
  for (let waits = 0; MobileDeviceManager.getMobileDeviceById(mobileDeviceId); waits++) {
    if (waits === MAX_WAITS) return false
    await sleep(SCAN_TO_USB_TIMES.leaving)
  }
  return true
}
