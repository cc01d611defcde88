/** `calendarDao`: everything that a page may run on the user's own calendars, and nothing else. */
import type { Implemented } from '../common/database-operations'
import type { CalendarDatabase } from './calendar-database'
import { calendarWrites } from './calendar-writes'
import { eventWrites } from './event-writes'
import { noteEvents } from './note-events'
import { queries } from './queries'
import { handleEventSyncedItems } from './reconciliation'
import { reportingTime } from './reporting-time'
import { holdBackWaiting } from './series-links'
import { linkToUploadedSeries } from './uploaded-series'

/** The fields that hold a calendar's or event's id in what the writes are given. "" is the argument itself. */
const ID_FIELDS = ['', 'id', '_id', 'eventId', 'calendarId']

/**
 * A page may change a record before it is stored, and names it by the id that it has made up meanwhile. When the change
 * has its turn, the record has a row.
 */
function withRowIds<Writes extends object>(db: CalendarDatabase, writes: Writes): Writes {
  const inRows = (argument: unknown) =>
    JSON.parse(JSON.stringify(argument), (name, value) => (ID_FIELDS.includes(name) && db.rowIds.get(value)) || value)
  const run = (write: (argument: unknown) => unknown, argument: unknown) =>
    db.transaction(async () => {
      const reply = await write(inRows(argument))
      await holdBackWaiting(db)
      return reply
    })
  return Object.fromEntries(
    Object.entries(writes).map(([name, write]) => [name, (argument: unknown) => run(write, argument)]),
  ) as Writes
}

export const calendarDao = (db: CalendarDatabase): Implemented => ({
  ...queries(db),
  ...reportingTime(db),
  ...withRowIds(db, { ...calendarWrites(db), ...eventWrites(db) }),
  ...noteEvents(db),
  linkToUploadedSeries: () => linkToUploadedSeries(db),
  handleEventSyncedItems: () => handleEventSyncedItems(db),
})
