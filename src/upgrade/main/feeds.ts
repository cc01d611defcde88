/** Where the program's releases are announced, by system, server room and processor. */
import { serverRoomMap } from '@/base/common/server-rooms'
import { settings } from '@/base/common/settings'

const ROUTE = '/version/upgrade/detail'

/** Rooms without an upgrade server use Asia's. */
export function windowsFeed(roomLabel?: string | null): string {
  const upgradeUrl = serverRoomMap.find(({ label }) => label === roomLabel)?.upgradeUrl
  return `${upgradeUrl || settings.servers.rooms.asia.upgradeUrl}${ROUTE}/windows`
}

export const MAC_INTEL_FEED = `${settings.servers.macUpgradeUrl}${ROUTE}/mac`
export const MAC_ARM_FEED = `${MAC_INTEL_FEED}/arm64`

/** Holds until a check chooses a feed, and so for a postponed installation. */
export const BUILT_IN_FEED = windowsFeed()
