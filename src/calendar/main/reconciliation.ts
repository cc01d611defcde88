/** Settles the events that this program or the sync service has marked as added, changed or deleted. */
import type { EventRow } from '../common/database-operations'
import { durationToSec, endByDuration, isRepeatEvent } from '../common/dates'
import { tableIdTransfer } from '../common/ids'
import { EventStatus, hasCloudId, Pending } from '../common/records'
import { EVENTSDBNAME, type CalendarDatabase } from './calendar-database'
import { deleteInstancesDbByConditions, deleteInstancesDbByEventId, delInstByDerivative } from './instances'
import { insertInstancesDb, instancesOf, type InstanceRow } from './instances'
import { queueInsertInstance, queueSingleInstance } from './queues'

/** The `synced` of a cancelled occurrence whose series is unknown. Later runs leave it alone. */
const SERIES_UNKNOWN = -1

/**
 * If a run fails, the queue answers with an empty list instead of a count. The marks are cleared
 * at the end of a run, so rows not yet deleted are taken up again by the next one.
 */
export const handleEventSyncedItems = (db: CalendarDatabase) => queueSingleInstance.run(() => reconcile(db))

async function reconcile(db: CalendarDatabase): Promise<number> {
  // Leads from a cloud id to the local record, so that an added occurrence can find its series.
  const tableIds = new Map((await db.getSyncFields()).map(({ guid, tableId }) => [guid, tableId]))
  // The order matters: the last row's id bounds the statement that clears the marks.
  const rows = await db.all<EventRow>('SELECT * FROM Events WHERE synced > 0 ORDER BY _id')
  if (!rows.length) return 0
  for (const row of rows) {
    // A repeating event is stored without an end, only with its duration, but expanding it needs
    // one. The end is set on the row in memory and isn't written back.
    if ((!row.dtEnd || isRepeatEvent(row)) && durationToSec(row.duration)) row.dtEnd = endByDuration(row)
    let instances: Iterable<InstanceRow> = []
    if (row.synced === Pending.ADD) instances = await handleSyncAddMsg(db, row, tableIds)
    else if (row.synced === Pending.UPDATE) instances = await handleSyncEditMsg(db, row)
    else if (row.synced === Pending.DELETE) await handleSyncDeleteMsg(db, row)
    // The rows are expanded only here, as the queue goes through them.
    await queueInsertInstance.pushInstances(instances, insertInstancesDb)
  }
  // Hands over what is left below the batch size.
  await queueInsertInstance.commitQueue(insertInstancesDb)
  // If the run read the events 3, 7 and 9, an event 12 added meanwhile keeps its mark for the next
  // run. The second condition spares rows that were just set to `SERIES_UNKNOWN`.
  await db.run('UPDATE Events SET synced = 0 WHERE _id <= ? AND synced > 0', [rows.at(-1)!._id])
  return rows.length
}

async function handleSyncAddMsg(db: CalendarDatabase, row: EventRow, tableIds: Map<string, string>) {
  // Without a cloud id of a series, the row is a plain event or a series itself, and is expanded
  // by its own rule.
  if (!hasCloudId(row.originalSyncId)) {
    await deleteInstancesDbByEventId(db, row._id)
    return instancesOf(row._id, row, row)
  }
  const seriesId = tableIdTransfer(tableIds.get(String(row.originalSyncId)))
  // The original time tells which occurrence of the series this event stands for.
  if (seriesId) await deleteInstancesDbByConditions(db, seriesId, row.originalInstanceTime)
  else if (row.eventStatus === EventStatus.CANCELLED) await setItemFailSync(db, row._id)
  // No repetition is passed, because a changed occurrence happens once. A cancelled one yields no
  // rows.
  return row.eventStatus === EventStatus.NORMAL ? instancesOf(row._id, row) : []
}

async function handleSyncEditMsg(db: CalendarDatabase, row: EventRow) {
  await deleteInstancesDbByEventId(db, row._id)
  if (row.eventStatus === EventStatus.CANCELLED) return []
  // The series is expanded anew, without the beginnings that have events of their own.
  return delInstByDerivative(db, row._id, instancesOf(row._id, row, row))
}

/**
 * Until now the row was only marked; this removes it for good.
 */
async function handleSyncDeleteMsg(db: CalendarDatabase, row: EventRow) {
  await deleteInstancesDbByEventId(db, row._id)
  await deleteSyncedItem(db, row._id)
}

/** Settles one row; a run settles all of its rows with one statement. @public */
export const setItemSync = (db: CalendarDatabase, _id: number) =>
  db.update(EVENTSDBNAME, { _id, synced: Pending.NONE }, '_id')

/**
 * The value is negative, so neither the query for marked rows nor the final clearing, which both
 * ask for `synced > 0`, touches the row again.
 */
const setItemFailSync = (db: CalendarDatabase, _id: number) =>
  db.update(EVENTSDBNAME, { _id, synced: SERIES_UNKNOWN }, '_id')

const deleteSyncedItem = (db: CalendarDatabase, _id: number) => db.delete(EVENTSDBNAME, _id, '_id')
