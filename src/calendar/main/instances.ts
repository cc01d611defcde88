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

export function instancesOf(eventId: number, event: EventRecord, repetition?: Repetition): InstanceRow[] {
  return createInstances(event.dtStart, endOf(event), repetition).map((row) =>
    Object.assign(row, { event_id: eventId }),
  )
}

export async function insertInstancesDb(_rows: InstanceRow[]) {}

export const deleteInstancesDbByEventId = (db: CalendarDatabase, _eventId: RecordId) => db.isInstancesDbExists()

export const deleteInstancesDbByConditions = (db: CalendarDatabase, _eventId: RecordId, _begin?: number | null) =>
  db.isInstancesDbExists()

/** Leaves out the occurrences that were changed or cancelled. */
export async function delInstByDerivative(db: CalendarDatabase, eventId: number, rows: InstanceRow[]) {
  const guid = await db.getGuidByTableId(tableIdFormat(eventId, 'event'))
  if (!hasCloudId(guid)) return rows
  const sql = 'SELECT originalInstanceTime AS start FROM Events WHERE originalSyncId = ?'
  const replaced = new Set((await db.allWithParams<{ start: number }>(sql, [guid])).map(({ start }) => start))
  return rows.filter(({ begin }) => !replaced.has(begin))
}
