/** Keeps the coordination layout in step with the devices' switches, for as long as the connection dialog's host lives. */
import { watch } from 'vue'
import type { MobileDevice } from '@/connection/device/mobile-device'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { logFrom } from '@/connection/log'
import { deviceInPlace } from '@/mirror/coordination/cooperation-state'
import { closeCoordinationState, coordinationPositionInit, sendToRelay } from '@/mirror/coordination/layout-changes'
import { KMCS } from '@/mirror/coordination/layout-store'
import { DeviceType } from '@/protocol/common/vocabulary'
import { reportCoordinationClick } from '../card/reports'

const log = logFrom('connection-dialog', 'coordination')

const TYPES = [DeviceType.PHONE, DeviceType.PAD]

/** The id of the device that coordinates in the type's place, if one does. */
function coordinatingIn(type: DeviceType): string | undefined {
  const { mobileDeviceId, cooperationSwitchState } = deviceInPlace(type)?.device ?? {}
  return cooperationSwitchState ? mobileDeviceId : undefined
}

export function useLayoutSync() {
  KMCS.initKMCSData()
  watch(() => TYPES.map(coordinatingIn), followSwitches)
}

function followSwitches(now: (string | undefined)[], before: (string | undefined)[]) {
  const changed = TYPES.map((type, place) => ({ type, now: now[place], before: before[place] })).filter(
    (place) => place.now !== place.before,
  )
  const turnedOff = changed.flatMap((place) => (place.before ? place.type : []))
  const turnedOn = changed.flatMap((place) => (place.now ? place.type : []))
  if (turnedOff.length) {
    log(`off: ${turnedOff}`)
    // Both go at once when the relay dies. A layout sent between the two would be invalid, and lose their places.
    turnedOff.forEach(closeCoordinationState)
    sendToRelay()
  }
  for (const type of turnedOn) {
    log(`on: ${type}`)
    const newcomer = coordinationPositionInit(type)
    if (newcomer) setOption(newcomer)
  }
}

/** Opens the coordination settings, if the device can coordinate. */
export function setOption(mobileDevice: MobileDevice | undefined) {
  const { deviceType, cooperationSwitchState } = mobileDevice?.device ?? {}
  reportCoordinationClick('settings', deviceType)
  if (cooperationSwitchState === undefined) log('coordination cannot be used')
  else void ConnectionModal.show_coordination_set({ deviceType })
}
