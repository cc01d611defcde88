/** The lists of the calendar cache, apart from its methods, for the modules that fill them. */
import { isSameId, type CalendarRecord, type EventRecord, type RecordId } from '../common/records'

/** What the cache needs of the outside calendars. It hands them every change of a record that has a `source`. */
export interface OutsideCalendars {
  calendars: CalendarRecord[]
  events: EventRecord[]
  updateCalendar(calendar: CalendarRecord): unknown
  addEvent(event: EventRecord): unknown
  updateEvent(event: EventRecord): unknown
  deleteEvent(event: EventRecord): unknown
  deleteChildEvent(event: EventRecord, start: number): unknown
  /** Exchange keeps its series itself, so a changed series or occurrence goes straight to the account's client. */
  updateExchangeSeries(event: EventRecord): unknown
  updateExchangeOccurrence(event: EventRecord): unknown
}

export const cachedLists = {
  calendars: [] as CalendarRecord[],
  events: [] as EventRecord[],
  /** Desktop: rises with each change that the page makes. A reading that began before it is dropped. */
  changes: 0,
  /** Web build: whether the cloud's records have come. Until then the lists only look empty. */
  isLoaded: false,
  /** Undefined until the outside calendars have been loaded. */
  caldavData: undefined as OutsideCalendars | undefined,
}

export function outsideCalendars(): OutsideCalendars {
  if (!cachedLists.caldavData) throw new Error('The outside calendars are not loaded')
  return cachedLists.caldavData
}

/** A screen may still know a calendar by its id from before the upload. */
export const latestCalendarId = <Id extends RecordId | undefined>(known: Id): RecordId | Id =>
  cachedLists.calendars.find(({ id, localId }) => isSameId(id, known) || isSameId(localId, known))?.id ?? known
