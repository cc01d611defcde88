/** The cache's changes of calendars: they show at once and are stored a moment later. */
import { commonLog } from '@/base/common/log'
import { Account } from '../common/built-in-calendars'
import { isSameId, succeeded, type CalendarRecord, type OperationResult, type RecordId } from '../common/records'
import { cachedLists, latestCalendarId, outsideCalendars } from './cached-lists'
import { syncDb } from './deferred-writes'
import { add, canAdd, isOffline, OFFLINE, remove, replace } from './list-steps'

/**
 * Takes its four values straight from the record, so a caller that passes a partial calendar gets
 * `undefined` in the log line.
 */
function log(tag: string, { displayName, index, id, visible }: CalendarRecord) {
  commonLog(
    `[calendar][${tag}] [日程类型title: ${displayName}] [日程类型index: ${index}] [日程类型Id: ${id}] [是否显示: ${visible}]`,
  )
}

/** The fields that are stored. */
export function getCalendar(calendar: CalendarRecord): CalendarRecord {
  // `_id` is the only id that goes along. The cache's own bookkeeping, such as `synced`,
  // `revision` and `localId`, stays out of the write.
  const { _id, visible, color, colorIndex, displayName, accountName, accountType, ownerAccount } = calendar
  return { _id, visible, color, colorIndex, displayName, accountName, accountType, ownerAccount }
}

/**
 * Changes the caller's object and puts that same object into the cache, so the caller mustn't
 * reuse it for another calendar.
 */
export function insertCalendars(calendar: CalendarRecord): OperationResult {
  if (!canAdd()) return OFFLINE
  Object.assign(calendar, {
    visible: 1,
    accountName: Account.CUSTOM,
    accountType: 'LOCAL',
    ownerAccount: Account.LOCAL,
  })
  // Gives the calendar its temporary id, so the log line below already has one to show.
  add(cachedLists.calendars, calendar, 'calendar')
  log('新增本地日程类型', calendar)
  syncDb.insertCalendars(calendar)
  return succeeded(true)
}

export function updateCalendars(calendar: CalendarRecord): OperationResult {
  if (isOffline()) return OFFLINE
  // An outside calendar keeps its ids and is neither replaced in `cachedLists.calendars` nor
  // passed to `syncDb`.
  if (calendar.source) outsideCalendars().updateCalendar(calendar)
  else {
    // Only `_id` is read from the caller, and it may date from before the calendar was stored.
    // Both fields are set because `replace` looks for `id` while the write carries `_id`.
    calendar.id = calendar._id = latestCalendarId(calendar._id)
    // The caller's object takes the old one's place as a whole: apart from the ids and marks that
    // `replace` carries over, a field missing here is gone from the cache.
    replace(cachedLists.calendars, calendar)
    syncDb.updateCalendars(getCalendar(calendar))
  }
  log('更新日程类型', calendar)
  return succeeded(true)
}

export function setCalendarVisible(knownId: RecordId, visible: number): OperationResult {
  if (isOffline()) return OFFLINE
  const calendarId = latestCalendarId(knownId)
  const calendar = cachedLists.calendars.find(({ id }) => isSameId(id, calendarId))
  if (!calendar) return { success: false, message: '失败' }
  calendar.visible = visible
  // The record is already in the list. This call marks it for the web build's next push, raising a
  // `revision` of 3 to 4, say, and announces the change.
  replace(cachedLists.calendars, calendar)
  log('设置日程类型是否显示', calendar)
  syncDb.setCalendarVisible(calendarId, visible)
  return succeeded(true)
}

/** Its events go with it. */
export function deleteCalendars(knownId: RecordId): OperationResult {
  if (isOffline()) return OFFLINE
  const calendarId = latestCalendarId(knownId)
  commonLog(`[calendar][删除日程类型的所有日程] 删除日程ID: ${calendarId}`)
  // Events go before their calendar because each `remove` announces a change: at neither
  // announcement is there an event whose calendar has already gone.
  remove(cachedLists.events, (event) => isSameId(event.calendarId, calendarId))
  remove(cachedLists.calendars, ({ id }) => isSameId(id, calendarId))
  syncDb.deleteCalendars(calendarId)
  return succeeded(true)
}
