/**
 * Features report their usage here. In this program these reports go nowhere: events are
 * dropped, and only a trace leaves a line in the log.
 */
import type { Plugin } from 'vue'
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'

export interface AnalyticsEvent {
  /** From the catalogue of events. */
  eventId: string
  params?: Record<string, unknown>
}

/** The same event of the desktop program and of the build for browsers. */
export interface EventPair {
  pc: string
  web?: string
  params?: Record<string, unknown>
}

export function sendTask(_event: AnalyticsEvent) {}
/** @public */
export function syncSendTask(_event: AnalyticsEvent) {}

export function traceTask(_event: AnalyticsEvent) {
  commonLog('traceTask is close please open switch')
}

const chosen = ({ pc, params }: EventPair): AnalyticsEvent => ({ eventId: pc, params })

/** @public */
export const send = (pair: EventPair) => sendTask(chosen(pair))
/** @public */
export const trace = (pair: EventPair) => traceTask(chosen(pair))
export { isWeb }

/** Gives every component `$sendTask` and `$traceTask`. */
export const metricPlugin: Plugin = {
  install(app) {
    app.config.globalProperties.$sendTask = send
    app.config.globalProperties.$traceTask = trace
  },
}

declare module 'vue' {
  interface ComponentCustomProperties {
    $sendTask: typeof send
    $traceTask: typeof trace
  }
}
