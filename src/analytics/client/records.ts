/** The shapes that an event takes on its way through the client, and the configuration that steers it. */
import type { DEFAULT_PATHS, EventConfig } from '../common/service-contract'

export type Fields = Record<string, unknown>

export interface RemoteConfig {
  mid: string
  mvs: string
  mvn: string
  mvc: string
  /** When `module` and `events` were last changed. The service sends them again only when it has newer ones. */
  ptime: string | number
  ctime: string | number
  paths: typeof DEFAULT_PATHS
  module: { args?: string[]; jsArgs?: string[] }
  events: EventConfig[]
}

export interface BatchEvent {
  pt: string
  eid: string
  /** The parameters, as JSON. */
  prm: string
  to: string
  alwaysReport?: boolean
}

export interface BatchItem {
  cm: string
  area?: string
  mid: string
  mvn?: string
  mvc?: string
  evts: BatchEvent[]
}

/** What every event becomes when it enters the client. */
export interface EventRequest {
  eventId: string
  params?: Fields
  preParams?: Fields | null
  pt: string
  type: number
  alwaysReport?: boolean
  /** The client raised the event itself. */
  _auto?: boolean
  /** Of a page exposure: the page is being left. */
  _recordTime?: boolean
  /** Of a batch event: its item. */
  _reportInfo?: Omit<BatchItem, 'evts'> & { evts: BatchEvent }
  addedInfo?: { to: string; drt: number; rid: string }
  security?: number
  sid?: string
  traceId?: string | null
}

export type ReportedEvent = Fields & { pt: string; eid: string; prm: string; to: string; type: number }

/** A symbol, so that the mark is neither sent nor compared when records are merged. */
export const FROM_BATCH = Symbol('from a batch')

/** One event with the common fields. */
export type ReportRecord = Fields & { evts: ReportedEvent; [FROM_BATCH]?: boolean }

/** What one request carries: the events of records whose common fields are equal. */
export type MergedReport = Fields & { evts: ReportedEvent[] }
