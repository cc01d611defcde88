/**
 * The program's own table `SeriesLinks`: ties a changed or cancelled occurrence to its series while that has no cloud id,
 * by which alone the table `Events` can name it.
 */
import type { RecordId } from '../common/records'
import type { CalendarDatabase } from './calendar-database'

/** The sync service may have removed an event, and its row id may name another one now. */
export const WAITING_OCCURRENCES = `(SELECT event_id, series_id FROM SeriesLinks
  JOIN Events ON Events._id = event_id AND originalSyncId = '0')`

/** The series of an event `e` as the cache knows it: by its cloud id, or else by its row id. */
export const SERIES_ID = `COALESCE((SELECT CAST(IIF(Sync.guid != 0, Sync.guid, series_id) AS TEXT)
  FROM ${WAITING_OCCURRENCES} LEFT JOIN Sync ON tableId = series_id || '_event' WHERE event_id = e._id), e.originalSyncId)`

export const linkToSeries = (db: CalendarDatabase, eventId: number, seriesId: RecordId) =>
  db.run('INSERT OR REPLACE INTO SeriesLinks VALUES (?, ?)', [eventId, seriesId])

/** Uploaded without its series' id, the occurrence would stand beside the one that it replaces. */
export const holdBackWaiting = (db: CalendarDatabase, tableId: string) =>
  db.run(
    `UPDATE Sync SET status = 0, localStatus = 0
      WHERE tableId = ? AND tableId IN (SELECT event_id || '_event' FROM ${WAITING_OCCURRENCES})`,
    [tableId],
  )
