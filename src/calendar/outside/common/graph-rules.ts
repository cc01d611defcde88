/** Between recurrence rules ("FREQ=WEEKLY;BYDAY=MO") and the recurrence records of Microsoft Graph. */
import { DAY_MS } from '../../common/dates.ts'
import { WEEKSTRARR } from '../../common/recurrence/rule.ts'
import { ruleStrToObj, type DisplayRule } from '../../common/recurrence/rule-text.ts'
import { knownZone } from './ical/zone-names.ts'
import { basicForm, instantOf, utcDate, wallTime } from './wall-time.ts'

interface Pattern {
  type?: string
  interval: number
  daysOfWeek?: string[]
  firstDayOfWeek?: string
  index?: string
  dayOfMonth?: number
  month?: number
}

interface Range {
  type: string
  startDate: string
  endDate?: string
  numberOfOccurrences?: number | string
  /** The zone by whose dates the series repeats, often by its Windows name. */
  recurrenceTimeZone?: string
}

export interface GraphRecurrence {
  pattern: Pattern
  range: Range
}

/** With the parts that the event dialog doesn't show. */
type GraphRule = DisplayRule & { BYSETPOS?: string }

const DAY_NAMES = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']
const ORDINALS: Record<string, number | undefined> = { last: -1, first: 1, second: 2, third: 3, fourth: 4 }
/** Graph moves this day back to the last one of a shorter month. */
const LAST_DAY = 31

const dayName = (code = '') => DAY_NAMES[WEEKSTRARR.indexOf(code)]!
const dayCode = (name: string) => name.slice(0, 2).toUpperCase()

/** A rule that Graph can't express gets no type, and Graph refuses it. */
export function reverseFormatRule(text: string, start: number, isAllDay = false): GraphRecurrence {
  const rule: GraphRule = ruleStrToObj(text)
  const { COUNT, UNTIL } = rule
  const range: Range = { startDate: utcDate(start), type: 'noEnd' }
  if (COUNT) Object.assign(range, { type: 'numbered', numberOfOccurrences: COUNT })
  else if (UNTIL) Object.assign(range, { type: 'endDate', endDate: lastDate(UNTIL, start, isAllDay) })
  return { pattern: { interval: rule.INTERVAL, ...patternOf(rule, new Date(start), isAllDay) }, range }
}

/** Graph gets the start in UTC, and counts the days there. */
function lastDate(until: string, start: number, isAllDay: boolean): string {
  const end = instantOf(until, 'UTC')
  if (isAllDay || !until.includes('T')) return utcDate(end)
  // In local time: across a change of clocks, days have 23 or 25 hours.
  const clock = (time: number) => Date.parse(`${wallTime(time)}Z`)
  // The end of a local day may lie in UTC's next one, which would bring one more occurrence.
  return utcDate(start + Math.floor((clock(end) - clock(start)) / DAY_MS) * DAY_MS)
}

function patternOf(
  { FREQ, BYDAY, BYMONTHDAY, BYSETPOS, WKST, num, weekly }: GraphRule,
  start: Date,
  isAllDay: boolean,
): Partial<Pattern> {
  if (FREQ === 'DAILY') return { type: 'daily' }
  if (FREQ === 'YEARLY')
    return { type: 'absoluteYearly', month: start.getUTCMonth() + 1, dayOfMonth: start.getUTCDate() }
  if (FREQ === 'WEEKLY' && typeof BYDAY !== 'string') {
    // Monday at seven in Shanghai is still Sunday in UTC.
    const shift = isAllDay ? 0 : start.getUTCDay() - start.getDay()
    const inUtc = (code?: string) => DAY_NAMES.at((DAY_NAMES.indexOf(dayName(code)) + shift) % 7)!
    const codes = BYDAY ?? [WEEKSTRARR[isAllDay ? start.getUTCDay() : start.getDay()]]
    return { type: 'weekly', firstDayOfWeek: inUtc(WKST ?? 'SU'), daysOfWeek: codes.map(inUtc) }
  }
  if (FREQ !== 'MONTHLY') return {}
  if (BYMONTHDAY) return { type: 'absoluteMonthly', dayOfMonth: BYMONTHDAY[0] === -1 ? LAST_DAY : BYMONTHDAY[0] }
  const index = Object.keys(ORDINALS).find((name) => ORDINALS[name] === (num ?? Number(BYSETPOS)))
  const codes = typeof BYDAY === 'object' ? BYDAY : [weekly]
  return index ? { type: 'relativeMonthly', index, daysOfWeek: codes.map((code) => dayName(code)) } : {}
}

/** `start` is the series' own. A series of whole days needs none. */
export function formatRule({ pattern, range }: GraphRecurrence, start?: number): string {
  // "The second Sunday of May" is every twelfth month's second Sunday, which the expansion can follow.
  const interval = pattern.interval * (pattern.type === 'relativeYearly' ? 12 : 1)
  const parts = [`FREQ=${frequencyOf(pattern)}`]
  if (interval > 1) parts.push(`INTERVAL=${interval}`)
  // Every other week, the weekend may lie in one week or in two.
  if (interval > 1 && pattern.type === 'weekly' && pattern.firstDayOfWeek)
    parts.push(`WKST=${dayCode(pattern.firstDayOfWeek)}`)
  if (range.type === 'numbered') parts.push(`COUNT=${range.numberOfOccurrences}`)
  if (range.type === 'endDate') parts.push(`UNTIL=${endOfLastDate(range, start)}`)
  return parts.join(';')
}

function frequencyOf({ type, daysOfWeek = [], index = '', dayOfMonth }: Pattern): string {
  const codes = daysOfWeek.map(dayCode)
  const weekdays = codes.length ? `;BYDAY=${codes.join()}` : ''
  switch (type) {
    case 'daily':
      return 'DAILY'
    case 'weekly':
      return `WEEKLY${weekdays}`
    case 'absoluteMonthly':
      return `MONTHLY;BYMONTHDAY=${dayOfMonth === LAST_DAY ? -1 : dayOfMonth}`
    case 'relativeMonthly':
    case 'relativeYearly':
      // "The first weekday" is one day of five, not five days.
      return codes.length > 1
        ? `MONTHLY${weekdays};BYSETPOS=${ORDINALS[index]}`
        : `MONTHLY;BYDAY=${ORDINALS[index]}${codes.join()}`
    default:
      return type === 'absoluteYearly' ? 'YEARLY' : ''
  }
}

/** Without a zone, the days are counted from the start in the computer's, by which the series is then expanded. */
function endOfLastDate({ startDate, endDate = '', recurrenceTimeZone }: Range, start?: number): string {
  if (start === undefined) return `${basicForm(endDate)}T000000Z`
  const zone = recurrenceTimeZone && knownZone(recurrenceTimeZone)
  const end = new Date(start)
  end.setDate(end.getDate() + (Date.parse(endDate) - Date.parse(startDate)) / DAY_MS)
  const lastMinute = zone ? instantOf(`${basicForm(endDate)}T235900`, zone) : end.setHours(23, 59, 0, 0)
  return `${basicForm(wallTime(lastMinute, 'UTC'))}Z`
}
