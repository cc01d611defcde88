/** Lays out a month as six weeks of seven days, with the ends of the neighbouring months around it. */
import { addDays, type MonthSpan } from './calendars'

export type DayType = 'normal' | 'today' | 'prev-month' | 'next-month'

export interface Day {
  /** Midnight of the day that the cell stands for. */
  date: Date
  type: DayType
  /** False in the neighbouring months, where today may lie as well. */
  isInMonth: boolean
  /** The day's number in its own month. */
  number: number
}

const WEEK = 7
const CELLS = 6 * WEEK

/** The week's first day runs from 1, Monday, to 7, Sunday. */
export function buildDayGrid(span: MonthSpan, firstDayOfWeek: number, now = new Date()): Day[] {
  const today = addDays(now, 0).getTime()
  const leading = countLeadingDays(span.firstDay, firstDayOfWeek)
  return Array.from({ length: CELLS }, (_, cell) => {
    const offset = cell - leading
    const date = addDays(span.firstDay, offset)
    const { type, number } = placeInMonth(offset, span)
    return { date, type: date.getTime() === today ? 'today' : type, isInMonth: type === 'normal', number }
  })
}

/** The offset counts the days from the month's first. */
function placeInMonth(offset: number, { length, previousLength }: MonthSpan): Pick<Day, 'type' | 'number'> {
  if (offset < 0) return { type: 'prev-month', number: previousLength + offset + 1 }
  if (offset >= length) return { type: 'next-month', number: offset - length + 1 }
  return { type: 'normal', number: offset + 1 }
}

// A month that begins on the week's first day gets a whole week before it where that day is Thursday or later.
function countLeadingDays(firstDay: Date, firstDayOfWeek: number): number {
  const weekday = firstDay.getDay() || WEEK
  const shift = firstDayOfWeek > 3 ? WEEK - firstDayOfWeek : -firstDayOfWeek
  const leading = weekday + shift
  return leading < 0 ? leading + WEEK : leading
}
