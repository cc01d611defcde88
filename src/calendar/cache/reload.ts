/** Desktop: fills the calendar cache from the database. */
import { isWeb } from '@/base/common/build'
import { cachedLists } from './cached-lists'
import { announceChange } from '../calendar-store'
import { Account } from '../common/built-in-calendars'
import { isLocalId } from '../common/ids'
import { readEventsInParts } from '../common/packed-events'
import { hasCloudId } from '../common/records'
import { callDao, whenWorthRetrying } from '../database'

/** Undefined when the database gives no answer. */
export const readAllEvents = () =>
  readEventsInParts({
    parts: () => callDao('queryEventParts'),
    packed: (part) => callDao('queryPackedEvents', part),
  })

/**
 * A list for which the database gives no answer stays as it is, and so do both when the page has changed something
 * meanwhile: these rows would undo it, and once it is stored, they are read again. Resolves with true when both lists are
 * new.
 */
export async function pullDataToLocal(): Promise<boolean> {
  if (isWeb) return true
  const { changes } = cachedLists
  const [calendars, events] = await Promise.all([callDao('queryCalendars'), readAllEvents()])
  if (changes !== cachedLists.changes) return false
  cachedLists.calendars = calendars ?? cachedLists.calendars
  cachedLists.events = events ?? cachedLists.events
  announceChange()
  return Boolean(calendars && events)
}

export async function fillCache() {
  while (!(await pullDataToLocal())) await whenWorthRetrying()
}

/** After an upload: reads again the events that had no cloud id. The reminders of notes never get one. */
export async function pullGuidDataToLocal() {
  if (isWeb) return
  const waiting = cachedLists.events.filter(
    ({ guid, noteGuid, accountName }) => !hasCloudId(guid) && !noteGuid && accountName !== Account.NOTES,
  )
  // A new event may name its series by the id from before the upload. Once it is stored, everything is read again.
  if (!waiting.length || waiting.some(({ id }) => isLocalId(id))) return
  const { changes } = cachedLists
  const ids = waiting.map(({ id }) => id!)
  const rows = new Map((await callDao('queryEventsByIds', ids))?.map((row) => [row._id, { ...row, id: row._id }]))
  if (changes !== cachedLists.changes) return
  cachedLists.events = cachedLists.events.map((event) => rows.get(Number(event._id)) ?? event)
  announceChange()
}
