/**
 * `api`: the calendar's operations for screens, over the database on the desktop and over the cloud in the web build.
 * They store first and answer then; a screen that wants a change to show at once goes through `calendarCache`.
 */
import { isWeb } from '@/base/common/build'
import { getZoneList } from './common/zone-list'
import { getRestInfo } from './day-services'
import * as reads from './desktop-reads'
import * as writes from './desktop-writes'
import * as noteEvents from './note-events'
import { webCalendarApi } from './web/web-calendar-api'

export const calendarApi = { ...reads, ...writes, ...noteEvents, getRestInfo, getZoneList }

/**
 * For a page there is nothing to settle: the cache expands the rules itself. `calendarDao` has the real operation.
 * @public
 */
export async function handleEventSyncedItems() {}

/** @public */
export const api = isWeb ? webCalendarApi : calendarApi
