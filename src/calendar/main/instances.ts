/**
 * The steps that keep the table `Instances` in step with the events. This program stores no occurrences: its views
 * expand the rules in the cache, and the table holds only what other programs put there. So the store step writes
 * nothing, and the removal steps only make sure that the table exists.
 */
import { endOf } from '../common/dates'
import { tableIdFormat } from '../common/ids'
import { hasCloudId, type EventRecord, type RecordId } from '../common/records'
import { createInstances, type Instance, type Repetition } from '../common/recurrence/create-instances'
import type { CalendarDatabase } from './calendar-database'

export type InstanceRow = Instance & { event_id: number }

/** Expands the rule only when the rows are read: a long series would hold the main process up. */
export function* instancesOf(eventId: number, event: EventRecord, repetition?: Repetition): Generator<InstanceRow> {
  for (const row of createInstances(event.dtStart, endOf(event), repetition)) yield { ...row, event_id: eventId }
}

export async function insertInstancesDb(_rows: Iterable<InstanceRow>) {}

export const deleteInstancesDbByEventId = (db: CalendarDatabase, _eventId: RecordId) => db.isInstancesDbExists()

export const deleteInstancesDbByConditions = (db: CalendarDatabase, _eventId: RecordId, _begin?: number | null) =>
  db.isInstancesDbExists()

/** Leaves out the occurrences that were changed or cancelled. */
export async function delInstByDerivative(db: CalendarDatabase, eventId: number, rows: Iterable<InstanceRow>) {
  const guid = await db.getGuidByTableId(tableIdFormat(eventId, 'event'))
  if (!hasCloudId(guid)) return rows
  const sql = 'SELECT originalInstanceTime AS start FROM Events WHERE originalSyncId = ?'
  const replaced = new Set((await db.allWithParams<{ start: number }>(sql, [guid])).map(({ start }) => start))
  return notBeginningAt(replaced, rows)
}

function* notBeginningAt(starts: Set<number>, rows: Iterable<InstanceRow>) {
  for (const row of rows) if (!starts.has(row.begin)) yield row
}
