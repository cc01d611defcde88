/** Tells the local server whether a phone may be connected now, and stores the device lists that it passes on. */
import { send } from '@/platform/channels'
import type { FoundDevice } from '@/protocol/common/device-record'
import type { ConnectStatus } from '@/protocol/common/main-channels'
import { ConnectionRendererEvent, PRE_CONNECT_SUBSCRIBE_EVENT } from '@/protocol/common/page-channels'
import { DeviceType } from '@/protocol/common/vocabulary'
import { ConnectBuryingPoint } from '../attempt/attempt-record'
import { ConnectionStore } from '../connection-store'
import { MobileDeviceManager } from '../device/device-registry'
import { logFrom } from '../log'
import { isUnasked } from '../modes/attempt'
import { analysisPreConnectDeviceListFailResason } from '../modes/fail-reasons'
import { PreConnectMode } from '../modes/pre-connect-mode'
import { logoutDisconnectNotify } from './logout-disconnect'
import { receive } from './receive'

const log = logFrom('ConnectionIpcRendererEventHandler', 'deviceLists')

/**
 * `devices` is optional, and a message without it empties the stored list instead of leaving the
 * old one.
 */
interface Found {
  devices?: FoundDevice[]
}

export function receiveStatusAndLists() {
  // The answer goes out on the channel of the same name, before the handler returns.
  receive(ConnectionRendererEvent.GET_CONNECT_STATUS, ({ deviceType }) =>
    send(ConnectionRendererEvent.GET_CONNECT_STATUS, connectStatus(deviceType)),
  )
  receive(ConnectionRendererEvent.BLE_DEVICES_UPDATE, ({ devices }: Found) =>
    ConnectionStore.setBleDevicesList(devices ?? []),
  )
  receive(ConnectionRendererEvent.WLAN_DEVICES_UPDATE, ({ devices }: Found) =>
    ConnectionStore.setLocalNetworkDevicesList(devices ?? []),
  )
  receive(PRE_CONNECT_SUBSCRIBE_EVENT.RH2RF_PUSH_GATT_CLIENT_LIST, takeAccountDevices)
}

/**
 * A running attempt comes first, then a connected device of the type asked for, then idle. A
 * connected tablet therefore doesn't make the answer for a phone busy.
 */
function connectStatus(deviceType = ''): ConnectStatus {
  const attempt = ConnectBuryingPoint.getInstance()
  const idle: ConnectStatus = {
    isConnectBusy: false,
    deviceType,
    connectStatus: '',
    phoneInfo: { bluetoothAddress: '' },
  }
  // An attempt that nobody asked for is left out, since a calling phone may take its place. The
  // type in the answer is that of the attempt, which may differ from the one asked about.
  if (attempt.getStartTime() && !isUnasked()) {
    return { ...idle, isConnectBusy: true, deviceType: attempt.getDeviceType(), connectStatus: 'connecting' }
  }
  // Everything but a tablet is looked up as a phone, yet the answer repeats the type as it was
  // asked: '' finds a connected phone and still returns ''.
  const type = deviceType === DeviceType.PAD ? DeviceType.PAD : DeviceType.PHONE
  const connected = MobileDeviceManager.getMobileDevice({ deviceType: type })?.device
  if (!connected) return idle
  const phoneInfo = { bluetoothAddress: connected.bleIdOrignal, IPAddress: connected.ip }
  return { ...idle, isConnectBusy: true, connectStatus: 'connected', phoneInfo }
}

/** The account's near and far devices. Connected devices that are missing from the list are dropped at a logout. */
function takeAccountDevices({ devices }: Found) {
  log(`${devices?.length} devices`)
  const list = analysisPreConnectDeviceListFailResason(devices)
  // Kept before the login is checked, so `PreConnectMode` gets the pushed list even when the
  // stored one is emptied below.
  PreConnectMode.getInstance().keepPushedList(list)
  // Without a login no device belongs to an account. The early return also keeps this list from
  // being compared with the connected devices.
  if (!ConnectionStore.getUserInfo()?.openId) {
    ConnectionStore.setPreConnectDevicesList([])
    return log('because not login , set empty list')
  }
  ConnectionStore.setPreConnectDevicesList(list)
  // Closes nothing yet: the missing devices are only noted, and their connections end when
  // `executeDisconnect` is called. Devices without `isPreConnect` are passed over.
  logoutDisconnectNotify.filterNeedDisconnectDevice(list, MobileDeviceManager.getAllDevices())
}
