/** The analytics client's state: one for each page, shared by all of the client's files. */
import { DEFAULT_PATHS, LOCAL_CONFIG, type EventConfig } from '../common/service-contract'
import type { EventRequest, Fields, MergedReport, RemoteConfig } from './records'

/** How the configuration in force was obtained. Sent with every record. */
export enum Rule {
  NONE = 0,
  FETCHED = 1,
  /** The last refresh failed. */
  KEPT = 2,
  CACHED = 3,
}

export const DEFAULT_REMOTE_CONFIG: RemoteConfig = {
  mid: '',
  mvs: '',
  mvn: '',
  mvc: '',
  ptime: 0,
  ctime: 0,
  paths: DEFAULT_PATHS,
  module: {},
  events: [],
}

export interface ClientOptions {
  transport?: string
  /** Report events even when no configuration could be fetched. */
  alwaysReport?: boolean
  throttleDelay?: number
  onReportSuccess?: (report: MergedReport) => void
  onReportError?: (report: MergedReport, reason: string) => void
  /** Asked before every event and request. While it says no, only events of `batchReport` leave. */
  hasConsent?: () => boolean
}

interface ClientState extends ClientOptions {
  loadTime: number
  cfg: { remote: RemoteConfig; local: typeof LOCAL_CONFIG }
  para: { common: Fields; evts: Fields; traceEvts: { sid?: string }; evtsPrmCommon: Fields; extraData: Fields }
  props: { rule?: Rule; isFirstVisitTime?: boolean; currentPageUrl?: string }
  origins: { configUrl: string; realUrl: string; delayUrl: string }
  debug?: boolean
  isUseCache?: boolean
  /** `init` went through. */
  isConfigSet?: boolean
  /** A fetched or cached configuration is in force. */
  isConfigReady?: boolean
  isFirstFetch: boolean
  isPrd: boolean
  /** The page is hidden and may be gone soon. */
  isSendImmediately?: boolean
  /** Events that wait for the first configuration. */
  collectQueue: EventRequest[]
  fetchConfigTimer?: ReturnType<typeof setTimeout>
  /** When that timer is due. */
  lastConfigTime?: number
  hiddenTime?: number
}

export const state: ClientState = {
  loadTime: Date.now(),
  cfg: { remote: structuredClone(DEFAULT_REMOTE_CONFIG), local: LOCAL_CONFIG },
  para: { common: {}, evts: {}, traceEvts: {}, evtsPrmCommon: {}, extraData: {} },
  props: {},
  origins: { configUrl: '', realUrl: '', delayUrl: '' },
  isFirstFetch: true,
  isPrd: true,
  collectQueue: [],
}

export const isConsentWithdrawn = () => state.hasConsent?.() === false

export function eventConfigOf(eventId: string): EventConfig | undefined {
  return state.cfg.remote.events.find(({ eid }) => eid === eventId)
}
