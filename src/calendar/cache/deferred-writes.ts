/**
 * `syncDb`: stores the changes of the calendar cache on the next turn, so that the views draw first. The desktop writes
 * each to the database; the web build pushes whatever the cache has marked.
 */
import { isWeb } from '@/base/common/build'
import { errorText } from '@/base/common/error-text'
import { commonLog } from '@/base/common/log'
import { DB_RESULT_MESSAGE } from '@/data/common/write-result'
import { showToast } from '@/ui-kit/feedback/message'
import { isLocalId } from '../common/ids'
import type { RecordId } from '../common/records'
import { getZoneList } from '../common/zone-list'
import { getRestInfo } from '../day-services'
import * as desktopWrites from '../desktop-writes'
import { createNoteEvent, deleteNoteEvent, queryCalendarByAccountName, updateNoteEvent } from '../note-events'
import { debouncePushDataToCloud } from '../web/cache-exchange'
import { cachedLists } from './cached-lists'

const writes = { ...desktopWrites }
type Writes = typeof writes

const logFailure = (name: string, failure: unknown) =>
  commonLog(`[calendar][syncDb][${name}]${errorText(failure)}`, 'error')

/** The screen has shown the change as done, and now takes it back. */
function tellUser(name: string) {
  logFailure(name, 'The database has not stored the change')
  showToast(DB_RESULT_MESSAGE.SQL_ERROR_CODE)
}

/** `idOf` is for changes. Those of a record that the cloud doesn't have yet go there with its addition. */
function deferred<Name extends keyof Writes>(
  name: Name,
  idOf?: (...args: Parameters<Writes[Name]>) => RecordId | undefined,
) {
  const write = writes[name] as (...args: Parameters<Writes[Name]>) => ReturnType<Writes[keyof Writes]>
  return (...args: Parameters<Writes[Name]>) => {
    if (isWeb && isLocalId(idOf?.(...args))) return
    cachedLists.changes++
    setTimeout(async () => {
      // A reading that has begun since then doesn't know of the change either.
      cachedLists.changes++
      try {
        if (isWeb) debouncePushDataToCloud()
        else if (!(await write(...args)).success) tellUser(name)
      } catch (error) {
        logFailure(name, error)
      }
    })
  }
}

export const syncDb = {
  insertCalendars: deferred('insertCalendars'),
  updateCalendars: deferred('updateCalendars', (calendar) => calendar._id),
  setCalendarVisible: deferred('setCalendarVisible', (calendarId) => calendarId),
  deleteCalendars: deferred('deleteCalendars'),
  createEvent: deferred('createEvent'),
  updateEvent: deferred('updateEvent', (event) => event._id),
  updateChildEvent: deferred('updateChildEvent'),
  deleteEvent: deferred('deleteEvent'),
  deleteChildEvent: deferred('deleteChildEvent'),

  getRestInfo: () =>
    getRestInfo().catch((error) => {
      logFailure('getRestInfo', error)
      return Promise.reject({})
    }),
  getZoneList,
  queryCalendarByAccountName,
  createNoteEvent,
  updateNoteEvent,
  deleteNoteEvent,
}
