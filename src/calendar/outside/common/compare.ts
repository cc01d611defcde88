/** Finds what must change in the store so that it holds what the provider lists. */
import { Pending } from '../../common/records.ts'
import type { EventRow, OutsideCalendar, ProviderEvent } from './records.ts'

export interface SyncChanges {
  calendarAddList: OutsideCalendar[]
  calendarEditList: OutsideCalendar[]
  calendarDeleteList: OutsideCalendar[]
  eventAddList: ProviderEvent[]
  eventEditList: EventRow[]
  eventDeleteList: EventRow[]
}

export function compareCalendar(listed: OutsideCalendar[], stored: OutsideCalendar[]) {
  const storedByUrl = new Map(stored.map((calendar) => [calendar.accountURL, calendar]))
  const listedUrls = new Set(listed.map(({ accountURL }) => accountURL))
  const hasChanged = ({ accountURL, ctag }: OutsideCalendar) =>
    storedByUrl.has(accountURL) && storedByUrl.get(accountURL)!.ctag !== ctag
  return {
    calendarAddList: listed.filter(({ accountURL }) => !storedByUrl.has(accountURL)),
    calendarEditList: listed.filter(hasChanged),
    calendarDeleteList: stored.filter(({ accountURL }) => !listedUrls.has(accountURL)),
  }
}

/** Graph writes one tag as `abc` in a reply to a change, and as `W/"abc"` in a listing. */
const bareTag = (etag = '') => etag.replace(/^W\/|"/g, '')

/** A change that the provider has refused is shown until the event changes there. */
const mustFollow = ({ synced, etag, content }: EventRow, listed: ProviderEvent) =>
  synced === Pending.REFUSED
    ? bareTag(etag) !== bareTag(listed.etag)
    : !synced && (etag !== listed.etag || content !== listed.content)

/** Appends to the three lists. An event with a local change that is still to be sent stays out of all of them. */
export function compareEvent(
  listed: ProviderEvent[],
  stored: EventRow[],
  addList: ProviderEvent[],
  editList: EventRow[],
  deleteList: EventRow[],
) {
  const storedByUrl = new Map(stored.map((row) => [row.eventURL, row]))
  // Pages of a listing overlap when the calendar changes meanwhile.
  const listedByUrl = new Map(listed.map((event) => [event.eventURL, event]))
  for (const event of listedByUrl.values()) {
    const twin = storedByUrl.get(event.eventURL)
    if (!twin) addList.push(event)
    else if (mustFollow(twin, event)) editList.push({ ...event, localId: twin.localId })
  }
  const isDouble = (row: EventRow) => row.eventURL && storedByUrl.get(row.eventURL) !== row
  // A refused event without a tag is new, and the user's is the only copy.
  const mayGo = ({ synced, etag }: EventRow) => !synced || (synced === Pending.REFUSED && etag)
  for (const row of stored) if (mayGo(row) && (isDouble(row) || !listedByUrl.has(row.eventURL))) deleteList.push(row)
}
