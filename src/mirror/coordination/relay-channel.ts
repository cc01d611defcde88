/** The one channel to the relay program, which moves mouse, keyboard and clipboard between the devices. */
import { getJsonParse } from '@/base/common/json'
import { MobileDeviceManager } from '@/connection/device/device-registry'
import { APPPublicEvent } from '@/helper-programs/external-application-server'
import { fileManagerMixin, systemEventMixin } from '@/helper-programs/shared-behaviours'
import { APP_PROCESS_EVENT_NAME, AppProcessName } from '@/protocol/common/helper-programs'
import { SharedServer } from '../shared-server'
import { tellFailure } from '../tell-failure'
import { findNamedDevice, setCooperationState } from './cooperation-state'
import type { BizActionResult } from './relay-handler'

const { ON_STATE_CHANGED, bIZ_ACTION_RESULT } = APP_PROCESS_EVENT_NAME

export class keyboardMouseCoordinationServer extends SharedServer {
  private static instance?: keyboardMouseCoordinationServer

  static getInstance() {
    return (this.instance ??= new this())
  }

  private constructor() {
    super(AppProcessName.KEYBOARD_MOUSE_COORDINATION, 'keyboardMouseCoordination')
    systemEventMixin(this)
    fileManagerMixin(this)
    this.on(APPPublicEvent.APP_DISCONNECTED, () => this.exitCooperation())
    // With three devices the results come in any order, and not every one is still awaited.
    this.on(bIZ_ACTION_RESULT, (payload: string) => takeCooperationState(getJsonParse(payload) as BizActionResult))
    // Each device listens under its own app id.
    this.on(ON_STATE_CHANGED, (payload: string) => {
      const { mobileDeviceId } = getJsonParse(payload) as { mobileDeviceId?: string }
      this.emit(`${ON_STATE_CHANGED}:${mobileDeviceId}`, payload)
    })
  }

  /** The relay program is gone, and with it the coordination of every device. */
  exitCooperation() {
    const coordinating = MobileDeviceManager.getAllDevices().filter(({ device }) => device.cooperationSwitchState)
    for (const mobileDevice of coordinating) setCooperationState(mobileDevice, false)
    if (coordinating.length) tellFailure('home.coordination-ended', 'the relay has disconnected')
  }
}

function takeCooperationState({ mobileDeviceInfo, keyMouseCooperationInService: isOn }: BizActionResult) {
  const mobileDevice = findNamedDevice(mobileDeviceInfo?.mobileDeviceId)
  if (mobileDevice && typeof isOn === 'boolean') setCooperationState(mobileDevice, isOn)
}
