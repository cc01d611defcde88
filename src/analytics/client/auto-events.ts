/** The rules of events that are collected automatically, such as a page's exposure. */
import {
  AUTO_EVENT_CODES,
  OPACT_EVENT_CODE,
  PAGE_EXPOSURE_CODE,
  PT_SINGLE,
  type EventConfig,
} from '../common/service-contract'
import type { EventRequest, Fields } from './records'

const ALL_PAGES = '*ALL*'
/** The mode in which a page is reported when it is left; in any other, when it is entered. */
const ON_LEAVING = '0'

/** Whether this is a single event with the id "module|code" and one of these codes. */
export function hasCodeIn(codes: string[], { eventId, pt }: EventRequest): boolean {
  const parts = String(eventId).split('|')
  return pt === PT_SINGLE && parts.length === 2 && codes.includes(parts[1]!)
}

export const isAutomatic = (event: EventRequest) => hasCodeIn(AUTO_EVENT_CODES, event)

/** Whether the configuration wants an event that the client raised itself. */
export function isCollected(event: EventRequest, entry: EventConfig | undefined): boolean {
  const pages = entry?.pageConfig ?? []
  if (entry?.auto !== '1' || !Array.isArray(pages)) return false
  if (!hasCodeIn([PAGE_EXPOSURE_CODE], event)) return true
  const mode: unknown = pages.find((page) => page?.pa === ALL_PAGES)?.oc
  return event._recordTime === (mode === ON_LEAVING)
}

export function automaticParams(event: EventRequest): Fields {
  if (!hasCodeIn([PAGE_EXPOSURE_CODE, OPACT_EVENT_CODE], event)) return {}
  return { opact_id: /[?&]opact_id=([^&?=]*)/.exec(location.href)?.[1] ?? '' }
}
