/** Instants as they read in another time zone. A zone is an IANA name, or a fixed offset such as "GMT+08:00". */
import { DateTime } from 'luxon'
import { DAY_MS, MINUTE_MS } from './dates.ts'
import { isSet, type Flag } from './records.ts'

/** Whole seconds. An empty or unknown zone means the computer's own. */
export function getTimeInZone(time: number | Date, zone = 'UTC'): DateTime {
  const local = DateTime.fromMillis(Math.floor(Number(time) / 1000) * 1000, { locale: 'en-US' })
  const there = local.setZone(zone.replace(/^GMT(?=[+-])/, 'UTC') || 'system')
  return there.isValid ? there : local
}

/** "YYYY-MM-DD HH:mm:ss" */
export const textInZone = (time: number, zone: string) => getTimeInZone(time, zone).toFormat('yyyy-MM-dd HH:mm:ss')

/** The zone's present offset in milliseconds. */
export const getUtcOffset = (zone: string) => getTimeInZone(Date.now(), zone).offset * MINUTE_MS

/** The date that the time has in the zone, as midnight UTC: the day's "start", or with any other word its end. */
export function getUtcTime(time: number | Date, zone: string, edge: string): number {
  const { year, month, day } = getTimeInZone(time, zone)
  return Date.UTC(year, month - 1, day) + (edge === 'start' ? 0 : DAY_MS)
}

export function isCrossDay(allDay: Flag | undefined, start: number, end: number, zone: string): boolean {
  return !isSet(allDay) && getTimeInZone(start, zone).toISODate() !== getTimeInZone(end, zone).toISODate()
}

/** The default start of a new event: the next full or half hour. */
export function getDtStart(zone?: string): { hour: number; minute: number } {
  const now = getTimeInZone(Date.now(), zone)
  const { hour, minute } = now.plus({ minutes: (60 - now.minute) % 30 })
  return { hour, minute }
}
