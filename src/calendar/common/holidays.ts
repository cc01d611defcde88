/** The labels of Chinese festivals on calendar days, and the list of days that are worked or free out of turn. */

const STATUTORY_HOLIDAYS = new Set(['元旦', '除夕', '春节', '清明', '劳动节', '端午节', '中秋节', '国庆节'])

const FIRST_YEARS = new Map(
  Object.entries({
    妇女节: 1922,
    青年节: 1939,
    儿童节: 1950,
    父亲节: 1910,
    教师节: 1985,
    国庆节: 1949,
    植树节: 1930,
    母亲节: 1913,
    建党节: 1938,
    建军节: 1950,
    胜利日: 1946,
    感恩节: 1941,
    国家公祭日: 2014,
  }),
)

/** By month, ordinal and weekday (7 is Sunday). */
const WEEKDAY_FESTIVALS: Record<string, string> = { '5/2/7': '母亲节', '6/3/7': '父亲节', '11/4/4': '感恩节' }

/** @public */
export const isChinaHoliday = (festival: string) => STATUTORY_HOLIDAYS.has(festival)

/** True while the festival didn't exist yet. @public */
export const isHolidayStartDay = (year: number, festival: string) => year < (FIRST_YEARS.get(festival) ?? -Infinity)

/** The label of one day. `weekday` runs from 1, Monday, to 7; `ordinal` counts that weekday within the month. */
export function holidaySoltFun(
  month: number,
  ordinal: number,
  weekday: number,
  lunarFestival: string | null | undefined,
  solarTerm: string | null | undefined,
  festival: string | null | undefined,
  year: number,
): string {
  const joined = (...names: (string | null | undefined)[]) => names.filter(Boolean).join('/')
  const shown = (name?: string | null) => (name && !isHolidayStartDay(year, name) ? name : undefined)
  const festivals = joined(shown(festival), shown(WEEKDAY_FESTIVALS[`${month}/${ordinal}/${weekday}`]))
  if (!festivals || !lunarFestival) return joined(festivals, lunarFestival, solarTerm === '清明' ? '清明节' : solarTerm)
  return isChinaHoliday(festivals) ? joined(festivals, lunarFestival) : joined(lunarFestival, festivals)
}

export interface WorkFreeDays {
  yearList: string[]
  /** Of all years together. */
  workDayList: string[]
  /** One list for each year. */
  freeDayList: string[][]
}

/** One year of the work-day service's document. Its labels are skipped by their length, and never read. */
const YEAR_ENTRY = /year:([^,]*),.{8}([^}]*)\}.{9}([^}]*)\}/gs

export function workFreeFormat(text: string): WorkFreeDays {
  const entries = [...text.slice(1).matchAll(YEAR_ENTRY)]
  return {
    yearList: entries.map((entry) => entry[1]!),
    workDayList: entries.flatMap((entry) => entry[2]!.split(',')),
    freeDayList: entries.map((entry) => entry[3]!.split(',')),
  }
}
