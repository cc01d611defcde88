/**
 * `logoutDisconnectNotify`: ends the connections of devices that were connected because they used this computer's
 * account, and no longer do. They go together, with one notice that names them all.
 */
import type { FoundDevice } from '@/protocol/common/device-record'
import { DeviceTypeName } from '@/protocol/common/vocabulary'
import { logFrom } from '../log'
import type { MobileDevice } from '../mobile-device'

const MAX_NAME = 9

const log = logFrom('logoutDisconnectNotify', 'executeDisconnect')

/** In the order in which they were found missing; a device that is missing for longer stands here several times. */
let connectedDevices: MobileDevice[] = []

export const logoutDisconnectNotify = {
  addConnectedDevice(mobileDevice: MobileDevice) {
    connectedDevices.push(mobileDevice)
  },

  removeConnectedDevice(mobileDeviceId: string) {
    connectedDevices = connectedDevices.filter(({ device }) => device.mobileDeviceId !== mobileDeviceId)
  },

  clearDevices() {
    connectedDevices = []
  },

  /** Takes note of the connected devices that have left the list of the account's devices. */
  filterNeedDisconnectDevice(list: readonly FoundDevice[], ...connected: (MobileDevice | undefined)[]) {
    for (const mobileDevice of connected) {
      if (!mobileDevice?.device.isPreConnect) continue
      const isListed = list.some(({ id }) => id === mobileDevice.device.pre?.id)
      if (!isListed) logoutDisconnectNotify.addConnectedDevice(mobileDevice)
    }
  },

  /** The account has logged out or changed: now they go. */
  executeDisconnect() {
    const gone = [...new Map(connectedDevices.map((each) => [each.device.mobileDeviceId ?? each, each])).values()]
    const [first] = gone
    if (!first) return
    const ended = new Set(connectedDevices)
    logoutDisconnectNotify.clearDevices()
    for (const mobileDevice of ended) {
      log(`deviceType: ${mobileDevice.device.deviceType}`)
      mobileDevice.closeConnection(true)
    }
    first.showDisconnectNotify({
      title: `电脑与${typesOf(gone)}已断开连接`,
      reason: `电脑和${namesOf(gone)}未登录同一账号，导致连接断开。`,
    })
  },
}

const typesOf = (devices: MobileDevice[]) =>
  devices
    .map(({ device }) => device.deviceType && DeviceTypeName[device.deviceType])
    .filter((word) => word)
    .join('、')

function namesOf(devices: MobileDevice[]): string {
  const names = devices.map(({ device }) => {
    const name = device.mobileDeviceName?.trim() ?? ''
    return name.length > MAX_NAME ? `${name.slice(0, MAX_NAME)}...` : name
  })
  return names
    .filter((name, at) => name || at === 0)
    .map((name) => `“${name}”`)
    .join('、')
}
