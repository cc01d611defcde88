/** Converts between recurrence rules ("FREQ=WEEKLY;BYDAY=MO") and the recurrence records of Microsoft Graph. */
import { DAY_MS } from '../../common/dates.ts'
import { WEEKSTRARR } from '../../common/recurrence/rule.ts'
import { ruleStrToObj, type DisplayRule } from '../../common/recurrence/rule-text.ts'
import { knownZone, windowsZone } from './ical/zone-names.ts'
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

/**
 * `zone` is the one by whose dates the series repeats. A rule that Graph can't express gets no type, and Graph refuses
 * it.
 */
export function reverseFormatRule(text: string, start: number, zone = 'UTC'): GraphRecurrence {
  const rule: GraphRule = ruleStrToObj(text)
  const { COUNT, UNTIL } = rule
  const first = wallClock(start, zone)
  const range: Range = { startDate: utcDate(first), recurrenceTimeZone: windowsZone(zone), type: 'noEnd' }
  if (COUNT) Object.assign(range, { type: 'numbered', numberOfOccurrences: COUNT })
  else if (UNTIL) Object.assign(range, { type: 'endDate', endDate: lastDate(UNTIL, first, zone) })
  return { pattern: { interval: rule.INTERVAL, ...patternOf(rule, new Date(first)) }, range }
}

/** What the zone's clocks show, as if they were set to UTC. */
const wallClock = (instant: number, zone: string) => Date.parse(`${wallTime(instant, zone)}Z`)

/** The last date on which the series' time of day isn't past the end of the rule. */
function lastDate(until: string, first: number, zone: string): string {
  const end = instantOf(until, 'UTC')
  return utcDate(until.includes('T') ? wallClock(end, zone) - (first % DAY_MS) : end)
}

function patternOf({ FREQ, BYDAY, BYMONTHDAY, BYSETPOS, WKST, num, weekly }: GraphRule, first: Date): Partial<Pattern> {
  if (FREQ === 'DAILY') return { type: 'daily' }
  if (FREQ === 'YEARLY')
    return { type: 'absoluteYearly', month: first.getUTCMonth() + 1, dayOfMonth: first.getUTCDate() }
  if (FREQ === 'WEEKLY' && typeof BYDAY !== 'string') {
    const codes = BYDAY ?? [WEEKSTRARR[first.getUTCDay()]]
    return { type: 'weekly', firstDayOfWeek: dayName(WKST ?? 'SU'), daysOfWeek: codes.map(dayName) }
  }
  if (FREQ !== 'MONTHLY') return {}
  if (!BYDAY) {
    const [day = first.getUTCDate()] = BYMONTHDAY ?? []
    return { type: 'absoluteMonthly', dayOfMonth: day === -1 ? LAST_DAY : day }
  }
  const index = Object.keys(ORDINALS).find((name) => ORDINALS[name] === (num ?? Number(BYSETPOS)))
  const codes = typeof BYDAY === 'object' ? BYDAY : [weekly]
  return index ? { type: 'relativeMonthly', index, daysOfWeek: codes.map(dayName) } : {}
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
