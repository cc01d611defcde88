/** Desktop: fills the calendar cache from the database. */
import { isWeb } from '@/base/common/build'
import { cachedLists } from './cached-lists'
import { announceChange } from '../calendar-store'
import { Account } from '../common/built-in-calendars'
import { hasCloudId, type EventRecord } from '../common/records'
import { callDao } from '../database'

/** Events in one reply. The main process stands still while it packs a reply: this many take a few milliseconds. */
const EVENTS_AT_ONCE = 250

/** Undefined when the database gives no answer. */
export async function readAllEvents(): Promise<EventRecord[] | undefined> {
  const events: EventRecord[] = []
  for (;;) {
    const page = await callDao('queryEvents', { afterId: events.at(-1)?._id ?? -1, limit: EVENTS_AT_ONCE })
    if (!page) return undefined
    events.push(...page)
    if (page.length < EVENTS_AT_ONCE) return events
  }
}

/** A list for which the database gives no answer stays as it is. */
export async function pullDataToLocal() {
  if (isWeb) return
  cachedLists.calendars = (await callDao('queryCalendars')) ?? cachedLists.calendars
  cachedLists.events = (await readAllEvents()) ?? cachedLists.events
  announceChange()
}

/** After an upload: reads again the events that had no cloud id. The reminders of notes never get one. */
export async function pullGuidDataToLocal() {
  if (isWeb) return
  const waiting = cachedLists.events.filter(
    ({ guid, noteGuid, accountName }) => !hasCloudId(guid) && !noteGuid && accountName !== Account.NOTES,
  )
  if (!waiting.length) return
  const ids = waiting.map(({ id }) => id!)
  const rows = new Map((await callDao('queryEventsByIds', ids))?.map((row) => [row._id, { ...row, id: row._id }]))
  cachedLists.events = cachedLists.events.map((event) => rows.get(Number(event._id)) ?? event)
  announceChange()
}
