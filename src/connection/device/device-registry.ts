/**
 * `MobileDeviceManager`: the one registry of connected phones and tablets, and the only place that holds their live
 * objects. Screens see copies of their records in the store.
 */
import { eventBus, EVENT_BUS_ENUM } from '@/base/event-bus'
import { APP_PROCESS_EVENT_NAME } from '@/protocol/common/helper-programs'
import { Storage } from '@/base/common/storage'
import type { DeviceRecord } from '@/protocol/common/device-record'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { ConnectionStore } from '../connection-store'
import { HistoryPhoneUtil } from './device-history'
import { getDeviceSetting, setStorageInfo } from './device-settings'
import { logFrom } from '../log'
import type { MobileDevice } from './mobile-device'

interface Query {
  deviceType?: string
  /** The phone's own id, or the one that helper programs know it by. */
  mobileDeviceId?: string
}

/** The program mirrors no more devices at a time. */
const MAX_DEVICES = 2

/** In the order in which they were connected. */
let deviceList: MobileDevice[] = []

const ofType = (type?: string) => deviceList.filter(({ device }) => device.deviceType === type)
const phonesFirst = () => [...ofType(DeviceType.PHONE), ...ofType(DeviceType.PAD)]

export const MobileDeviceManager = {
  addMobileDevice(added: MobileDevice) {
    const record = added.device
    log('addMobileDevice', `device type: ${record.deviceType}`)
    if (record.deviceType !== DeviceType.PAD) record.deviceType = DeviceType.PHONE
    const first = deviceList[0]?.device
    // The same phone may still be listed, if its old connection is ending while the new one begins.
    const isOther = first && first.mobileDeviceId !== record.mobileDeviceId
    if (isOther && first.mobileDeviceName === record.mobileDeviceName) record.mobileDeviceName += '(1)'
    deviceList = [...deviceList, added]
    ConnectionStore.setCurrentShowDevice(record.deviceType, record)
    HistoryPhoneUtil.setLastConnectDevice(record)
    showConnected()
    MobileDeviceManager.handleUpdateFilter(added)
    eventBus.emit('device-added', record)
  },

  /** Removes every connection of the device with this id. */
  deleteMobileDeviceById(mobileDeviceId: string, deviceType?: string, record?: DeviceRecord) {
    log('deleteMobileDeviceById', `mobileDeviceId: ${mobileDeviceId}, deviceType: ${deviceType}`)
    const isMeant = ({ device }: MobileDevice) =>
      (device.mobileDeviceId ?? '') === mobileDeviceId && (!isListed(deviceType) || device.deviceType === deviceType)
    remove(isMeant, deviceType, record)
  },

  /** Removes one connection, and leaves a newer one of the same device alone. */
  removeMobileDevice(ended: MobileDevice) {
    log('removeMobileDevice', `connectionId: ${ended.connectionId}`)
    remove((device) => device === ended, ended.device.deviceType, ended.device)
  },

  /** The first phone, else the first pad. */
  getConnectMobileDevice: (): MobileDevice | undefined => phonesFirst()[0],

  getMobileDevice({ deviceType, mobileDeviceId }: Query = {}): MobileDevice | undefined {
    const devices = deviceType ? ofType(deviceType) : phonesFirst()
    if (!mobileDeviceId) return devices[0]
    return devices.find(
      ({ device }) => device.mobileDeviceId === mobileDeviceId || device.appMobileDeviceId === mobileDeviceId,
    )
  },

  getMobileDeviceById: (mobileDeviceId = ''): MobileDevice | undefined =>
    deviceList.find(({ device }) => device.mobileDeviceId === mobileDeviceId),

  /** Phones first. */
  getAllDevices: (): MobileDevice[] => phonesFirst(),

  /** In the order in which they were connected. */
  getConnectDeviceList: (): readonly MobileDevice[] => deviceList,

  /** False when a further device would have to take the place of a connected one, which only the user can decide. */
  hasRoom(): boolean {
    // A device that has connected anew is listed twice until its old connection has ended. Some devices have no id.
    const devices = new Set(deviceList.map((listed) => listed.device.mobileDeviceId || listed))
    return devices.size < MAX_DEVICES
  },

  /** Gives a device that connects for the first time its image filters. */
  handleUpdateFilter({ device: { device_id } }: MobileDevice) {
    const keys = ['commonFiltersStorage', 'customFiltersStorage'] as const
    if (keys.some((key) => getDeviceSetting(device_id, key) !== undefined)) return
    const isCommonOn = Boolean(Storage.getItem('commonFilters'))
    const isCustomOn = Boolean(Storage.getItem('customFilters'))
    const isNoneOn = !isCommonOn && !isCustomOn
    setStorageInfo(device_id, 'commonFiltersStorage', isCommonOn || isNoneOn)
    setStorageInfo(device_id, 'customFiltersStorage', isCustomOn)
    if (isNoneOn) setStorageInfo(device_id, 'activeCommonFilterStorage', CLASSIC_FILTER)
  },
}

