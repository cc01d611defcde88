/** Handles a device's socket: its opening, each frame, and its close. */
import { errorText } from '@/base/common/error-text'
import { sendGameTask } from '@/analytics/game-task'
import { GAME_CONNECT_DATA_ANALYTICS_SINGLE_EVENT } from '@/analytics/events'
import { Storage } from '@/base/common/storage'
import { EVENT_BUS_ENUM, eventBus } from '@/base/event-bus'
import { APP_PROCESS_EVENT_NAME } from '@/protocol/common/helper-programs'
import { CONNECT_MODE, DeviceType } from '@/protocol/common/vocabulary'
import { getConnectStateFn } from '@/state/phone-settings'
import { startOrStopPingIp } from '../services/connect-service-notices'
import { websocketMessageDispatch } from '../frames/dispatch'
import { logFrom } from '../log'
import type { MobileDevice } from './mobile-device'
import { sendMTPConnectInfo } from '../services/mtp-service'
import { requestPhone } from '../phone-actions/request-phone'

export class WebsocketMessageHandler {
  readonly mobileDevice: MobileDevice
  /** There from the start: a phone may say "close" as soon as it is connected. */
  readonly websocketMessageDispatch: websocketMessageDispatch

  constructor(mobileDevice: MobileDevice) {
    this.mobileDevice = mobileDevice
    this.websocketMessageDispatch = new websocketMessageDispatch(this)
  }

  onopenHandler() {
    const { device } = this.mobileDevice
    if (device.deviceType !== DeviceType.PAD) getConnectStateFn(this.mobileDevice)
    if (device.connectFlag !== CONNECT_MODE.USB && device.ip) void startOrStopPingIp(device.ip, 'startPingCmd')
  }

  onerrorHandler() {}

  /** No frame from a phone may throw out of here and end its connection. */
  onmessageHandler(text: string) {
    try {
      this.websocketMessageDispatch.dispacthMessage(text)
    } catch (error) {
      logFrom('WebsocketMessageHandler', 'onmessageHandler')(`${errorText(error)} ${text}`)
    }
  }

  oncloseHandler() {
    const { mobileDevice } = this
    const { device } = mobileDevice
    // After an unrequested disconnect the phone is reconnected over the network, so its mirror window stays open.
    const isTakenUpAgain = device.connectFlag === CONNECT_MODE.USB && device.scanDeviceInfo && !device.haveSendCloseFalg
    const isLinkSwitch = Boolean(device.inSwitchingScanToUsb || isTakenUpAgain)
    if (!isLinkSwitch) mobileDevice.quorScreenServer.sendMsg(APP_PROCESS_EVENT_NAME.ON_DISCONNECT)
    mobileDevice.quorScreenServer.detach(isLinkSwitch)
    void sendMTPConnectInfo('disconnect', device.device_id, device.connectFlag)
    this.report()
    eventBus.emit('helpers:device-gone', mobileDevice)
    if (!isLinkSwitch) mobileDevice.disconnectPrompt()
    eventBus.emit(EVENT_BUS_ENUM.DEVICE_DISCONNECT, device)
    if (device.connectFlag !== CONNECT_MODE.USB && device.ip) void startOrStopPingIp(device.ip, 'stopPingCmd')
    requestPhone.clearDeviceActionQueue(device.deviceType ?? DeviceType.PHONE, device.mobileDeviceId)
  }

  private report() {
    const { device, connectionId } = this.mobileDevice
    sendGameTask({
      eventId: GAME_CONNECT_DATA_ANALYTICS_SINGLE_EVENT.PC_DISCONNECT,
      params: {
        reason: device.haveSendCloseFalg ? 'Manual disconnect' : 'Abnormal disconnection',
        disconnect_time: Date.now(),
        uuid: device.vaid,
        id: connectionId,
      },
    })
    const liveBroadcastSoftwares = Storage.getItem('liveBroadcastSoftwares')
    sendGameTask({
      eventId: GAME_CONNECT_DATA_ANALYTICS_SINGLE_EVENT.LIVE_BROAD_CAST_SOFTWARES,
      params: { liveBroadcastSoftwares },
    })
  }
}
