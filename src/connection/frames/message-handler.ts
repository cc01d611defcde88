/** The base class of a group of frame handlers. A group has one method for each kind, named by the kind's prefix. */
import { MESSAGE_EVENT_TYPE } from '@/protocol/common/frame-kinds'
import { logFrom } from '../log'
import type { MobileDevice } from '../device/mobile-device'
import type { websocketMessageDispatch } from './dispatch'
import type { MsgEventHandler, ParsedFrame } from './parsers'

/** What a handler group may declare: `[MESSAGE_EVENT_TYPE.WIFI_QUALITY](quality: WifiQuality) { ... }`. */
export type FrameOperations = { [Kind in MESSAGE_EVENT_TYPE]?: (data: never) => unknown }

const log = logFrom('websocket-msg-handler', 'messageProcess')

export class IWebsocketMsgHandler {
  readonly websocketMessageDispatch: websocketMessageDispatch

  constructor(dispatch: websocketMessageDispatch) {
    this.websocketMessageDispatch = dispatch
    this.init()
  }

  /** Registers the group's parsers. The first one that matches a frame gets it. */
  protected init() {}

  protected handle(...parsers: MsgEventHandler[]) {
    for (const parser of parsers) this.websocketMessageDispatch.on(parser, this)
  }

  get mobileDevice(): MobileDevice {
    return this.websocketMessageDispatch.websocketMessageHandler.mobileDevice
  }

  messageProcess({ command, data }: ParsedFrame) {
    if (command !== MESSAGE_EVENT_TYPE.HEART_MSG) log(`command: ${command}, data: ${JSON.stringify(data)} `)
    const operation = (this as FrameOperations)[command]
    if (operation) return operation.call(this, data as never)
    log(`not fond ${command} fun`)
  }

  /** @public */
  sendMessage(text: string) {
    this.mobileDevice.sendMessage(text)
  }
}
