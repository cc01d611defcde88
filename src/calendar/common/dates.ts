/** Instants, days and durations. Instants are milliseconds since 1970; dates are those of the computer's own zone. */
import type { EventRecord } from './records.ts'

export const MINUTE_MS = 60_000
export const DAY_MS = 86_400_000
export const DAY_MINUTES = 1440
const DAY_SECONDS = 86_400
/** The Julian date of 1970-01-01 00:00 UTC. */
const JULIAN_EPOCH = 2_440_587.5

export const DEFAULT_ZONE = 'Asia/Shanghai'

export const getDoubleDigit = (value: number) => String(value).padStart(2, '0')

/** "HH:mm" of so many minutes after midnight. */
export const clockText = (minutes: number) =>
  `${getDoubleDigit(Math.floor(minutes / 60) % 24)}:${getDoubleDigit(minutes % 60)}`

export function minuteOfDay(instant: number): number {
  const date = new Date(instant)
  return date.getHours() * 60 + date.getMinutes()
}

/** "YYYY-MM-DD HH:mm:ss" */
export function dateFormat(instant: number): string {
  const date = new Date(instant)
  const day = [date.getMonth() + 1, date.getDate()].map(getDoubleDigit).join('-')
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(getDoubleDigit).join(':')
  return `${String(date.getFullYear()).padStart(4, '0')}-${day} ${time}`
}

/** The instant without its milliseconds; 0 for an empty value. */
export function timestampFormat(time: number | string | Date | null | undefined): number {
  return time ? new Date(time).setMilliseconds(0) : 0
}

/** @public */
export const dateCompare = (a: number, b: number) => Math.sign(b - a)

/** Whether the span lies wholly inside the range. */
export const isDatesBetween = (rangeStart: number, rangeEnd: number, start: number, end: number) =>
  rangeStart <= start && rangeEnd >= end

/** The midnight that began today. */
export const getNow = () => new Date().setHours(0, 0, 0, 0)

/** Local midnight of the instant's UTC date: where an all-day event begins on this computer. @public */
export function getStartTime(time: number | Date): number {
  const date = new Date(time)
  return new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate()).getTime()
}

/** The day number that the phone orders occurrences by. It changes at 12:00 UTC. */
export const dayNumber = (instant: number) => Math.ceil(instant / DAY_MS + JULIAN_EPOCH)

/** The start of each day of a range. */
export function daysOfRange(rStart: number, rEnd: number): number[] {
  return Array.from({ length: Math.max(0, Math.ceil((rEnd - rStart) / DAY_MS)) }, (_, at) => rStart + at * DAY_MS)
}

export const isRepeatEvent = (event: Pick<EventRecord, 'rule'>) => Boolean(event.rule)

/** An event without an end lasts one day. */
export const endOf = (event: EventRecord) => event.dtEnd || event.dtStart + DAY_MS

/** "P2D" for whole days, else "P3600S". The phone reads no other form. */
export function durationFormat(start?: number | null, end?: number | null): string {
  if (!start || !end) return ''
  const seconds = Math.floor((end - start) / 1000)
  return seconds % DAY_SECONDS === 0 ? `P${seconds / DAY_SECONDS}D` : `P${seconds}S`
}

/** "P0D" counts as one day; a form other than those of `durationFormat` as 0. */
export function durationToSec(duration?: string | null): number {
  const [, amount, unit] = /^.(\d+)([DS])$/.exec(duration ?? '') ?? []
  if (unit === 'D') return (Number(amount) || 1) * DAY_SECONDS
  return unit ? Number(amount) : 0
}

/** The end of an event that is stored with a duration; any other event's own `dtEnd`. */
export const endByDuration = (event: EventRecord) =>
  event.duration ? event.dtStart + 1000 * durationToSec(event.duration) : event.dtEnd
