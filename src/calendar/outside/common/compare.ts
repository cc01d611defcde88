/** Finds what must change in the store so that it holds what the provider lists. */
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
    else if (!twin.synced && (twin.etag !== event.etag || twin.content !== event.content))
      editList.push({ ...event, localId: twin.localId })
  }
  const isDouble = (row: EventRow) => row.eventURL && storedByUrl.get(row.eventURL) !== row
  for (const row of stored) if (!row.synced && (isDouble(row) || !listedByUrl.has(row.eventURL))) deleteList.push(row)
}
