/** What views ask of the cache. Every answer comes at once, and holds the cache's own records unless it says otherwise. */
import { isWeb } from '@/base/common/build'
import { commonLog } from '@/base/common/log'
import { deepCopy } from '@/base/deep-copy'
import { filterDisplayName } from '../common/built-in-calendars'
import { DAY_MS } from '../common/dates'
import {
  getChilds,
  getListEvents,
  getListMatter,
  lastMoment,
  mentions,
  overlaps,
  visibleEvents,
} from '../common/occurrences'
import { isSameId, Pending, succeeded, type RecordId, type StoredRecord } from '../common/records'
import { startsInOwnZone } from '../outside/common/own-zone'
import { cachedLists, latestCalendarId } from './cached-lists'

/**
 * The web build's lists still hold deleted records until the deletion is uploaded, so a query that
 * reads a list directly has to leave them out.
 */
const isPresent = ({ synced }: StoredRecord) => synced !== Pending.DELETE

/**
 * On the desktop a calendar without a display name is left out. The result is a new array, but its
 * records are the cached ones.
 */
export function queryCalendars() {
  const { calendars } = cachedLists
  return succeeded(
    isWeb ? filterDisplayName(calendars.filter(isPresent)) : calendars.filter((each) => each.displayName),
  )
}

/** Every calendar that can take a new event. */
export function queryCalendarsAndCalDav() {
  // `caldavData` may be absent, and then only the user's own calendars are returned.
  const writable = cachedLists.caldavData?.calendars.filter(({ canEdit }) => canEdit === 1) ?? []
  const calendars = [...queryCalendars().data, ...writable]
  commonLog(`[calendar][查询日程类型] 日程类型: ${calendars.length}`)
  return succeeded(calendars)
}

export function getEventsByCalendarId(knownId: RecordId) {
  const calendarId = latestCalendarId(knownId)
  // A calendar whose events are all marked as deleted counts as empty: with three events, each
  // `Pending.DELETE`, the answer is false.
  const isExistEvents = cachedLists.events.some((event) => isPresent(event) && isSameId(event.calendarId, calendarId))
  return succeeded({ isExistEvents })
}

/**
 * Worked out anew on each call from both lists, so hiding a calendar takes effect at the next
 * reading without any change to its events.
 */
export const filterEventsVisible = () => visibleEvents(cachedLists.events, cachedLists.calendars)

export const getEventsHasChilds = (rStart: number, rEnd: number) => getChilds(filterEventsVisible(), rStart, rEnd)

/**
 * Outside events don't pass through `visibleEvents`; they are expanded with `startsInOwnZone` as
 * an extra argument, which the user's own events do without.
 */
const outsideOccurrences = (rStart: number, rEnd: number) =>
  getChilds(cachedLists.caldavData?.events ?? [], rStart, rEnd, startsInOwnZone)

/** Of the user's own calendars only. */
export function getEventsByTimeRange(rStart: number, rEnd: number) {
  // The rules are expanded once, and both lists are picked from the same occurrences.
  const occurrences = getEventsHasChilds(rStart, rEnd)
  return { listEvents: getListEvents(occurrences, rStart, rEnd), listMatter: getListMatter(occurrences, rStart, rEnd) }
}

export const getCaldavEventsByTimeRange = (rStart: number, rEnd: number) =>
  getListEvents(outsideOccurrences(rStart, rEnd), rStart, rEnd)

export function getMonthEventsByTimeRange(rStart: number, rEnd: number) {
  // Caps the range before any rule is expanded. Own and outside events get the same `end`, so
  // neither list reaches further than the other.
  const end = Math.min(rEnd, lastMoment())
  const { listEvents, listMatter } = getEventsByTimeRange(rStart, end)
  return succeeded({ listEvents: [...listEvents, ...getCaldavEventsByTimeRange(rStart, end)], listMatter })
}

/**
 * `time` has to be the exact start of the occurrence. For 9:00 the window runs to 9:00 the next
 * day, where a daily series may touch both edges, hence the comparison with `dtStart`. Without a
 * match `data` is undefined, as it also is for an event in a hidden calendar.
 */
export function getEventsByIdAndTime(id: RecordId, time: number, isOutside = false) {
  const occurrences = (isOutside ? outsideOccurrences : getEventsHasChilds)(time, time + DAY_MS)
  return succeeded(occurrences.find((each) => isSameId(each.id, id) && each.dtStart === time))
}

/** Searches titles, descriptions and places, and returns copies. */
export function getEventsByTitle(keyWord: string, rStart: number, rEnd: number) {
  // An empty key word finds nothing, rather than matching every event, and saves the expansion.
  const occurrences = keyWord ? [...getEventsHasChilds(rStart, rEnd), ...outsideOccurrences(rStart, rEnd)] : []
  return succeeded(deepCopy(occurrences.filter((each) => overlaps(each, rStart, rEnd) && mentions(each, keyWord))))
}
