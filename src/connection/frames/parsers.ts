/** Recognise a phone's frames, kind by kind, and split them into the kind and what it carries. */
import type { MESSAGE_EVENT_TYPE } from '@/protocol/common/frame-kinds'
import { logFrom } from '../log'

export interface ParsedFrame {
  command: MESSAGE_EVENT_TYPE
  /** A JSON value, or the text where it is none. */
  data: unknown
}

/** The parser of one kind: frames that begin with its text, followed by JSON. */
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

/** As above, and a body that is no JSON is logged. */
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

/** The body is a text, whatever it looks like. With a source the frame is logged. */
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

/** The kind's text may stand anywhere: it is a piece of the JSON object that the whole frame is. */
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
