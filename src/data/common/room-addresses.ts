/** The addresses of the user's server room, by which `ApiBase`, the log upload and the updater go. */
import { serverRoomMap } from '@/base/common/server-rooms'
import { Storage } from '@/base/common/storage'

export interface RoomAddresses {
  scanUrl: string
  upgradeUrl: string
}

let label: string | undefined

/** Undefined for a room without services of its own. The room is read once, at the first call. @public */
export function getBaseUrl(): RoomAddresses | undefined {
  label ??= Storage.getItem('serverRoomLabel') || 'asia'
  return addressesOf(label)
}

/** Where upgrade and feedback requests go: a room without such a service uses Singapore's. */
export function upgradeAddress(): string {
  return (getBaseUrl() ?? addressesOf('asia')!).upgradeUrl
}

export function addressesOf(roomLabel: string): RoomAddresses | undefined {
  const room = serverRoomMap.find((one) => one.label === roomLabel)
  if (!room?.gatewayProdHost || !room.upgradeUrl) return undefined
  return { scanUrl: `https://${room.gatewayProdHost}`, upgradeUrl: room.upgradeUrl }
}
