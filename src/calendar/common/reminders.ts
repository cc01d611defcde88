/** Reminders of events: their choices, their labels and their defaults. */
import { getJsonParse, isJSON } from '../../base/common/json.ts'
import { clockText, DAY_MINUTES } from './dates.ts'
import { isSet, type EventRecord, type Flag, type Reminder } from './records.ts'

/** Minutes before the start of a timed event. */
export const commonList: readonly { label: string; value: number }[] = [
  { label: '准时', value: 0 },
  { label: '5分钟前', value: 5 },
  { label: '15分钟前', value: 15 },
  { label: '30分钟前', value: 30 },
  { label: '1小时前', value: 60 },
  { label: '2小时前', value: 120 },
  { label: '1天前', value: 1440 },
  { label: '2天前', value: 2880 },
  { label: '3天前', value: 4320 },
  { label: '1周前', value: 10080 },
]

export const NO_REMINDER = -1
export const DEFAULT_REMINDER_MINUTES = 5

/** Whole days before an all-day event, in minutes. */
export const specialList: typeof commonList = [
  { label: '无', value: NO_REMINDER },
  { label: '当天', value: 0 },
  ...commonList.filter(({ value }) => value >= DAY_MINUTES),
]

/** The event's reminders as a list; JSON that holds none gives an empty one. */
export function remindersOf({ reminderList }: Pick<EventRecord, 'reminderList'>): Reminder[] {
  const list = typeof reminderList === 'string' ? getJsonParse(reminderList, 'array') : reminderList
  return Array.isArray(list) ? (list as Reminder[]) : []
}

/** The time of day, in minutes after midnight, at which an all-day event reminds. @public */
export function getReminderExcess(minutes: number): number {
  return minutes < 0 ? -minutes : (DAY_MINUTES - (minutes % DAY_MINUTES)) % DAY_MINUTES
}

/** "30分钟前", or for an all-day event "1天前09:00". */
export function formatReminder(minutes: number, allDay?: Flag): string {
  const excess = isSet(allDay) ? getReminderExcess(minutes) : 0
  const choice = (isSet(allDay) ? specialList : commonList).find(({ value }) => value === minutes + excess)
  if (!choice) return '……'
  return isSet(allDay) ? choice.label + clockText(excess) : choice.label
}

/** The reminder that a new event starts with, as JSON. */
export function getCommonReminder(
  { daySchedule, fullDaySchedule = '' }: { daySchedule?: number | string; fullDaySchedule?: string },
  event: Pick<EventRecord, 'allDay'>,
): string {
  if (isSet(event.allDay)) return isJSON(fullDaySchedule) ? fullDaySchedule : '{"value":0, "time": "09:00"}'
  return JSON.stringify({ value: typeof daySchedule === 'number' ? daySchedule : DEFAULT_REMINDER_MINUTES })
}
