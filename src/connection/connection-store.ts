/**
 * `ConnectionStore`: the one place through which the connection code reads and writes what screens show of it. The store
 * keeps copies: a record that changes later must be handed over again.
 */
import { ConnectButtonType } from '@/base/common/app-vocabulary'
import type { AdbDeviceEntry, DeviceRecord } from '@/protocol/common/device-record'
import { DeviceType } from '@/protocol/common/vocabulary'
import { useBackupStore } from '@/state/backup-store'
import type { CommonState } from '@/state/common-state'
import { useCommonStore } from '@/state/common-store'
import type { WifiQuality } from '@/state/connection-actions'

function writes<Key extends keyof CommonState>(key: Key) {
  return (data: CommonState[Key]) => useCommonStore().SET_DATA_GENERAL({ key, data })
}

function reads<Key extends keyof CommonState>(key: Key) {
  return () => useCommonStore().$state[key] as CommonState[Key]
}

export const ConnectionStore = {
  /** The state of the attempt that the connection dialog shows. */
  connect_state: writes('ui_connect_state'),
  get_connect_state: reads('ui_connect_state'),
  connectingStype: writes('connectingStyle'),
  /** The record of the running attempt's device. */
  phoneReadytoConnect: writes('phoneReadytoConnect'),
  get_phoneReadytoConnect: reads('phoneReadytoConnect'),
  currentPhone: writes('currentPhone'),
  get_currentPhone: reads('currentPhone'),
  setIsAutoConnect: writes('isAutoConnect'),
  lastScanConnectionInfo: writes('lastScanConnectionInfo'),
  setSelectDeviceType: writes('selectDeviceType'),

  /** The connected phone and pad, and both in the order in which they were connected. */
  setCurrentShowPhone: writes('currentShowPhone'),
  getCurrentShowPhone: reads('currentShowPhone'),
  setCurrentShowPad: writes('currentShowPad'),
  getCurrentShowPad: reads('currentShowPad'),
  setCurrentShowDeviceList: writes('currentShowDeviceList'),

  getCurrentShowDeviceList: reads('currentShowDeviceList'),

  setCurrentShowDevice(deviceType: string | undefined, record: DeviceRecord | null) {
    if (record) updateListed(record)
    if (deviceType === DeviceType.PAD) ConnectionStore.setCurrentShowPad(record)
    else ConnectionStore.setCurrentShowPhone(record)
  },

  /** Stores a changed record; which device is shown stays the same. */
  updateDevice(record: DeviceRecord) {
    const isShown = ConnectionStore.getCurrentDevice(record.deviceType)?.mobileDeviceId === record.mobileDeviceId
    if (isShown) ConnectionStore.setCurrentShowDevice(record.deviceType, record)
    else updateListed(record)
  },

  getCurrentDevice(deviceType?: string): DeviceRecord | null {
    if (deviceType === DeviceType.PAD) return ConnectionStore.getCurrentShowPad()
    const phone = ConnectionStore.getCurrentShowPhone()
    return deviceType ? phone : (phone ?? ConnectionStore.getCurrentShowPad())
  },

  adb_devices_list: writes('device_list'),
  get_adb_devices_list(type?: string): AdbDeviceEntry[] {
    const devices = useCommonStore().device_list
    return type ? devices.filter((device) => device.type === type) : devices
  },
  setBleDevicesList: writes('bleDevices'),
  setbleScanState: writes('bleScanState'),
  setLocalNetworkDevicesList: writes('localNetworkDevices'),
  setPreConnectDevicesList: writes('preConnectDevices'),
  getPreConnectDevicesList: reads('preConnectDevices'),
  setUsbPreConnectDevicesList: writes('usbPreConnectDevice'),
  getUsbPreConnectDevicesList: reads('usbPreConnectDevice'),

  setIsScreenShare: writes('isScreenShare'),
  setWifiQuality: (quality: WifiQuality) => useCommonStore().SET_WIFI_QUALITY(quality),
  getconnectionModal: reads('connectionModal'),
  getDoubleDeviceButtonType: reads('connectButtonType'),
  resetDoubleDeviceButtonType() {
    useCommonStore().SET_DOUBLE_DEVICE_BUTTON_TYPE(ConnectButtonType.NONE)
  },
  getNetStatus: reads('netStatus'),
  getUserInfo: reads('userInfo'),
  getBackupInfo: (deviceType?: DeviceType) => ({ ...useBackupStore().recordOf(deviceType) }),
}

/** The list of the connected devices has a copy of each record, too. */
function updateListed(record: DeviceRecord) {
  const list = ConnectionStore.getCurrentShowDeviceList()
  const isMeant = ({ device }: (typeof list)[number]) => device.mobileDeviceId === record.mobileDeviceId
  if (!list.some(isMeant)) return
  ConnectionStore.setCurrentShowDeviceList(list.map((entry) => (isMeant(entry) ? { ...entry, device: record } : entry)))
}
