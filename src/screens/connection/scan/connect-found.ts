/** Connects what the user chose on the search page, unless another device is on its way or has to go first. */
import { t } from '@/base/texts'
import { deepCopy } from '@/base/deep-copy'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { maskDeviceName } from '@/connection/device/device-texts'
import type { MobileDevice } from '@/connection/device/mobile-device'
import { BLEmode } from '@/connection/modes/ble-mode'
import { UsbMode } from '@/connection/modes/usb-mode'
import { LocalNetWorkMode } from '@/connection/modes/wlan-mode'
import { moveToCable } from '@/connection/receivers/switch-to-usb'
import type { AdbDeviceEntry, DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { $confirm } from '@/ui-kit/dialogs/confirm'
import { runningAttempt, showWaitNotice } from '../parts/running-attempt'
import { factsOf, typeOf, type FoundEntry } from './found-devices'

/**
 * What a cable, WLAN or Bluetooth device hands to connect, so that waiting, recognising and
 * replacing are decided in one place for all three.
 */
interface Choice {
  name: string
  deviceType: string
  connectFlag: CONNECT_MODE
  /** Whether it is this very device that is connected. */
  isSame(record: DeviceRecord): boolean
  /** Gets the connected device whose place it takes, if the user has agreed to one. */
  connect(replaced?: MobileDevice): unknown
}

export async function connectAttached(row: AdbDeviceEntry) {
  // The copy is used through the awaits and while the question is open, so later changes to the
  // list's row don't reach this attempt.
  const entry = deepCopy(row)
  // A phone that is connected already may simply move to its cable, and then nobody is asked.
  // While an attempt is running the move isn't tried, and connect tells the user to wait. connect
  // checks again, since an attempt may have begun during the await.
  if (!runningAttempt() && (await moveToCable(entry, true))) return
  return connect({
    name: maskDeviceName(entry.model),
    deviceType: entry.type || DeviceType.PHONE,
    connectFlag: CONNECT_MODE.USB,
    isSame: ({ adb }) => adb?.id === entry.id,
    connect: (replaced) => UsbMode.getInstance().usb_connect_device(entry, { replaced }),
  })
}

/**
 * An entry found both ways is connected over WLAN. factsOf picks the same side, so the ids
 * compared and the device passed on belong to that link.
 */
export function connectFound(entry: FoundEntry) {
  const device = factsOf(entry)
  const choice = { name: device.deviceName ?? '', deviceType: typeOf(device) }
  return entry.wlan
    ? connect({
        ...choice,
        connectFlag: CONNECT_MODE.WLAN,
        isSame: ({ wlan }) => wlan?.deviceId === device.deviceId,
        connect: (replaced) => LocalNetWorkMode.getInstance().doWlanConnect({ device, replaced }),
      })
    : connect({
        ...choice,
        connectFlag: CONNECT_MODE.BLE,
        isSame: ({ ble }) => ble?.id === device.id,
        connect: (replaced) => BLEmode.getInstance().doBleConnect({ device, replaced }),
      })
}

/** Shows the device on a page of its own, which leads back. */
export function showFound(entry: FoundEntry) {
  const device = factsOf(entry)
  const deviceType = typeOf(device)
  const link = entry.wlan
    ? { connectFlag: CONNECT_MODE.WLAN, wlan: device }
    : { connectFlag: CONNECT_MODE.BLE, ble: device }
  const record = { ...link, deviceType, mobileDeviceName: device.deviceName, quorAccount: device.account }
  return ConnectionModal.show_new_user_connect({ deviceType, needBackButton: true }, record)
}

/**
 * The order matters: a running attempt comes first, so even a device that is connected already
 * gets the wait notice then. Next comes the device itself, which is only shown again, and last
 * another of its type, which may have to go.
 */
function connect(choice: Choice): unknown {
  const running = runningAttempt()
  if (running) return tellToWait(choice, running)
  const { deviceType, connectFlag } = choice
  const ofSameType = MobileDeviceManager.getAllDevices().filter(({ device }) => device.deviceType === deviceType)
  // The mode has to match too: a phone connected over Bluetooth and chosen from its WLAN entry
  // isn't the same here, and leads to the question.
  const same = ofSameType.find(({ device }) => device.connectFlag === connectFlag && choice.isSame(device))
  if (same) return ConnectionModal.show_phone_connect_success({ deviceType }, same.device)
  // Devices of another type are left alone. With phones T1 and T2 connected in that order,
  // choosing T3 asks about T1, and T2 stays.
  return ofSameType[0] ? showSameTypeDeviceConnectedConfirm(choice, ofSameType[0]) : choice.connect()
}

function tellToWait({ name, deviceType }: Choice, running: DeviceRecord) {
  const content =
    running.deviceType === deviceType
      ? t('home.connect-only-one', getDeviceTypeDesc(deviceType), running.mobileDeviceName)
      : t('home.wait-is-connecting', running.mobileDeviceName)
  showWaitNotice(t('home.can-not-connect-now', name), content)
}

function showSameTypeDeviceConnectedConfirm({ name, deviceType, connect: goOn }: Choice, connected: MobileDevice) {
  const { mobileDeviceName } = connected.device
  const question = {
    title: t('home.connect-device-question', name),
    content: t('home.replace-same-type', getDeviceTypeDesc(deviceType), name, mobileDeviceName),
    textCancel: t('home.qu-xiao'),
    btnList: [{ text: t('home.connect'), key: 'connect' }],
  }
  // The caller isn't kept waiting for the answer or for the connection that follows it. An answer
  // other than 'connect' changes nothing.
  $confirm.open(question, (answer) => answer === 'connect' && void goOn(connected))
}

function getDeviceTypeDesc(deviceType: string): string {
  if (deviceType === DeviceType.PAD) return t('home.pad')
  // A type that is neither pad nor PC is called a phone.
  return t(deviceType === DeviceType.PC ? 'home.pc' : 'home.phone')
}
