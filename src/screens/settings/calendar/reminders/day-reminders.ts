/** The default reminders of the kinds of event that last all day. Each is stored as JSON under its kind's key. */
import { getJsonParse } from '@/base/common/json'
import { NO_REMINDER, specialList } from '@/calendar/common/reminders'
import type { AppInfo } from '@/data/common/app-info'

export const calendarName = {
  fullDaySchedule: '全天日程',
  birthday: '生日',
  commemorationDay: '纪念日',
  countdownDay: '倒数日',
}
export type ReminderKind = keyof typeof calendarName

export interface DayReminder {
  /** Minutes before the day; one of `specialList`. */
  value: number
  /** "HH:mm" */
  time: string
}

const DEFAULT_TIME = '09:00'
const TWO_DAYS_BEFORE = 2880

const labelOf = (value: number) => specialList.find((choice) => choice.value === value)?.label ?? ''

export function readReminder(settings: AppInfo, kind: ReminderKind): DayReminder {
  const { label, value, time = DEFAULT_TIME } = getJsonParse(settings[kind]) as Partial<DayReminder & { label: string }>
  if (!label) return { value: kind === 'fullDaySchedule' ? 0 : TWO_DAYS_BEFORE, time: DEFAULT_TIME }
  return { value: label === labelOf(NO_REMINDER) ? NO_REMINDER : Number(value), time }
}

/** "1天前/08:30", or "无". */
export function summaryOf({ value, time }: DayReminder, separator = '/'): string {
  return value === NO_REMINDER ? labelOf(value) : labelOf(value) + separator + time
}

export function storedReminder(kind: ReminderKind, reminder: DayReminder): string {
  const { value, time } = reminder
  return JSON.stringify({
    label: labelOf(value),
    value,
    calendarLabel: calendarName[kind],
    time,
    desc: summaryOf(reminder, ''),
  })
}
