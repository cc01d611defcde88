/** Keeps the coordination layout in step with the devices' switches, for as long as the connection dialog's host lives. */
import { watch } from 'vue'
import type { MobileDevice } from '@/connection/device/mobile-device'
import { ConnectionStore } from '@/connection/connection-store'
import { ConnectionModal } from '@/connection/dialog/connection-modal'
import { logFrom } from '@/connection/log'
import { closeCoordinationState, coordinationPositionInit, sendToRelay } from '@/mirror/coordination/layout-changes'
import { KMCS } from '@/mirror/coordination/layout-store'
import { DeviceType } from '@/protocol/common/vocabulary'
import { reportCoordinationClick } from '../card/reports'

const log = logFrom('connection-dialog', 'coordination')

export function useLayoutSync() {
  KMCS.initKMCSData()
  for (const deviceType of [DeviceType.PHONE, DeviceType.PAD]) {
    watch(
      () => ConnectionStore.getCurrentDevice(deviceType)?.cooperationSwitchState === true,
      (isOn) => followSwitch(deviceType, isOn),
    )
  }
}

function followSwitch(deviceType: DeviceType, isOn: boolean) {
  log(`${deviceType}: ${isOn}`)
  if (isOn) {
    const newcomer = coordinationPositionInit(deviceType)
    if (newcomer) setOption(newcomer)
  } else {
    closeCoordinationState(deviceType)
    sendToRelay()
  }
}

/** Opens the coordination settings, if the device can coordinate. */
export function setOption(mobileDevice: MobileDevice | undefined) {
  const { deviceType, cooperationSwitchState } = mobileDevice?.device ?? {}
  reportCoordinationClick('settings', deviceType)
  if (cooperationSwitchState === undefined) log('coordination cannot be used')
  else void ConnectionModal.show_coordination_set({ deviceType })
}
