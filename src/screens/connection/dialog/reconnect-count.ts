/**
 * `reConnectCount`: how often the connection to a device has failed, and been tried again, in a row. The failure page
 * gives a device up for the QR code by it; a success clears it.
 */
import { reactive } from 'vue'

export const reConnectCount = reactive({ count: 0, deviceId: '' })

/** Counts a failure for the device. Without a device the count is reset. */
export function setReConnectCount(deviceId = '') {
  const isSame = deviceId !== '' && deviceId === reConnectCount.deviceId
  reConnectCount.count = isSame ? reConnectCount.count + 1 : Number(deviceId !== '')
  reConnectCount.deviceId = deviceId
}
