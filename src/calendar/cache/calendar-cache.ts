/**
 * `calendarCache`: the page's one copy of the calendars and events. Views read it synchronously, change data through it,
 * and read again when the store's `EventsListsLastUpdateTime` changes.
 */
import { filterDisplayName, isBaseDisplayName } from '../common/built-in-calendars'
import { getChilds, getListEvents, getListMatter } from '../common/occurrences'
import { cachedLists } from './cached-lists'
import * as calendarWrites from './calendar-writes'
import { syncDb } from './deferred-writes'
import * as eventWrites from './event-writes'
import * as queries from './queries'

const { getRestInfo, getZoneList, queryCalendarByAccountName, createNoteEvent, updateNoteEvent, deleteNoteEvent } =
  syncDb

export const calendarCache = Object.assign(cachedLists, {
  ...queries,
  ...calendarWrites,
  ...eventWrites,
  getChilds,
  getListEvents,
  getListMatter,
  filterDisplayName,
  isBaseDisplayName,
  getRestInfo,
  getZoneList,
  queryCalendarByAccountName,
  createNoteEvent,
  updateNoteEvent,
  deleteNoteEvent,
})
