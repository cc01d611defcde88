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
  FROM SeriesLinks LEFT JOIN Sync ON tableId = series_id || '_event'
  WHERE e.originalSyncId = '0' AND event_id = e._id), e.originalSyncId)`

const COLUMNS = '(event_id INTEGER PRIMARY KEY, series_id INTEGER)'

/**
 * Every read of events needs the table, and none may wait for another program's lock. So until there is a link to store,
 * an empty temporary table takes its place.
 */
export async function prepareSeriesLinks(db: CalendarDatabase) {
  if (await db.get(`SELECT 1 FROM sqlite_master WHERE name = 'SeriesLinks'`)) return
  await db.run(`CREATE TEMP TABLE IF NOT EXISTS SeriesLinks ${COLUMNS}`)
}

export async function linkToSeries(db: CalendarDatabase, eventId: number, seriesId: RecordId) {
  await db.run('DROP TABLE IF EXISTS temp.SeriesLinks')
  await db.run(`CREATE TABLE IF NOT EXISTS SeriesLinks ${COLUMNS}`)
  await db.run('INSERT OR REPLACE INTO SeriesLinks VALUES (?, ?)', [eventId, seriesId])
}

/** Uploaded without their series' id, these occurrences would stand beside those that they replace. */
export const holdBackWaiting = (db: CalendarDatabase) =>
  db.run(`UPDATE Sync SET status = 0, localStatus = 0
    WHERE status > 0 AND tableId IN (SELECT event_id || '_event' FROM ${WAITING_OCCURRENCES})`)
