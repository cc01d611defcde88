/** How the album writes dates, durations and names. */
import dayjs from 'dayjs'

export { nameFormat } from '../common/names'

/** The year is left out in the current year, and the last text is empty unless the date is today. */
export function dateFormat(time: number): [label: string, year: string, month: string, day: string, today: string] {
  const date = dayjs(time)
  const year = date.isSame(dayjs(), 'year') ? '' : date.format('YYYY')
  const label = `${year && `${year}年`}${date.format('M月D日')}`
  return [label, year, date.format('MM'), date.format('DD'), date.isSame(dayjs(), 'day') ? '今天' : '']
}

/** As "01:05" or "1:02:05". */
export function timeFormat(milliseconds: unknown): string {
  if (typeof milliseconds !== 'number' || Number.isNaN(milliseconds)) return ''
  const seconds = Math.round(milliseconds / 1000)
  const hours = Math.floor(seconds / 3600) % 24
  const twoDigits = (value: number) => String(Math.floor(value) % 60).padStart(2, '0')
  return `${hours > 0 ? `${hours}:` : ''}${twoDigits(seconds / 60)}:${twoDigits(seconds)}`
}

/** Whether the name holds a character that an album's name must not have. */
export const checkNameWithSpecial = (name: string) => /[\\:*?<>.|：？｜“”"\r]/.test(name)
