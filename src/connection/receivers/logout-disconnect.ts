/**
 * `logoutDisconnectNotify`: ends the connections of devices that were connected because they used this computer's
 * account, and no longer do. They go together, with one notice that names them all.
 */
import { locale, t } from '@/base/texts'
import type { FoundDevice } from '@/protocol/common/device-record'
import { deviceWord } from '../dialog/failure-prompts'
import { logFrom } from '../log'
import type { MobileDevice } from '../device/mobile-device'

const MAX_NAME = 9

const log = logFrom('logoutDisconnectNotify', 'executeDisconnect')

/** In the order in which they went missing. A device is listed again for each list that lacks it. */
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
  filterNeedDisconnectDevice(list: readonly FoundDevice[], connected: MobileDevice[]) {
    for (const mobileDevice of connected) {
      if (!mobileDevice.device.isPreConnect) continue
      const isListed = list.some(({ id }) => id === mobileDevice.device.pre?.id)
      if (!isListed) logoutDisconnectNotify.addConnectedDevice(mobileDevice)
    }
  },

  /** Disconnects the remembered devices, after a logout or a change of account. */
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
      title: t('home.disconnected-by-account-title', typesOf(gone)),
      reason: t('home.disconnected-by-account', namesOf(gone)),
    })
  },
}

const listed = (words: string[]) =>
  new Intl.ListFormat(locale.value.replace('_', '-'), { style: 'narrow' }).format(words)

const typesOf = (devices: MobileDevice[]) => listed(devices.map(({ device }) => deviceWord(device.deviceType)))

function namesOf(devices: MobileDevice[]): string {
  const names = devices.map(({ device }) => {
    const name = device.mobileDeviceName?.trim() ?? ''
    return name.length > MAX_NAME ? `${name.slice(0, MAX_NAME)}...` : name
  })
  return listed(names.filter((name, at) => name || at === 0).map((name) => `“${name}”`))
}
