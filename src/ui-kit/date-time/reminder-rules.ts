/** What the reminder picker allows: which hours and minutes have passed, and which typed times it takes. */
import type { TextKey } from '@/base/texts'
import { addDays } from './calendars'

/** One flag for each hour: it has passed, seen from the given day. */
export function passedHours(day: Date, now: Date): boolean[] {
  return Array.from({ length: 24 }, (_, hour) => isPastDay(day, now) || (isSameDay(day, now) && hour < now.getHours()))
}

/** One flag for each minute of the moment's hour. The current minute has passed too. */
export function passedMinutes(moment: Date, now: Date): boolean[] {
  const hours = moment.getHours() - now.getHours()
  const isPastHour = isPastDay(moment, now) || (isSameDay(moment, now) && hours < 0)
  const isThisHour = isSameDay(moment, now) && hours === 0
  return Array.from({ length: 60 }, (_, minute) => isPastHour || (isThisHour && minute <= now.getMinutes()))
}

export const isPastDay = (moment: Date, now = new Date()) => moment < addDays(now, 0)
export const isSameDay = (one: Date, other: Date) => one.toDateString() === other.toDateString()

/** Everything that is no part of a time: ideographs, Latin letters and marks, but neither the colon nor the space. */
const FOREIGN = /[\u4E00-\u9FA5A-Za-z`"@~!#$%^&*()_\-+=<>?{}|,./;'\\[\]·！￥…（）—《》？：“”【】、；‘，。]/
const TIME = /^([01]?\d|2[0-3]):[0-5]?\d$/

/** Why a typed time is refused. */
export function refuseTime(text: string): TextKey | undefined {
  if (FOREIGN.test(text)) return 'home.qing-shu-ru-shu-zi'
  return TIME.test(text) ? undefined : 'home.qing-shu-ru-zheng-que-de-ge-shi'
}

/** How many days an arrow key moves on, in the direction of the day grid; 0 for any other key. */
export function daysOfKey(key: string, isRtl: boolean): number {
  const ahead = isRtl ? -1 : 1
  return { ArrowLeft: -ahead, ArrowRight: ahead, ArrowUp: -7, ArrowDown: 7 }[key] ?? 0
}

const FARTHEST_DAYS = 365

/** The next enabled day in steps of `step` days, at the same time of day; undefined if there is none within a year. */
export function nextEnabledDay(from: Date, step: number, isDisabled: (day: Date) => boolean): Date | undefined {
  for (let days = step; Math.abs(days) <= FARTHEST_DAYS; days += step) {
    const day = new Date(from)
    day.setDate(from.getDate() + days)
    if (!isDisabled(day)) return day
  }
  return undefined
}

/** The next enabled hour in that direction, wrapping around; the same hour when all are disabled. */
export function stepHour(hour: number, direction: -1 | 1, disabled: readonly boolean[]): number {
  const hours = disabled.map((_, steps) => (hour + (steps + 1) * direction + 24 * 24) % 24)
  return hours.find((next) => !disabled[next]) ?? hour
}
