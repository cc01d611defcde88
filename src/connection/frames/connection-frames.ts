/** The frames by which a connected phone takes part in the connection itself. */
import { setStartAutoConnectOnBoot } from '../auto-connect-switch'
import { MESSAGE_EVENT_TYPE } from '../common/frame-kinds'
import { IWebsocketMsgHandler } from './message-handler'
import { LoggedBodyParser, MsgEventHandler, TextBodyParser, WholeFrameParser } from './parsers'

export class ConnectWebsocketMessageHandler extends IWebsocketMsgHandler {
  protected override init() {
    this.handle(
      new LoggedBodyParser(MESSAGE_EVENT_TYPE.RES_AUTHRITY, 'res_auth_handler'),
      new TextBodyParser(MESSAGE_EVENT_TYPE.QUOR_SHARE),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.SHADOW_LIKE),
      new WholeFrameParser(MESSAGE_EVENT_TYPE.HEART_MSG, 'heart_msg_handler'),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.WS_ACTIVE_CLOSE),
      new WholeFrameParser(MESSAGE_EVENT_TYPE.SMART_VISION, 'smart_vision_handler'),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.FILE_MANAGER),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.FREQUENCY),
      new TextBodyParser(MESSAGE_EVENT_TYPE.DEVICE_BLE_ID, 'device_ble_id_handler'),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.CONNECT_CENTER_MSG),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.UPDATE_STORAGE),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.FILE_MANAGER_SWITCH),
      new LoggedBodyParser(MESSAGE_EVENT_TYPE.WIFI_QUALITY, 'res_auth_handler'),
      new LoggedBodyParser(MESSAGE_EVENT_TYPE.UPDATE_AUDIO_APP, 'res_auth_handler'),
      new LoggedBodyParser(MESSAGE_EVENT_TYPE.NEED_CLEAR_TASK, 'need_clear_task_handler'),
      new LoggedBodyParser(MESSAGE_EVENT_TYPE.APP_TASK_EXIT_KILL_PAGE, 'need_clear_task_handler'),
    )
  }

  [MESSAGE_EVENT_TYPE.HEART_MSG]() {
    if (this.mobileDevice.heartBeatTimeoutHandlerTimer) this.mobileDevice.initHeartBeatTimeoutHandlerTimer()
  }

  [MESSAGE_EVENT_TYPE.WS_ACTIVE_CLOSE]() {
    const { mobileDevice } = this
    setStartAutoConnectOnBoot(false, mobileDevice.device.deviceType)
    mobileDevice.haveSentCloseFlag = true
    mobileDevice.device.haveSendCloseFalg = true
    mobileDevice.closeConnection()
  }

  [MESSAGE_EVENT_TYPE.FILE_MANAGER]({ auth }: { auth?: unknown }) {
    this.mobileDevice.fileManageAuthorityHandler?.(Number(auth) === 1)
  }

  [MESSAGE_EVENT_TYPE.FILE_MANAGER_SWITCH](answer: unknown) {
    this.mobileDevice.fileManageSwitchHandler?.(answer)
  }
}
