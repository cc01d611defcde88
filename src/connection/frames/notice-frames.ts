/** A phone's notices about pictures, pages, notifications and notes. They are noted in the log; nothing follows. */
import { commonLog } from '@/base/common/log'
import { MESSAGE_EVENT_TYPE } from '@/protocol/common/frame-kinds'
import { IWebsocketMsgHandler } from './message-handler'
import { MsgEventHandler } from './parsers'

/**
 * Each kind registered in `init` needs a method under the same key, because the inherited
 * `messageProcess` looks the method up by the parsed command and logs a miss if there is none.
 */
export class NotifyWebsocketMessageHandler extends IWebsocketMsgHandler {
  /**
   * Runs inside the base constructor, before any field initialiser of this class would, so it
   * can't rely on such fields.
   */
  protected override init() {
    this.handle(
      new MsgEventHandler(MESSAGE_EVENT_TYPE.NOTIFY_SCREEN_SHOT_SYNC),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.NOTIFY_BROWSER),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.NOTIFY_CLIENT_RECEIVED_NOTIFICATION),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.NOTE_VIEW_DETAIL),
      new MsgEventHandler(MESSAGE_EVENT_TYPE.NOTE_LEAVE_DETAIL),
    )
  }

  /**
   * Takes no payload: `messageProcess` has already logged the command with its data.
   */
  [MESSAGE_EVENT_TYPE.NOTIFY_SCREEN_SHOT_SYNC]() {
    commonLog('MESSAGE_EVENT_TYPE.NOTIFY_SCREEN_SHOT_SYNC')
  }

  [MESSAGE_EVENT_TYPE.NOTIFY_BROWSER]() {
    commonLog('MESSAGE_EVENT_TYPE.NOTIFY_BROWSER')
  }

  [MESSAGE_EVENT_TYPE.NOTIFY_CLIENT_RECEIVED_NOTIFICATION]() {
    commonLog('MESSAGE_EVENT_TYPE.NOTIFY_CLIENT_RECEIVED_NOTIFICATION')
  }

  [MESSAGE_EVENT_TYPE.NOTE_VIEW_DETAIL]() {
    commonLog('MESSAGE_EVENT_TYPE.NOTE_VIEW_DETAIL')
  }

  [MESSAGE_EVENT_TYPE.NOTE_LEAVE_DETAIL]() {
    commonLog('MESSAGE_EVENT_TYPE.NOTE_LEAVE_DETAIL')
  }
}
