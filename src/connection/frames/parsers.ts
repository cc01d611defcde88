/** Parsers that recognise a phone's frames and split them into kind and payload. */
import type { MESSAGE_EVENT_TYPE } from '@/protocol/common/frame-kinds'
import { logFrom } from '../log'

export interface ParsedFrame {
  command: MESSAGE_EVENT_TYPE
  /** The parsed JSON, or the raw string when it isn't JSON. */
  data: unknown
}

/** Parses one kind of frame: the kind's prefix, followed by JSON. */
export class MsgEventHandler {
  readonly eventType: MESSAGE_EVENT_TYPE

  constructor(eventType: MESSAGE_EVENT_TYPE) {
    this.eventType = eventType
  }

  isSelfEventMsg(frame: string | undefined): boolean {
    return frame?.startsWith(this.eventType) ?? false
  }

  parseMsg(frame: string): ParsedFrame {
    return { command: this.eventType, data: this.read(frame) }
  }

  protected read(frame: string): unknown {
    return parseJson(this.bodyOf(frame))
  }

  protected bodyOf(frame: string): string {
    return frame.slice(this.eventType.length)
  }
}

/** Like `MsgEventHandler`, but logs a body that isn't JSON. */
export class LoggedBodyParser extends MsgEventHandler {
  readonly source: string

  constructor(eventType: MESSAGE_EVENT_TYPE, source: string) {
    super(eventType)
    this.source = source
  }

  protected override read(frame: string): unknown {
    return parseJson(this.bodyOf(frame), (error) => logFrom(this.source, 'parseMsg')(`catch error: ${error}`))
  }
}

/** Keeps the body as a string, even if it looks like JSON. Logs the frame when given a source. */
export class TextBodyParser extends MsgEventHandler {
  readonly source?: string

  constructor(eventType: MESSAGE_EVENT_TYPE, source?: string) {
    super(eventType)
    this.source = source
  }

  protected override read(frame: string): unknown {
    if (this.source) logFrom(this.source, 'parseMsg')(`msg: ${frame}`)
    return this.bodyOf(frame)
  }
}

/** For frames that are one JSON object: the kind's name may stand anywhere in it. */
export class WholeFrameParser extends LoggedBodyParser {
  override isSelfEventMsg(frame: string | undefined): boolean {
    return frame?.includes(this.eventType) ?? false
  }

  protected override bodyOf(frame: string): string {
    return frame
  }
}

function parseJson(text: string, onFailure?: (error: unknown) => void): unknown {
  try {
    return JSON.parse(text)
  } catch (error) {
    onFailure?.(error)
    return text
  }
}
