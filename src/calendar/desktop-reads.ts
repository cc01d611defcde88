/** Desktop: what screens read from the calendar database. A read that fails resolves with success and no data. */
import { isCountdown } from './common/built-in-calendars'
import { colorFormat } from './common/colors'
import { getNow } from './common/dates'
import { nextCountdowns } from './common/occurrences'
import type { Occurrence, RecordId, StoredRecord } from './common/records'
import { yearsLater } from './common/recurrence/yearly'
import { getWeekEvents } from './common/week-events'
import { calendarRequests, callDao } from './database'
import { readAllEvents } from './cache/reload'

/**
 * Added to the start of the asked range, not to today: a view from May 2024 reads countdowns up to
 * May 3024, so that distant ones are found too.
 */
const COUNTDOWN_YEARS_AHEAD = 1000

const found = <T>(data: T) => ({ success: true, data })
/**
 * A failed read arrives as undefined and becomes an empty list here. The rows are copied, and
 * `_id` stays beside `id`.
 */
const withIds = <T extends StoredRecord>(rows: T[] = []) => rows.map((row) => ({ ...row, id: row._id }))
/**
 * Replaces a colour that the row already has, whereas `getWeekEvents` keeps the event's own and
 * falls back to the calendar's.
 */
const withColor = (row: Occurrence) => ({ ...row, eventColor: colorFormat(row.calendarColor) })

export const queryCalendars = async () => found(await callDao('queryCalendars'))
export const queryVisibleCalendars = async () => found(withIds(await callDao('queryVisibleCalendars')))
export const queryColors = async (accountName?: string) => found(await callDao('queryColors', accountName))
export const queryEvents = async () => found(await readAllEvents())
export const queryEventsByIds = async (ids: RecordId[]) => found(withIds(await callDao('queryEventsByIds', ids)))

export async function getEventsByCalendarId(calendarId: RecordId) {
  // A failed read gives false as well, so false alone doesn't prove that the calendar is empty.
  return found({ isExistEvents: Boolean((await callDao('getEventsByCalendarId', calendarId))?.length) })
}

export async function getEventDetail(eventId: RecordId) {
  const row = await callDao('getEventDetail', eventId)
  return { ...found(row && { ...row, id: row._id, calendarId: row.calendar_id }), message: '' }
}

// The reads below go by the table `Instances`, which this program doesn't fill. Views ask the cache.

export async function getEventsByTitle(keyWord: string, rStart: number, rEnd: number) {
  return found(await callDao('queryEventsByTitle', { keyWord, rStart, rEnd }))
}

export async function getEventsByIdAndTime(eventId: RecordId, rStart: number) {
  // Undefined both when no row matches and when the read fails.
  return found((await callDao('queryEventsByIdAndTime', { eventId, rStart }))?.[0])
}

export async function getMonthEventsByTimeRange(rStart: number, rEnd: number) {
  const { events, listMatter } = await readRange(rStart, rEnd)
  return found({ listEvents: events.map(withColor), listMatter: listMatter.map(withColor) })
}

export async function getWeekEventsByTimeRange(rStart: number, rEnd: number, zone = '') {
  const { events, listMatter } = await readRange(rStart, rEnd)
  // `getWeekEvents` writes its texts and colours into the rows of `events`. The countdowns bypass
  // it, and get no colour here as they do for a month.
  return found({ ...getWeekEvents(events, rStart, rEnd, zone), listMatter })
}

async function readRange(rStart: number, rEnd: number) {
  // `callDao` resolves with undefined when it fails, so one failed read leaves an empty list and
  // doesn't cost the other its rows.
  const [events = [], countdowns = []] = await Promise.all([
    callDao('queryEventsByTimeRange', { rStart, rEnd }),
    callDao('queryQuorDaysMatter', { rStart, rEnd: yearsLater(rStart, COUNTDOWN_YEARS_AHEAD) }),
  ])
  // Countdowns are taken out of the events because they are returned in `listMatter`, and would
  // otherwise appear twice. That list is reckoned from the present moment, whatever range is
  // shown.
  return { events: events.filter((row) => !isCountdown(row)), listMatter: nextCountdowns(countdowns, getNow()) }
}

/** Every row of `Events`, not wrapped in a result. */
export const getCalendarEvents = () => callDao('getCalendarEvents')

/** Asks the cloud itself, past the sync service. */
export function pullCalendarData(body: unknown): Promise<unknown> {
  const url = '/qcalendar/suite/web/calendar/pulldata'
  // With `sync` false and a path as `url`, unlike `callDao`, which passes true and an operation's
  // name.
  return calendarRequests.requestBranch({ url, syncName: 'pullCalendardata', sync: false, method: 'post', data: body })
}
