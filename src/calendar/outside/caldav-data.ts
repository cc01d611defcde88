/**
 * `caldavData`: the outside calendars and their events in memory, for the calendar cache. A change shows at once, and is
 * then stored and sent.
 */
import type { OutsideCalendars } from '../cache/cached-lists'
import { announceChange } from '../calendar-store'
import { Pending } from '../common/records'
import { calendarFields, rememberAsShown, type OutsideCalendar, type OutsideEvent } from './common/records'
import { eventsOfRow } from './common/stored-content'
import { deleteInGraph, insertSeries, updateInGraph } from './exchange-series'
import { flatMapInSlices, logFailure, newLocalId } from './helpers'
import { caldavDB } from './store/caldav-db'
import { syncList } from './sync-list'

const logUnstored = logFailure('A change was not stored')

/** A new event may be a copy of an occurrence, and must not keep its link to the series. */
const NO_SERIES = {
  replacedStarts: undefined,
  recurrenceId: undefined,
  seriesMasterId: undefined,
  originalInstanceTime: undefined,
}

const savedFields = ({ calendarId, dtStart, dtEnd }: OutsideEvent) => ({
  accountURL: String(calendarId),
  originalDtStart: dtStart,
  originalDtEnd: dtEnd,
})

class CaldavData implements OutsideCalendars {
  calendars: OutsideCalendar[] = []
  /** Of the visible calendars. On the desktop a series and its changed occurrences share one row and one `id`. */
  events: OutsideEvent[] = []
  readonly syncList = syncList
  private reloads = 0

  /** Reads the store again. What can't be read stays as it was. */
  async setCaldavData(): Promise<void> {
    const reload = ++this.reloads
    const changesBefore = caldavDB.countChanges()
    try {
      const calendars = (this.calendars = await caldavDB.getCalendarList())
      const events: OutsideEvent[][] = []
      for (const calendar of calendars.filter(({ visible }) => visible === 1)) {
        const rows = await caldavDB.getEventListByCalendar(calendar.accountURL)
        const present = rows.filter(({ synced }) => synced !== Pending.DELETE)
        events.push(await flatMapInSlices(present, (row) => eventsOfRow(row, calendar)))
      }
      // A later reload has newer data, even when it was quicker.
      if (reload === this.reloads) {
        // What was read may lack what the user has changed meanwhile.
        if (caldavDB.countChanges() !== changesBefore) return await this.setCaldavData()
        this.events = events.flat()
      }
      announceChange()
    } catch (error) {
      logFailure('setCaldavData')(error)
    }
  }

  async addEvent(event: OutsideEvent) {
    const calendar = this.calendars.find(({ id }) => id === event.calendarId)
    if (!calendar) throw new Error('The calendar of the new event is unknown')
    Object.assign(event, calendarFields(calendar), NO_SERIES, { accountName: calendar.accountName })
    if (calendar.source === 'exchange' && event.rule) return insertSeries(event)

    const localId = newLocalId()
    const ids = { id: localId, guid: localId, eventId: localId, localId }
    const added = Object.assign(event, ids, savedFields(event), {
      exdate: event.rule ? [] : undefined,
      etag: '',
      editable: true,
    })
    rememberAsShown(added)
    this.events.push(added)
    announceChange()
    await caldavDB.addEvent(added)
  }

  async updateEvent(event: OutsideEvent) {
    // Its row is the series', which must not be overwritten with one occurrence.
    if (event.recurrenceId && this.seriesOf(event)) {
      this.deleteChildEvent(event, event.originalInstanceTime!)
      return this.addEvent({ ...event, rule: '' }).catch(logUnstored)
    }
    const at = this.events.findIndex(({ id, recurrenceId }) => id === event.id && recurrenceId === event.recurrenceId)
    const old = this.events[at]
    if (event.rule) {
      event.replacedStarts = old?.replacedStarts
      event.exdate = [...new Set([...(event.exdate ?? []), ...(event.replacedStarts ?? [])])]
    }
    // A view may have made the record anew.
    event.shown ??= old?.shown
    Object.assign(event, savedFields(event))
    // A sync may have removed the event while its dialog was open.
    this.events[old ? at : this.events.length] = event
    await this.store(event)
  }

  deleteEvent(event: OutsideEvent) {
    if (event.recurrenceId && this.seriesOf(event)) return this.deleteChildEvent(event, event.originalInstanceTime!)
    if (event.source === 'exchange' && event.seriesMasterId) deleteInGraph(event, event.seriesMasterId, true)
    else this.forget(({ id }) => id === event.id)
    announceChange()
    caldavDB.deleteEvent(event).catch(logUnstored)
  }

  /** Deletes the occurrence that begins at `start`. */
  deleteChildEvent(event: OutsideEvent, start: number): void {
    if (event.source !== 'google') {
      deleteInGraph(event, event.id!, false)
      return announceChange()
    }
    const series = this.seriesOf(event)
    // In the web build a changed occurrence is an event of its own.
    if (!series) return this.deleteEvent(event)

    const cancelled = event.recurrenceId ? event.originalInstanceTime! : start
    series.exdate = [...new Set(series.exdate).add(cancelled)]
    series.replacedStarts = series.replacedStarts?.filter((replaced) => replaced !== cancelled)
    this.forget(({ id, originalInstanceTime }) => id === event.id && originalInstanceTime === cancelled)
    void this.store(series)
  }

  async updateExchangeSeries(event: OutsideEvent) {
    if (!(await updateInGraph(event, Boolean(event.rule)))) return
    this.forget(({ id }) => id === event.id)
    announceChange()
  }

  async updateExchangeOccurrence(event: OutsideEvent) {
    if (await updateInGraph(event, false)) announceChange()
  }

  async updateCalendar(calendar: OutsideCalendar) {
    this.calendars = this.calendars.map((known) => (known.id === calendar.id ? calendar : known))
    await caldavDB.updateCalendar(calendar).catch(logUnstored)
    await this.setCaldavData()
  }

  async updateCalendarVisible(calendar: OutsideCalendar) {
    await caldavDB.updateCalendar(calendar)
    if ((await caldavDB.getEventListByCalendar(calendar.accountURL)).length) await this.setCaldavData()
  }

  private seriesOf({ id }: OutsideEvent) {
    return this.events.find((event) => event.id === id && event.rule && !event.recurrenceId)
  }

  private forget(isGone: (event: OutsideEvent) => boolean) {
    this.events = this.events.filter((event) => !isGone(event))
  }

  private store(event: OutsideEvent) {
    announceChange()
    const changed = this.events.filter(({ id, recurrenceId }) => event.rule && id === event.id && recurrenceId)
    return caldavDB.updateEvent(event, changed).catch(logUnstored)
  }
}

export const caldavData = new CaldavData()
