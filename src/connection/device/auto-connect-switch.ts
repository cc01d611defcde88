/**
 * Whether a remembered phone or pad may be connected without the user. Ending a connection by request switches it off for
 * that type of device, so that the device doesn't come straight back.
 */
import { DeviceType } from '@/protocol/common/vocabulary'
import { logFrom } from '../log'

type Type = DeviceType.PHONE | DeviceType.PAD

export const startAutoConnectOnBoot: Record<Type, boolean> = { [DeviceType.PHONE]: true, [DeviceType.PAD]: true }
const isStopLogged: Partial<Record<Type, boolean>> = {}

export function setStartAutoConnectOnBoot(isAllowed: boolean, deviceType: DeviceType = DeviceType.PHONE) {
  const type = deviceType === DeviceType.PAD ? DeviceType.PAD : DeviceType.PHONE
  startAutoConnectOnBoot[type] = isAllowed
  if (isAllowed || isStopLogged[type]) return
  isStopLogged[type] = true
  logFrom('AutoConnectManager', 'setStartAutoConnectOnBoot')(`${type} auto connect stop`)
}
