/** Adds, changes and deletes calendars. Each write and its `Sync` rows are one transaction. */
import type { Implemented } from '../common/database-operations'
import { seriesLinkOf } from '../common/record-text'
import { Pending } from '../common/records'
import { unpackEvent } from '../common/stored-event'
import { CALENDARDBNAME, type CalendarDatabase } from './calendar-database'
import { deleteEventByCalendarId } from './event-writes'
import { getCalendarDbOperItem } from './rows'
import { getSyncCalendarItem, getSyncOperItem, insertSyncRow, recordDeletion, updateSyncRow } from './sync-rows'

export function calendarWrites(db: CalendarDatabase) {
  return {
    insertCalendars: (calendar) =>
      db.transaction(async () => {
        const row = getCalendarDbOperItem(calendar)
        const id = await db.insertWithResult(CALENDARDBNAME, row)
        // From here on, a page's call that still names the calendar by its made-up id is led to
        // this row.
        db.noteRowId(calendar.id, id)
        return insertSyncRow(db, getSyncCalendarItem(row, 'insert', id))
      }),

    updateCalendars: ({ _id, ...calendar }) =>
      db.transaction(async () => {
        if (!_id || !(await db.calendarById(_id))) return db.refuse('update function: calendar table')
        // In the cloud every event carries its calendar's name and colour, so all of them must go up again.
        for (const event of await db.eventsOfCalendar(_id)) {
          // Deleted elsewhere, and only marked here: an upload would bring it back.
          if (event.synced === Pending.DELETE) continue
          // The name and colour come from the request, because the calendar's own row is changed
          // only after this loop. The series link is passed along so that a changed or cancelled
          // day stays tied to its series in the cloud.
          await updateSyncRow(
            db,
            getSyncOperItem(calendar, unpackEvent(event), 'update', event._id, seriesLinkOf(event)),
          )
        }
        const row = getCalendarDbOperItem(calendar)
        await db.update(CALENDARDBNAME, { ...row, _id }, '_id')
        return updateSyncRow(db, getSyncCalendarItem(row, 'update', _id))
      }),

    setCalendarVisible: ({ calendarId, visible }) =>
      db.transaction(async () => {
        // Written before the row is read, so the `Sync` row is made from the new visibility. An
        // unknown id changes nothing here and is refused two lines on.
        await db.update(CALENDARDBNAME, { _id: calendarId, visible }, '_id')
        const row = await db.calendarById(calendarId)
        if (!row) return db.refuse('update function: events table')
        return updateSyncRow(db, getSyncCalendarItem(row, 'update', row._id))
      }),

    deleteCalendars: (calendarId) =>
      db.transaction(async () => {
        const row = await db.calendarById(calendarId)
        if (!row) return db.refuse('delete function: calendar table')
        // Uses the row read above, as the calendar itself is deleted next. An id comes back only
        // when the service has a deletion to send: an uploaded calendar answers UPDATE_CODE with
        // that id, one that never reached the cloud answers with the plain result of the delete.
        const lastSyncId = await recordDeletion(db, 'calendar', row)
        const deleted = await db.delete(CALENDARDBNAME, row._id, '_id')
        await deleteEventByCalendarId(db, row._id)
        return lastSyncId ? db.formatData({ lastSyncId }, 'UPDATE_CODE') : deleted
      }),
  } satisfies Partial<Implemented>
}
