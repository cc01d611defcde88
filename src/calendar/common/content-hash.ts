/** `contentHash`: the fingerprint by which the cloud recognises the same record from two devices. */
import { solarToLunar } from '../../base/common/lunar-calendar.ts'
import { md5 } from './md5.ts'
import { eventFields } from './record-text.ts'
import type { EventRecord } from './records.ts'

/** The phone joins the same values in this order, and writes a missing one as "null". */
export function getContentHash(event: EventRecord): string {
  const fields = eventFields(event)
  const isRepeating = Boolean(fields.rule)
  const reminders = fields.hasAlarm ? fields.reminderList.toSorted((a, b) => a.minutes - b.minutes) : []
  const values = [
    fields.title || null,
    fields.description ?? null,
    fields.lunarEvent && isRepeating ? lunarForm(fields.dtStart) : fields.dtStart,
    fields.allDay ? 1 : 0,
    fields.dtEnd ?? null,
    fields.rule || null,
    isRepeating ? fields.duration || (fields.allDay ? 'P1D' : '') : null,
    fields.reminderAlertType,
    fields.hasAlarm,
    fields.location ?? null,
    fields.lunarEvent ? 2 : 0,
    ...reminders.flatMap(({ minutes, method }) => [minutes, method]),
  ]
  return md5(values.map(String).join(''))
}

export const getCanlendarContentHash = (displayName?: string | null) => md5(displayName ?? '')

/** The instant whose Gregorian date has the numbers of the lunar date, at the same time of day. */
function lunarForm(instant: number): number {
  const date = new Date(instant)
  const lunar = solarToLunar({ year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() })
  return date.setFullYear(lunar.year, lunar.month - 1, lunar.day)
}
