/** How the calendar's views report their use: turns a route or an event into the codes that analytics counts. */
import { sendTask } from '@/analytics/entry-points'
import type { CalendarEventIds } from '@/analytics/events/calendar'
import { isWeb } from '@/base/common/build'
import { rankOfName, isBaseDisplayName } from '../common/built-in-calendars'
import { DAY_MINUTES, DEFAULT_ZONE } from '../common/dates'
import { isSet, type EventRecord } from '../common/records'
import { remindersOf } from '../common/reminders'
import { UNTITLED } from '../common/week-events'

type Params = Record<string, unknown>

/** An event as the event dialog hands it over. */
export interface FormEvent extends EventRecord {
  pageType?: number
  newMethod?: number
  editMethod?: number
  ifAnalysis?: boolean
  /** The part of the rule that ends the series. */
  over?: string
}

const VIEWS = ['calendarYear', 'calendarMonth', 'calendarWeek']
const EXACT_REMINDERS: Record<number, number> = { 5: 3, 15: 4, 30: 5, 60: 6 }
/** By the days that the reminder comes early, rounded up. */
const DAY_REMINDERS: Record<number, number> = { 1: 8, 2: 9, 3: 10, 7: 11 }

/** @public */
export function task([desktop, web]: CalendarEventIds, params?: Params) {
  const eventId = isWeb ? web : desktop
  if (eventId) sendTask({ eventId, params })
}

/** @public */
export function pageType({ name }: { name?: unknown } = {}): number {
  return name ? VIEWS.indexOf(String(name)) + 1 || -1 : 0
}

/** @public */
export function taskView(ids: CalendarEventIds, route: { name?: unknown }, params: Params = {}) {
  task(ids, Object.assign(params, { type: pageType(route) }))
}

/** @public */
export function scheduleType(displayName?: string): number {
  if (isBaseDisplayName(displayName)) return rankOfName(displayName)
  return displayName === 'Notes' ? 6 : 7
}

/** "3,8" for reminders five minutes and a day before; 1 for none. */
export function remindTime(event: EventRecord): string | number {
  const code = (minutes: number) =>
    minutes <= 0 ? 2 : (EXACT_REMINDERS[minutes] ?? DAY_REMINDERS[Math.ceil(minutes / DAY_MINUTES)] ?? 12)
  return (
    remindersOf(event)
      .map(({ minutes }) => code(minutes))
      .join() || 1
  )
}

function ruleCode({ rule, lunarEvent }: EventRecord): number {
  const has = (word: string) => rule?.includes(word)
  if (has('INTERVAL')) return 9
  if (has('DAILY')) return 2
  if (has('WEEKLY')) return 3
  if (has('MONTHLY')) return has('BYDAY') ? 5 : has('BYMONTHDAY=-1') ? 6 : 4
  return has('YEARLY') ? (isSet(lunarEvent) ? 8 : 7) : 1
}

const isEndPart = (part: string) => /UNTIL|COUNT/.test(part)
export const endPartOf = ({ rule }: EventRecord) => rule?.split(';').find(isEndPart)
const withoutEnd = ({ rule }: EventRecord) => (rule ?? '').split(';').filter((part) => !isEndPart(part))
export const endCode = (endPart?: string) => (endPart?.includes('COUNT') ? 3 : endPart ? 2 : 1)

/** The parameters of a created event. @public */
export function taskFormat(event: FormEvent) {
  return {
    type: event.pageType,
    new_method: event.newMethod,
    if_analysis: event.ifAnalysis ? 1 : 0,
    if_content: event.title === UNTITLED ? 0 : 1,
    schedule_type: scheduleType(event.displayName),
    if_allday: isSet(event.allDay) ? 1 : 2,
    start_type: isSet(event.isShowLunar) ? 2 : 1,
    rerule: ruleCode(event),
    end_rerule: endCode(event.over),
    remind_time: remindTime(event),
    time_zone: event.timezone === DEFAULT_ZONE ? 1 : 2,
    place: event.location ? 1 : 0,
    remarks: event.description ? 1 : 0,
  }
}

/** What must differ for each parameter of an edit to be reported. */
const COMPARED: Record<string, (event: EventRecord) => unknown> = {
  if_content: (event) => event.title,
  schedule_type: (event) => event.displayName,
  if_allday: (event) => isSet(event.allDay),
  start_type: (event) => event.dtStart,
  rerule: withoutEnd,
  end_rerule: endPartOf,
  remind_time: remindersOf,
  time_zone: (event) => event.timezone,
  place: (event) => event.location,
  remarks: (event) => event.description,
}

/** The parameters of an edit: only what has changed. */
export function taskEditChange(oldEvent: FormEvent, newEvent: FormEvent): Params {
  const values: Params = taskFormat({ ...newEvent, over: endPartOf(newEvent) })
  const changed = Object.entries(COMPARED)
    .filter(([, read]) => JSON.stringify(read(oldEvent)) !== JSON.stringify(read(newEvent)))
    .map(([name]) => [name, values[name]])
  return { type: newEvent.pageType, edit_method: newEvent.editMethod, ...Object.fromEntries(changed) }
}