const CLASSIC_FILTER = { label: '经典', value: '4', name: 'classics-movie' }

/** Devices found over Bluetooth may share one network of this computer's. Ask when a device has gone, or hasn't come. */
export const isOtherDeviceOverBle = () => deviceList.some(({ device }) => device.connectFlag === CONNECT_MODE.BLE)

/** Sends an event to the program that mirrors the device, if the device is connected. */
export function sendMsgToScreenServer(deviceId: string, event: string, data: unknown) {
  const mobileDevice = deviceList.find(({ device }) => device.device_id === deviceId)
  mobileDevice?.quorScreenServer.sendMsg(event, data)
}

const isListed = (type: string | undefined) => type === DeviceType.PHONE || type === DeviceType.PAD

function remove(isMeant: (device: MobileDevice) => boolean, deviceType?: string, record?: DeviceRecord) {
  deviceList = deviceList.filter((device) => !isMeant(device))
  for (const type of isListed(deviceType) ? [deviceType] : [DeviceType.PHONE, DeviceType.PAD]) {
    ConnectionStore.setCurrentShowDevice(type, ofType(type)[0]?.device ?? null)
  }
  showConnected()
  if (record?.connectFlag === CONNECT_MODE.USB && record.adb_serial_id) forgetUsbDevice(record.adb_serial_id)
  log(
    'deleteMobileDeviceById',
    `phoneListLen: ${ofType(DeviceType.PHONE).length}, padListLen: ${ofType(DeviceType.PAD).length}`,
  )
}

function forgetUsbDevice(serial: string) {
  const waiting = ConnectionStore.getUsbPreConnectDevicesList()
  ConnectionStore.setUsbPreConnectDevicesList(waiting.filter(({ id }) => !id.includes(serial)))
}

function showConnected() {
  ConnectionStore.setCurrentShowDeviceList(deviceList.map(({ connectionId, device }) => ({ connectionId, device })))
}

function log(operation: string, message: string) {
  logFrom('MobileDeviceManager', operation)(message)
}

/** A phone may connect anew, over another link or by one more scan. Its old connection ends without a word. */
eventBus.on(EVENT_BUS_ENUM.DEVICE_CONNECT, (connected) => {
  const { mobileDeviceId } = connected
  const before = deviceList.slice(
    0,
    Math.max(
      0,
      deviceList.findIndex(({ device }) => device === connected),
    ),
  )
  for (const old of before)
    if (mobileDeviceId && old.device.mobileDeviceId === mobileDeviceId) old.closeConnection(true)
})

eventBus.on('storage-figures-wanted', (wanted) => MobileDeviceManager.getMobileDevice(wanted)?.updateStorage())

eventBus.on('language-settled', (change) => {
  for (const device of MobileDeviceManager.getAllDevices()) {
    device.quorScreenServer.sendMsg(APP_PROCESS_EVENT_NAME.SEND_LANG_CHANGE, change)
    device.sendMessage(`SEND_LANG_CHANGE:${JSON.stringify(change)}`)
  }
})

declare module '@/base/event-bus' {
  interface BusEvents {
    /** A device has connected. `DEVICE_CONNECT` follows a moment later, when the next attempt may have begun. */
    'device-added': (device: DeviceRecord) => void
  }
}
