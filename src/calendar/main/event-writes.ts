/**
 * Adds, changes and deletes events and single occurrences. Each write and its `Sync` row are one transaction.
 * A changed or cancelled occurrence is an event of its own, which names its series by cloud id.
 */
import type { RowValues } from '@/data/main/sqlite-database'
import type { Implemented } from '../common/database-operations'
import { endOf } from '../common/dates'
import { tableIdFormat } from '../common/ids'
import { seriesLinkOf } from '../common/record-text'
import { EventStatus, hasCloudId, Pending, type EventRecord, type RecordId } from '../common/records'
import { unpackEvent } from '../common/stored-event'
import { EVENTSDBNAME, type CalendarDatabase } from './calendar-database'
import { deleteInstancesDbByConditions, deleteInstancesDbByEventId, delInstByDerivative } from './instances'
import { insertInstancesDb, instancesOf } from './instances'
import { asJson, getEventDbOperItem, nowAsText } from './rows'
import { linkToSeries, SERIES_ID } from './series-links'
import { getSyncOperItem, insertSyncRow, recordDeletion, updateSyncRow } from './sync-rows'

const ENDS_BEFORE_START = 'insert events error: params illegal'

/**
 * An event may end at the very moment it starts; only an earlier end is refused.
 */
const endsBeforeStart = (event: EventRecord) => endOf(event) < event.dtStart

export function eventWrites(db: CalendarDatabase) {
  const guidOf = (eventId: RecordId) => db.getGuidByTableId(tableIdFormat(eventId, 'event'))
  // `synced` comes after the spread, so it also replaces the value in a row copied from a stored
  // event, as `deleteChildEvent` does.
  const insertRow = (row: RowValues) => db.insertWithResult(EVENTSDBNAME, { ...row, synced: Pending.ADD })

  return {
    insertEvent: (event) =>
      db.transaction(async () => {
        const calendar = await db.calendarById(event.calendarId)
        // A start of 0 counts as missing. The checks come before the first write, so a refusal
        // leaves nothing behind.
        if (!calendar || !event.dtStart) return db.refuse('insert events error: params not exist')
        if (endsBeforeStart(event)) return db.refuse(ENDS_BEFORE_START)
        const id = await insertRow({
          ...getEventDbOperItem(event, calendar),
          createTime: nowAsText(),
          extendedProperties: asJson(event.extendedProperties),
        })
        db.noteRowId(event.id, id)
        await insertInstancesDb(instancesOf(id, event, event))
        return insertSyncRow(db, getSyncOperItem(calendar, event, 'insert', id))
      }),

    updateEvent: ({ eventItem: event }) =>
      db.transaction(async () => {
        const calendar = await db.calendarById(event.calendarId)
        const stored = await db.eventById(event.id)
        if (!stored || !calendar || !event.dtStart) return db.refuse('update events error: params not exists')
        if (endsBeforeStart(event)) return db.refuse(ENDS_BEFORE_START)
        const { _id } = stored
        // The old occurrences go before the new ones are worked out, or an event moved to another
        // time would keep both.
        await deleteInstancesDbByEventId(db, _id)
        const row = getEventDbOperItem(event, calendar)
        await db.update(EVENTSDBNAME, { ...row, _id, modifyTime: nowAsText(), synced: Pending.UPDATE }, '_id')
        await insertInstancesDb(await delInstByDerivative(db, _id, instancesOf(_id, event, event)))
        // The link comes from the stored row, not from the page's copy, so an exception stays tied
        // to its series even if the page left those fields out. Only the status is the new one.
        const link = seriesLinkOf({ ...stored, eventStatus: row.eventStatus })
        return updateSyncRow(db, getSyncOperItem(calendar, event, 'update', _id, link))
      }),

    updateChildEvent: ({ eventItem, originalInstanceTime, newEvent }) =>
      db.transaction(async () => {
        // The item still carries the id of the series, which is used below to find the cloud id
        // and the occurrence to replace. The copy drops the rule, as it stands for a single day.
        const child = { ...eventItem, rule: '' }
        const calendar = await db.calendarById(child.calendarId)
        if (!child.id || !calendar || !child.dtStart || !originalInstanceTime) {
          return db.refuse('update child event error: params not exists')
        }
        if (endsBeforeStart(child)) return db.refuse(ENDS_BEFORE_START)
        await deleteInstancesDbByConditions(db, child.id, originalInstanceTime)
        const exception = { originalInstanceTime, originalSyncId: await guidOf(child.id) }
        const id = await insertRow({ ...getEventDbOperItem(child, calendar), ...exception, createTime: nowAsText() })
        // Before its upload the series has no cloud id that the exception could name. It is tied
        // to the series' row id instead, until `linkToUploadedSeries` puts the cloud id in place.
        if (!hasCloudId(exception.originalSyncId)) await linkToSeries(db, id, child.id)
        // The page may have made up an id for the changed day. It leads to the new row, while
        // `child.id` goes on meaning the series.
        db.noteRowId(newEvent?.id, id)
        await insertInstancesDb(instancesOf(id, child))
        const { data } = await insertSyncRow(
          db,
          getSyncOperItem(calendar, child, 'insert', id, seriesLinkOf(exception)),
        )
        // A row was inserted, but the page asked for a change, so the reply carries the code of an
        // update.
        return db.formatData(data, 'UPDATE_CODE')
      }),

    deleteChildEvent: ({ eventId, originalInstanceTime }) =>
      db.transaction(async () => {
        const series = await db.eventById(eventId)
        const calendar = await db.calendarById(series?.calendar_id)
        if (!series || !calendar || !originalInstanceTime)
          return db.refuse('delete child event error: params not exists')
        // Without `_id` the copy gets a row of its own; with it, the insert would clash with the
        // series.
        const { _id: seriesId, ...content } = series
        await deleteInstancesDbByConditions(db, seriesId, originalInstanceTime)
        const exception = {
          originalInstanceTime,
          originalSyncId: await guidOf(seriesId),
          eventStatus: EventStatus.CANCELLED,
        }
        // The exception's fields come last, so they override the status and series link copied
        // from the series.
        const id = await insertRow({ ...(content as RowValues), ...exception, dirty: 1 })
        if (!hasCloudId(exception.originalSyncId)) await linkToSeries(db, id, seriesId)
        return insertSyncRow(db, getSyncOperItem(calendar, unpackEvent(series), 'insert', id, seriesLinkOf(exception)))
      }),

    deleteEvent: ({ eventId }) =>
      db.transaction(async () => db.formatData({ lastSyncId: await deleteEventRecursion(db, eventId) }, 'UPDATE_CODE')),
  } satisfies Partial<Implemented>
}

