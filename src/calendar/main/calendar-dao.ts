/** `calendarDao`: everything that a page may run on the user's own calendars, and nothing else. */
import type { Implemented } from '../common/database-operations'
import type { CalendarDatabase } from './calendar-database'
import { calendarWrites } from './calendar-writes'
import { eventWrites } from './event-writes'
import { noteEvents } from './note-events'
import { queries } from './queries'
import { handleEventSyncedItems } from './reconciliation'
import { reportingTime } from './reporting-time'

export const calendarDao = (db: CalendarDatabase): Implemented => ({
  ...queries(db),
  ...reportingTime(db),
  ...calendarWrites(db),
  ...eventWrites(db),
  ...noteEvents(db),
  handleEventSyncedItems: () => handleEventSyncedItems(db),
})
