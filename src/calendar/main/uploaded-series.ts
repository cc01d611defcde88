/** Sends the occurrences that have waited for their series' cloud id; see `series-links.ts`. */
import { tableIdFormat } from '../common/ids'
import { seriesLinkOf } from '../common/record-text'
import { unpackEvent } from '../common/stored-event'
import { EVENTSDBNAME, type CalendarDatabase } from './calendar-database'
import { WAITING_OCCURRENCES } from './series-links'
import { getSyncOperItem, updateSyncRow } from './sync-rows'

const SETTLED = `SELECT event_id, CAST(guid AS TEXT) AS guid FROM ${WAITING_OCCURRENCES}
  LEFT JOIN Sync ON tableId = series_id || '_event' WHERE IFNULL(guid, 1) != 0`

export async function linkToUploadedSeries(db: CalendarDatabase): Promise<number[]> {
  const settled = () => db.all<{ event_id: number; guid: string | null }>(SETTLED)
  // There are hardly ever any, and a transaction may have to wait for another program's.
  if (!(await settled()).length) return []
  return db.transaction(async () => {
    const syncIds: number[] = []
    for (const { event_id, guid } of await settled()) {
      // One whose series is gone goes on as an event of its own.
      const link = { originalSyncId: guid, ...(!guid && { originalInstanceTime: null }) }
      await db.update(EVENTSDBNAME, { _id: event_id, ...link }, '_id')
      await db.delete('SeriesLinks', event_id, 'event_id')
      const event = unpackEvent((await db.eventById(event_id))!)
      const calendar = (await db.calendarById(event.calendar_id)) ?? {}
      await updateSyncRow(db, getSyncOperItem(calendar, event, 'update', event_id, seriesLinkOf(event)))
      syncIds.push((await db.syncIdOf(tableIdFormat(event_id, 'event')))!)
    }
    return syncIds
  })
}
