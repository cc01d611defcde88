/** Web build: changes that go to the cloud at once, and show when it has taken them. */
import { canAdd, isOffline, OFFLINE } from '../cache/list-steps'
import { announceChange } from '../calendar-store'
import { EventStatus, isSameId } from '../common/records'
import type {
  CalendarRecord,
  EventRecord,
  OperationResult,
  RecordId,
  RecordKind,
  StoredRecord,
} from '../common/records'
import { factsForEvents, getSyncItem } from './cloud-records'
import { calendarCloudSync as cloud } from './cloud-sync'
import { getCalendarTypeDetail, getEventsByIdAndTime } from './web-queries'

type Result = Promise<OperationResult>

/**
 * Finds a stored record by its `guid`, the id under which the cloud knows it.
 */
const withId = <T extends StoredRecord>(list: T[], id?: RecordId) => list.find(({ guid }) => isSameId(guid, id))
const eventsOf = (calendarId?: RecordId) => cloud.eventList.filter((event) => isSameId(event.calendarId, calendarId))

/** The view shows something that is gone: it must read again. */
function notFound(): OperationResult {
  announceChange()
  return { success: false, message: '失败' }
}

/**
 * Saves a new event. The exceptions made by `updateChildEvent` and `deleteChildEvent` pass through
 * here too, and rely on its offline and calendar checks.
 */
export async function createEvent(event: EventRecord): Result {
  if (isOffline()) return OFFLINE
  const found = await getCalendarTypeDetail(event.calendarId)
  if (!found.data) return found
  // An exception is copied from an occurrence that still carries the `guid` and version of its
  // source, so both are set to 0 to make it a new record. The calendar's facts come after the
  // event's own and win.
  return cloud.addData(getSyncItem({ ...event, ...factsForEvents(found.data), guid: 0, cloudVersion: 0 }, true, 'add'))
}

export async function updateEvent(changes: Partial<EventRecord>): Result {
  if (isOffline()) return OFFLINE
  const stored = withId(cloud.eventList, changes.id)
  if (!stored) return notFound()
  const { guid, localId, cloudVersion, originalSyncId, originalInstanceTime } = stored
  // The five fields taken from `stored` come last, so no change can give the record another
  // identity or move an exception to another slot.
  const event = { ...stored, ...changes, guid, localId, cloudVersion, originalSyncId, originalInstanceTime }
  // Looked up by the merged `calendarId`, so an event moved to another calendar takes over that
  // calendar's facts. If none is found, the event keeps those it has.
  const calendar = withId(cloud.calendarList, event.calendarId)
  return cloud.updateData(getSyncItem({ ...event, ...(calendar && factsForEvents(calendar)) }, true, 'update'))
}

/**
 * Leaves the series as it is and adds an exception for one slot. The empty `rule` keeps the copy
 * from repeating; the original id and time make the queries drop the regular occurrence.
 */
export function updateChildEvent(occurrence: EventRecord, originalInstanceTime: number): Result {
  const exception = { originalSyncId: occurrence.eventId, originalInstanceTime, eventStatus: EventStatus.NORMAL }
  return createEvent({ ...occurrence, ...exception, rule: '' })
}

export async function deleteChildEvent(id: RecordId, originalInstanceTime: number): Result {
  // Checked before the lookup, so that being offline is not reported as a missing occurrence.
  if (isOffline()) return OFFLINE
  const { data: occurrence } = await getEventsByIdAndTime(id, originalInstanceTime)
  if (!occurrence) return notFound()
  return createEvent({ ...occurrence, originalSyncId: id, originalInstanceTime, eventStatus: EventStatus.CANCELLED })
}

/** A changed occurrence becomes a cancelled one; a series takes its cancelled occurrences along. */
export async function deleteEvent(guid: RecordId): Result {
  if (isOffline()) return OFFLINE
  const event = withId(cloud.eventList, guid)
  if (!event) return notFound()
  // Removing the exception itself would free its slot, and the series' regular occurrence would
  // show again.
  if (event.originalSyncId) return updateEvent({ id: guid, eventStatus: EventStatus.CANCELLED })
  // Without their series these records would have nothing left to hide.
  const cancelled = cloud.eventList.filter(
    (each) => isSameId(each.originalSyncId, guid) && each.eventStatus === EventStatus.CANCELLED,
  )
  return pushDeletion([event, ...cancelled], 'event')
}

export async function insertCalendars(calendar: CalendarRecord): Result {
  return canAdd() ? cloud.addData(getSyncItem({ ...calendar, guid: 0, cloudVersion: 0 }, false, 'add')) : OFFLINE
}

/** Its events go along: only by its name and colour are they tied to it. */
export const updateCalendars = (changes: CalendarRecord) => updateCalendar(changes._id, changes, eventsOf(changes._id))

/**
 * Passes no events, so only the calendar's own record is sent.
 */
export const setCalendarVisible = (id: RecordId, visible: number) => updateCalendar(id, { visible }, [])

/**
 * Merges partial changes over the stored calendar, then restores its identity fields. The events
 * get their facts from the merged calendar, so they take its new values, and go out in the same
 * update, ahead of it.
 */
async function updateCalendar(id: RecordId | undefined, changes: CalendarRecord, events: EventRecord[]): Result {
  if (isOffline()) return OFFLINE
  const stored = withId(cloud.calendarList, id)
  if (!stored) return notFound()
  const calendar = {
    ...stored,
    ...changes,
    guid: stored.guid,
    localId: stored.localId,
    cloudVersion: stored.cloudVersion,
  }
  const eventItems = events.map((event) => getSyncItem({ ...event, ...factsForEvents(calendar) }, true, 'update'))
  return cloud.updateData([...eventItems, getSyncItem(calendar, false, 'update')])
}

export async function deleteCalendars(id: RecordId): Result {
  // A bare `guid` is enough, as `pushDeletion` looks up the rest.
  return isOffline() ? OFFLINE : pushDeletion([{ guid: id }, ...eventsOf(id)], 'calendar')
}

/** Deletes every calendar and event of the account in the cloud. */
export const clearData = () => pushDeletion(cloud.allList, 'event')

/**
 * Sends the current `guid` and `cloudVersion` from the cloud's lists, whatever the caller's
 * records hold. Keys are strings, so 12 and '12' find the same record; an unknown one becomes an
 * empty object and keeps its place.
 */
function pushDeletion(records: Pick<StoredRecord, 'guid'>[], kind: RecordKind): Result {
  const known = new Map(cloud.allList.map(({ guid, cloudVersion }) => [String(guid), { guid, cloudVersion }]))
  return cloud.deleteData(
    records.map(({ guid }) => known.get(String(guid)) ?? {}),
    kind,
  )
}
