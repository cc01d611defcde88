/**
 * How all events travel from the database to a page: in parts, each one JSON string of value lists that SQLite writes
 * itself. As objects, thousands of rows would hold the main process up and take five times as long.
 */
import type { EventRecord } from './records.ts'

/** The events whose row ids lie from `firstId` to `lastId`. */
export interface EventsPart {
  firstId: number
  lastId: number
}

export const EVENTS_AT_ONCE = 250

/** The fields of an event in the cache, in the order of their packed values. */
export const EVENT_FIELDS = `guid calendarId _id id title dtStart dtEnd lunarEvent birthLeapMonth birthFebAddDays
  BirthdayAlertState isShowLunar timezone allDay hasAlarm description rule duration reminderList reminderAlertType
  eventStatus originalInstanceTime originalSyncId location locationDetail eventTimezone noteGuid noteType
  extendedProperties`.split(/\s+/)

const BLANK = Object.fromEntries<unknown>(EVENT_FIELDS.map((field) => [field, null]))

/** Copies of one object share their layout, which keeps the cache's passes over them quick. */
function unpack(values: unknown[]): EventRecord {
  const event = { ...BLANK }
  EVENT_FIELDS.forEach((field, at) => (event[field] = values[at]))
  return event as unknown as EventRecord
}

interface EventSource {
  parts(): Promise<EventsPart[] | undefined>
  packed(part: EventsPart): Promise<string | undefined>
}

/**
 * Asks for all parts at once, so that the database packs one while the page unpacks another. Undefined when any of them
 * gets no answer.
 */
export async function readEventsInParts({ parts, packed }: EventSource): Promise<EventRecord[] | undefined> {
  const all = await parts()
  const readPart = async (part: EventsPart) => {
    const text = await packed(part)
    return text === undefined ? undefined : (JSON.parse(text) as unknown[][]).map(unpack)
  }
  const lists = all && (await Promise.all(all.map(readPart)))
  return lists?.every((list) => list !== undefined) ? lists.flat() : undefined
}
