/** Passes each frame of one phone to the handlers of its kind. Created anew whenever a phone's socket opens. */
import type { MESSAGE_EVENT_TYPE } from '@/protocol/common/frame-kinds'
import { logFrom } from '../log'
import type { WebsocketMessageHandler } from '../device/socket-events'
import { WebsocketMsgHandlerRegistry } from './handler-registry'
import type { IWebsocketMsgHandler } from './message-handler'
import type { MsgEventHandler } from './parsers'

interface Entry {
  handlerConfig: { once: boolean }
  handler: IWebsocketMsgHandler
}

interface Registration {
  /** The first parser registered for the kind. It alone decides which frames belong to the kind. */
  msgEventHandler: MsgEventHandler
  handlers: Entry[]
}

export class websocketMessageDispatch {
  readonly websocketMessageHandler: WebsocketMessageHandler
  /** @public */
  readonly registry: WebsocketMsgHandlerRegistry
  /** In the order in which the kinds were registered: the first one that claims a frame gets it, and no other. */
  readonly messageEventTypeManager = new Map<MESSAGE_EVENT_TYPE, Registration>()

  constructor(websocketMessageHandler: WebsocketMessageHandler) {
    this.websocketMessageHandler = websocketMessageHandler
    this.registry = new WebsocketMsgHandlerRegistry(this)
  }

  on(parser: MsgEventHandler, handler: IWebsocketMsgHandler) {
    this.register(parser, { handlerConfig: { once: false }, handler })
  }

  once(parser: MsgEventHandler, handler: IWebsocketMsgHandler) {
    this.register(parser, { handlerConfig: { once: true }, handler })
  }

  removeListener(eventType: MESSAGE_EVENT_TYPE, handler: IWebsocketMsgHandler) {
    const handlers = this.messageEventTypeManager.get(eventType)?.handlers
    const entry = handlers?.find((each) => each.handler === handler)
    if (entry) remove(handlers!, entry)
  }

  /** Frames of the kind are still claimed, and then dropped. */
  removeAllListeners(eventType: MESSAGE_EVENT_TYPE) {
    this.messageEventTypeManager.get(eventType)?.handlers.splice(0)
  }

  dispacthMessage(frame: string) {
    for (const { msgEventHandler, handlers } of this.messageEventTypeManager.values()) {
      if (!msgEventHandler.isSelfEventMsg(frame)) continue
      const parsed = msgEventHandler.parseMsg(frame)
      for (const entry of [...handlers]) {
        entry.handler.messageProcess(parsed)
        if (entry.handlerConfig.once) remove(handlers, entry)
      }
      return
    }
    logFrom('websocketMessageDispatch', 'dispacthMessage')(`misses protocol msg: ${frame}`)
  }

  private register(parser: MsgEventHandler, entry: Entry) {
    const registration = this.messageEventTypeManager.get(parser.eventType)
    if (registration) registration.handlers.push(entry)
    else this.messageEventTypeManager.set(parser.eventType, { msgEventHandler: parser, handlers: [entry] })
  }
}

function remove(entries: Entry[], entry: Entry) {
  const at = entries.indexOf(entry)
  if (at >= 0) entries.splice(at, 1)
}
