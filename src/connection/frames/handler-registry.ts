/** Gives a new dispatcher its handler groups. Their order is the order in which kinds of frames are recognised. */
import { ConnectWebsocketMessageHandler } from './connection-frames'
import type { websocketMessageDispatch } from './dispatch'
import type { IWebsocketMsgHandler } from './message-handler'
import { NotifyWebsocketMessageHandler } from './notice-frames'

export class WebsocketMsgHandlerRegistry {
  /** @public */
  readonly groups: readonly IWebsocketMsgHandler[]

  constructor(dispatch: websocketMessageDispatch) {
    this.groups = [new ConnectWebsocketMessageHandler(dispatch), new NotifyWebsocketMessageHandler(dispatch)]
  }
}