export async function deleteEventByCalendarId(db: CalendarDatabase, calendarId: number) {
  // The list is read in full before the first deletion. An event that has meanwhile gone along
  // with its series is no longer found, and adds nothing.
  for (const event of await db.eventsOfCalendar(calendarId)) await deleteEventRecursion(db, event._id)
}

/**
 * Deletes an event with its cancelled occurrences; changed ones stay as events of their own. Returns the `Sync` rows
 * that the service must send, the event's own last.
 */
async function deleteEventRecursion(db: CalendarDatabase, eventId: RecordId): Promise<number[]> {
  const row = await db.eventById(eventId)
  if (!row) return []
  // First of all, so that rows which name each other as their series can't lead in a circle.
  await db.delete(EVENTSDBNAME, row._id, '_id')
  await deleteInstancesDbByEventId(db, row._id)
  const syncIds: number[] = []
  for (const id of await getDerivativeEventIds(db, row._id)) syncIds.push(...(await deleteEventRecursion(db, id)))
  // Has to follow the search for cancelled occurrences, which reads this event's cloud id from its
  // `Sync` row. For an event that was never uploaded, that row is gone after this step.
  const syncId = await recordDeletion(db, 'event', row)
  return syncId ? [...syncIds, syncId] : syncIds
}

/**
 * Looks for the series under the one name its exceptions can have: the cloud id if there is one,
 * otherwise the row id as text. An event 7 whose guid is still "0" is searched for as "7".
 */
async function getDerivativeEventIds(db: CalendarDatabase, eventId: number): Promise<number[]> {
  const guid = await db.getGuidByTableId(tableIdFormat(eventId, 'event'))
  const sql = `SELECT _id FROM Events e WHERE eventStatus = ? AND ${SERIES_ID} = ?`
  const rows = await db.allWithParams<{ _id: number }>(sql, [
    EventStatus.CANCELLED,
    hasCloudId(guid) ? guid : String(eventId),
  ])
  return rows.map(({ _id }) => _id)
}
