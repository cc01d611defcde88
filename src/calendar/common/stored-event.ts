/** Turns an event as the database keeps it back into the event that was written. */
import { getJsonParse, isJSON } from '../../base/common/json.ts'
import { endByDuration } from './dates.ts'
import type { EventRecord } from './records.ts'
import { remindersOf } from './reminders.ts'

/** Works out the end of a repeating event and parses the JSON columns, in place. */
export function unpackEvent<T extends EventRecord>(event: T): T {
  if (event.duration) event.dtEnd = endByDuration(event)
  if (typeof event.reminderList === 'string') event.reminderList = remindersOf(event)
  const properties = event.extendedProperties
  if (typeof properties === 'string')
    event.extendedProperties = isJSON(properties) ? getJsonParse(properties) : undefined
  return event
}
