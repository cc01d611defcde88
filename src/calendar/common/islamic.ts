/** The arithmetical Islamic calendar with the civil epoch, which the views can show beside the Gregorian dates. */
import { DAY_MS } from './dates.ts'

interface MonthEnd {
  /** The Gregorian date of an Islamic month's last day, as yyyymmdd. */
  calendar: number
  /** That day's Islamic date, as yyyymmdd. */
  islamic_calendar: number
}

/** The year 1318 began on 1 May 1900; 1524 ends in 2101, after the last date that the calendar shows. */
const FIRST_YEAR = 1318
const LAST_YEAR = 1524
const DAY_BEFORE_FIRST_YEAR = Date.UTC(1900, 3, 30)

const dateNumber = (year: number, month: number, day: number) => year * 10_000 + month * 100 + day
const monthOf = (date: number) => Math.floor(date / 100) % 100
const isLeapYear = (year: number) => (14 + 11 * year) % 30 < 11

let table: MonthEnd[] | undefined

function monthEnds(): MonthEnd[] {
  const rows: MonthEnd[] = []
  const end = new Date(DAY_BEFORE_FIRST_YEAR)
  for (let year = FIRST_YEAR; year <= LAST_YEAR; year++) {
    for (let month = 1; month <= 12; month++) {
      const length = month % 2 === 1 || (month === 12 && isLeapYear(year)) ? 30 : 29
      end.setUTCDate(end.getUTCDate() + length)
      rows.push({
        calendar: dateNumber(end.getUTCFullYear(), end.getUTCMonth() + 1, end.getUTCDate()),
        islamic_calendar: dateNumber(year, month, length),
      })
    }
  }
  return rows
}

/** The Islamic month and day of a Gregorian date, such as "9月1日"; undefined outside the table. */
export function getIsLamicDay(year: number, month: number, day: number): string | undefined {
  table ??= monthEnds()
  const row = table.find(({ calendar }) => calendar >= dateNumber(year, month, day))
  if (!row) return undefined
  const monthEnd = Date.UTC(Math.floor(row.calendar / 10_000), monthOf(row.calendar) - 1, row.calendar % 100)
  const islamicDay = (row.islamic_calendar % 100) - (monthEnd - Date.UTC(year, month - 1, day)) / DAY_MS
  return islamicDay > 0 ? `${monthOf(row.islamic_calendar)}月${islamicDay}日` : undefined
}
