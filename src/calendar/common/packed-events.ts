/**
 * How all events travel from the database to a page: in parts, each one JSON string of value lists that SQLite writes
 * itself. As objects, thousands of rows would hold the main process up and take five times as long.
 */
import type { EventRecord, RecordId } from './records.ts'

export interface EventsPart {
  afterId: RecordId
  limit: number
}

export const EVENTS_AT_ONCE = 500

export const EVENT_FIELDS = [
  ...[
    'guid',
    'calendarId',
    '_id',
    'id',
    'title',
    'dtStart',
    'dtEnd',
    'lunarEvent',
    'birthLeapMonth',
    'birthFebAddDays',
  ],
  ...['BirthdayAlertState', 'isShowLunar', 'timezone', 'allDay', 'hasAlarm', 'description', 'rule', 'duration'],
  ...['reminderList', 'reminderAlertType', 'eventStatus', 'originalInstanceTime', 'originalSyncId', 'location'],
  ...['locationDetail', 'eventTimezone', 'noteGuid', 'noteType', 'extendedProperties'],
]

const BLANK = Object.fromEntries<unknown>(EVENT_FIELDS.map((field) => [field, null]))

/** Copies of one object share their layout, which keeps the cache's passes over them quick. */
function unpack(values: unknown[]): EventRecord {
  const event = { ...BLANK }
  EVENT_FIELDS.forEach((field, at) => (event[field] = values[at]))
  return event as unknown as EventRecord
}

/** Undefined when a part gets no answer. */
export async function readEventsInParts(
  ask: (part: EventsPart) => Promise<unknown>,
): Promise<EventRecord[] | undefined> {
  const events: EventRecord[] = []
  for (;;) {
    const packed = await ask({ afterId: events.at(-1)?._id ?? -1, limit: EVENTS_AT_ONCE })
    if (typeof packed !== 'string') return undefined
    const rows: unknown[][] = JSON.parse(packed)
    events.push(...rows.map(unpack))
    if (rows.length < EVENTS_AT_ONCE) return events
  }
}
