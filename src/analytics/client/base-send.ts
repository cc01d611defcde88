/** Turns an event that passed the checks into a record, and hands that to a merge queue. */
import { MAX_EVENT_BYTES, PT_TRACE, type EventConfig } from '../common/service-contract'
import { automaticParams, isAutomatic, isCollected } from './auto-events'
import { deepMerge } from './deep-merge'
import { desensitize } from './facts/desensitize'
import { fieldProcess } from './field-process'
import { log } from './log'
import { delayedQueue, REAL_TIME, realtimeQueue } from './merge-queue'
import type { EventRequest, Fields } from './records'
import { eventConfigOf, state } from './state'
import { traceStack } from './trace-stack'
import { byteSize } from './transport/bytes'
import { mirrorToVisualTools } from './transport/visual-tools'
import type { UnconfiguredParams } from './unconfigured-params'

/**
 * The level may be a number or a numeric string. Without one, Number gives NaN, the comparison
 * fails and nothing is masked.
 */
const MASKED_FROM_LEVEL = 3

export async function baseSend(event: EventRequest, unconfigured: UnconfiguredParams) {
  const entry = eventConfigOf(event.eventId)
  if (event._auto && !isCollected(event, entry)) return

  const params = listedParams(event, entry, unconfigured)
  // Runs before the first await, so trace events read and extend the stack in the order of their
  // calls, even when masking delays some of them.
  const record = fieldProcess({ ...event, params, ...(event.pt === PT_TRACE && linkTrace(event, entry)) })
  if (Number(entry?.security) >= MASKED_FROM_LEVEL) {
    record.evts.prm = await desensitize(record.evts.prm, entry?.desensitize)
  }
  // Measured after masking, which can change the length, and in bytes of the whole record, not of
  // the parameters alone.
  if (byteSize(record) > MAX_EVENT_BYTES) return log.error('单个事件上报内容超过20kb,埋点不做上报', event.eventId)

  mirrorToVisualTools(record)
  const queue = entry?.postType === REAL_TIME ? realtimeQueue : delayedQueue
  queue.send(record)
}

function allParams(event: EventRequest): Fields {
  if (isAutomatic(event)) return { ...automaticParams(event), ...event.params }
  // Batch events keep just the parameters they were stored with; the common ones of today don't
  // belong to them.
  return event._reportInfo ? { ...event.params } : deepMerge(state.para.evtsPrmCommon, event.params)
}

function listedParams(event: EventRequest, entry: EventConfig | undefined, unconfigured: UnconfiguredParams): Fields {
  const params = allParams(event)
  // An entry that lists no parameters lets all of them through.
  if (!entry?.params?.length) return params
  const listed = new Set(entry.params.map(({ name }) => name))
  // Only names at the top level are compared: with a and shared listed, b is dropped, but whatever
  // lies inside shared stays.
  const dropped = Object.keys(params)
    .filter((name) => !listed.has(name))
    .map((param) => ({ eventId: event.eventId, param }))
  if (dropped.length) {
    log.warn('参数未配置, 过滤上报', dropped)
    unconfigured.addUndefinedParams(dropped)
  }
  return Object.fromEntries(Object.entries(params).filter(([name]) => listed.has(name)))
}

/** Reads the stack before the event itself is pushed. */
function linkTrace({ eventId, preParams }: EventRequest, entry: EventConfig | undefined): Partial<EventRequest> {
  const link = {
    ...state.para.traceEvts,
    preParams: entry?.ground === '1' ? traceStack.previousParams() : null,
    traceId: traceStack.traceId(),
  }
  // An event without jump '1' still gets the trail but leaves no mark on it, so later events don't
  // name it.
  if (entry?.jump === '1') traceStack.push(eventId, preParams)
  return link
}
