/**
 * The cache's changes of events: they show at once and are stored a moment later. An event with a `source` belongs to
 * an outside calendar and is handed on.
 */
import { commonLog } from '@/base/common/log'
import { deepCopy } from '@/base/deep-copy'
import { durationFormat, endOf } from '../common/dates'
import { isLocalId } from '../common/ids'
import { EventStatus, hasCloudId, isSameId, seriesIdOf, succeeded } from '../common/records'
import type { EventRecord, OperationResult } from '../common/records'
import { cachedLists, latestCalendarId, outsideCalendars } from './cached-lists'
import { syncDb } from './deferred-writes'
import { add, canAdd, isOffline, OFFLINE, remove, replace } from './list-steps'

const log = (tag: string, { title, displayName, id }: EventRecord) =>
  commonLog(`[calendar][${tag}] [日程title: ${title}] [日程类型:${displayName}] [日程Id: ${id}]`)

/** A dialog may have been open since before the event was uploaded, and still know it by its first id. */
const cachedEvent = ({ id, localId = String(id) }: EventRecord) =>
  cachedLists.events.find((event) => isSameId(event.id, id) || event.localId === localId)

function takeLatestIds(event: EventRecord) {
  const { id, _id, guid, originalSyncId } = cachedEvent(event) ?? event
  Object.assign(event, { id, _id, guid, originalSyncId, calendarId: latestCalendarId(event.calendarId) })
}

/** Brings the event into the form of a stored one, and gives the copy for the writer, which still needs the end. */
function settleLength(event: EventRecord): EventRecord {
  const forWriter = { ...event }
  if (event.rule) Object.assign(event, { duration: durationFormat(event.dtStart, endOf(event)), dtEnd: undefined })
  else Object.assign(event, { rule: '', duration: '' })
  return forWriter
}

export async function createEvent(event: EventRecord): Promise<OperationResult> {
  if (event.source ? isOffline() : !canAdd()) return OFFLINE
  if (event.source) await outsideCalendars().addEvent(event)
  else {
    event.calendarId = latestCalendarId(event.calendarId)
    const forWriter = settleLength(event)
    add(cachedLists.events, event, 'event')
    syncDb.createEvent({ ...forWriter, id: event.id })
    log('新建日程', event)
  }
  return succeeded(true)
}

export async function updateEvent(event: EventRecord & { startStr?: string }): Promise<OperationResult> {
  if (isOffline()) return OFFLINE
  delete event.startStr
  log('修改日程', event)
  if (event.source === 'exchange' && (event.seriesMasterId || event.rule)) {
    await outsideCalendars().updateExchangeSeries(event)
  } else if (event.source) outsideCalendars().updateEvent(event)
  else {
    takeLatestIds(event)
    syncDb.updateEvent(settleLength(event))
    replace(cachedLists.events, event)
  }
  return succeeded(true)
}

export function deleteEvent(event: EventRecord): OperationResult {
  if (isOffline()) return OFFLINE
  log('删除日程', event)
  if (event.source) outsideCalendars().deleteEvent(event)
  else deleteOwnEvent(cachedEvent(event) ?? event)
  sessionStorage.setItem('eventDialog', '{}')
  return succeeded(true)
}

function deleteOwnEvent(event: EventRecord) {
  const { events } = cachedLists
  const { id, originalSyncId } = event
  // Simply removing a changed occurrence would bring back the one that it replaces.
  if (hasCloudId(originalSyncId) && events.some((series) => isSameId(seriesIdOf(series), originalSyncId))) {
    event.eventStatus = EventStatus.CANCELLED
    replace(events, event)
    syncDb.updateEvent({ ...event })
    return
  }
  const isItsCancellation = (other: EventRecord) =>
    isSameId(other.originalSyncId, seriesIdOf(event)) && other.eventStatus === EventStatus.CANCELLED
  remove(events, (other) => other === event || isItsCancellation(other))
  syncDb.deleteEvent(id!)
}

/** Cancels one occurrence of a series. */
export function deleteChildEvent(occurrence: EventRecord): OperationResult {
  if (isOffline()) return OFFLINE
  log('删除子日程', occurrence)
  const { dtStart } = occurrence
  if (occurrence.source) outsideCalendars().deleteChildEvent(occurrence, dtStart)
  else {
    const series = cachedEvent(occurrence)
    if (series) addException({ ...series, rule: '' }, dtStart, EventStatus.CANCELLED)
    // One that isn't there any more was deleted elsewhere. But only the database finds a series by its first id.
    const { id } = series ?? occurrence
    if (series || isLocalId(id)) syncDb.deleteChildEvent(id!, dtStart)
  }
  return succeeded(true)
}

/** Gives the occurrence that began at `originalInstanceTime` the content of the event, which has the series' ids. */
export async function updateChildEvent(event: EventRecord, originalInstanceTime: number): Promise<OperationResult> {
  if (isOffline()) return OFFLINE
  log('更新子日程', event)
  if (event.source === 'exchange') await outsideCalendars().updateExchangeOccurrence(event)
  else if (event.source) {
    await outsideCalendars().deleteChildEvent(event, originalInstanceTime)
    await createEvent({ ...event, rule: '' })
  } else {
    takeLatestIds(event)
    Object.assign(event, { rule: '', duration: '' })
    const child = addException(deepCopy(event), originalInstanceTime, EventStatus.NORMAL)
    syncDb.updateChildEvent(event, originalInstanceTime, child)
  }
  return succeeded(true)
}

function addException(copyOfSeries: EventRecord, originalInstanceTime: number, eventStatus: number): EventRecord {
  const exception = { ...copyOfSeries, originalSyncId: seriesIdOf(copyOfSeries), originalInstanceTime, eventStatus }
  add(cachedLists.events, exception, 'event')
  return exception
}
