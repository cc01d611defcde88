/** Sizes, durations and times as the blocks of a note show them. */
import { twoDigits } from '@/base/common/number-texts'
import { translate } from './markup'

const SIZE_UNITS = ['B', 'KB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB']

/**
 * The unit is the highest power of 1024 that fits: 1536 has a log2 of about 10.58, so power 1, and
 * gives "1.5KB". Zero returns early because its logarithm is minus infinity, and `Number` drops
 * the trailing zeros of `toFixed`.
 */
export function fileSizeText(bytes: number): string {
  if (!bytes) return '0 B'
  const power = Math.floor(Math.log2(bytes) / 10)
  return `${Number((bytes / 1024 ** power).toFixed(2))}${SIZE_UNITS[power]}`
}

/** Replaces the first run of each of y, M, d, h, m, s, q (quarter) and S (milliseconds). */
export function formatDateTime(time: Date | number, pattern: string): string {
  const date = new Date(time)
  const parts = {
    M: date.getMonth() + 1,
    d: date.getDate(),
    h: date.getHours(),
    m: date.getMinutes(),
    s: date.getSeconds(),
    q: Math.floor(date.getMonth() / 3) + 1,
    S: date.getMilliseconds(),
  }
  // A run of two or more letters goes through `twoDigits`, a single one gives the bare number. The
  // year is cut from the right, so "yy" keeps its last two digits.
  return Object.entries(parts).reduce(
    (text, [letter, value]) =>
      text.replace(new RegExp(`${letter}+`), (run) => (run[1] ? twoDigits(value) : `${value}`)),
    pattern.replace(/y+/, (run) => String(date.getFullYear()).slice(-run.length)),
  )
}

export function formatDuration(value: number, unit: 'ms' | 's' = 's', forceHours = false): string {
  // Milliseconds count as at least one second, so 400 ms shows as 1 second and not as zero.
  const seconds = Math.floor(unit === 'ms' ? Math.max(value, 1000) / 1000 : value)
  const hours = Math.floor(seconds / 3600)
  // 3725 seconds split into 1, 2 and 5; below an hour the first part appears only with
  // `forceHours`.
  return [...(forceHours || hours ? [hours] : []), Math.floor(seconds / 60) % 60, seconds % 60].map(twoDigits).join(':')
}

export function formatDayAndTime(ms: number): string {
  const date = new Date(ms)
  const time = formatDateTime(date, 'hh:mm')
  const day = new Date()
  if (date.toDateString() === day.toDateString()) return translate('今天 {0}', time)
  // Calendar days are compared, not spans of 24 hours. `setDate` with 0 rolls back into the
  // previous month.
  day.setDate(day.getDate() - 1)
  if (date.toDateString() === day.toDateString()) return translate('昨天 {0}', time)
  return translate('{0}年{1}月{2}日 {3}', ...formatDateTime(date, 'yyyy-MM-dd').split('-'), time)
}
