/** What the local server and the prompt's window ask about devices at the cable, and what the MTP service sees there. */
import { programFacts } from '@/base/program'
import { send } from '@/platform/channels'
import type { AdbDeviceEntry } from '@/protocol/common/device-record'
import { ConnectionMainEvent } from '@/protocol/common/main-channels'
import {
  ConnectionRendererEvent,
  USB_CONNECT_SUBSCRIBE_EVENT,
  type MtpDeviceEntry,
} from '@/protocol/common/page-channels'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { ConnectionModal } from '../dialog/connection-modal'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { logFrom } from '../log'
import { isConnecting, mustUserWait } from '../modes/attempt'
import { UsbMode } from '../modes/usb-mode'
import { showFoundPhone } from '../services/mtp-service'
import { receive } from './receive'
import { connectedByCable } from './switch-to-usb'

const log = logFrom('ConnectionIpcRendererEventHandler', 'usbRequests')

export function receiveUsbRequests() {
  receive(ConnectionRendererEvent.CONNECT_DEVICE_USB, connectAttached)
  receive(ConnectionRendererEvent.USB_CONNECT_TO_PHONE, connectConfirmed)
  receive(ConnectionRendererEvent.SHOW_CONNECTING_DIALOG, showFoundPhone)
  receive(ConnectionRendererEvent.GET_CUR_CONNECTED_USB_INFO, tellConnected)
  receive(USB_CONNECT_SUBSCRIBE_EVENT.PUSH_USB_PRE_CONNECT_LIST_EVENT, addWaiting)
  receive(USB_CONNECT_SUBSCRIBE_EVENT.REMOVE_USB_PRE_CONNECT_LIST_EVENT, removeWaiting)
}

interface UsbConnectRequest {
  deviceId: string
  /** 1 and 2: the connect service connects the phone itself; with 2 the user has to allow it on the phone first. */
  isFastConnect: 0 | 1 | 2
  deviceType?: string
}

async function connectAttached({ deviceId, isFastConnect, deviceType }: UsbConnectRequest) {
  const usb = UsbMode.getInstance()
  if (isFastConnect !== 0) {
    if (programFacts().platform !== 'win32') return
    usb.closeUSBConnectPopup()
    // Close an older guide first, or its closing would close the new one too.
    usb.closeUSBConnectGuide()
    if (isFastConnect === 1) return
    const type = deviceType === DeviceType.PAD ? DeviceType.PAD : DeviceType.PHONE
    return ConnectionModal.show_open_usb_guide({ deviceType: type })
  }
  const entry = usb.getAdbDeviceById(deviceId)
  if (!entry) return log('Device does not exist')
  if (connectedByCable(entry)) return log('alreay have usb device in connected')
  if (isConnecting()) return log('alreay have device in connecting')
  if (!MobileDeviceManager.hasRoom()) return log('alreay have two devices in connected')
  // Connect at once if the user is looking at the program; otherwise ask.
  if (usb.getUSBGuideStatus() || usb.getIsBrolaneFront()) return usb.usb_connect_device(entry)
  usb.showUSBConnectPopup(entry)
}

async function connectConfirmed(entry: AdbDeviceEntry | undefined) {
  if (!entry) return log('Device does not exist')
  log(`id: ${entry.id}`)
  if (connectedByCable(entry)) return log('alreay have usb device in connected')
  if (mustUserWait()) return log('alreay have device in connecting')
  await UsbMode.getInstance().usb_connect_to_phone(entry)
}

function tellConnected() {
  const connected = MobileDeviceManager.getAllDevices().map(({ device }) => device)
  send(ConnectionMainEvent.GET_CUR_CONNECTED_USB_INFO, {
    isBrolaneFront: Boolean(UsbMode.getInstance().getIsBrolaneFront()),
    list: connected
      .filter(({ connectFlag }) => connectFlag === CONNECT_MODE.USB)
      .map(({ adb, deviceType }) => ({ id: adb?.id, type: deviceType })),
  })
}

function addWaiting(device: MtpDeviceEntry) {
  // An entry without an id could never be removed, and would break look-ups by id.
  if (!device.id) return log('a device without an id')
  const others = ConnectionStore.getUsbPreConnectDevicesList().filter(({ id }) => id !== device.id)
  ConnectionStore.setUsbPreConnectDevicesList([...others, device])
}

let isNextRemovalIgnored = false

/** Keeps the next unplugged device in the waiting list. */
export function ignoreRemoveMessage() {
  isNextRemovalIgnored = true
}

function removeWaiting({ id: removed }: MtpDeviceEntry) {
  if (isNextRemovalIgnored) {
    isNextRemovalIgnored = false
    return log('ignore remove message removeIntervaltime 1.')
  }
  const waiting = ConnectionStore.getUsbPreConnectDevicesList()
  ConnectionStore.setUsbPreConnectDevicesList(waiting.filter(({ id }) => !id.includes(removed)))
}
