/** Between recurrence rules ("FREQ=WEEKLY;BYDAY=MO") and the recurrence records of Microsoft Graph. */
import { WEEKSTRARR } from '../../common/recurrence/rule.ts'
import { ruleStrToObj, type DisplayRule } from '../../common/recurrence/rule-text.ts'
import { basicForm, utcDate, wallTime } from './wall-time.ts'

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
}

export interface GraphRecurrence {
  pattern: Pattern
  range: Range
}

const DAY_NAMES = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']
const ORDINALS: Record<string, number | undefined> = { last: -1, first: 1, second: 2, third: 3, fourth: 4 }
/** Graph moves this day back to the last one of a shorter month. */
const LAST_DAY = 31

const dayName = (code = '') => DAY_NAMES[WEEKSTRARR.indexOf(code)]!

/** A rule that Graph can't express gets no type, and Graph refuses it. */
export function reverseFormatRule(text: string, start: number): GraphRecurrence {
  const rule = ruleStrToObj(text)
  const { COUNT, UNTIL } = rule
  const range: Range = { startDate: utcDate(start), type: 'noEnd' }
  if (COUNT) Object.assign(range, { type: 'numbered', numberOfOccurrences: COUNT })
  else if (UNTIL)
    Object.assign(range, { type: 'endDate', endDate: UNTIL.replace(/^(\d{4})(\d\d)(\d\d).*/, '$1-$2-$3') })
  return { pattern: { interval: rule.INTERVAL, ...patternOf(rule, new Date(start)) }, range }
}

function patternOf({ FREQ, BYDAY, BYMONTHDAY, num, weekly }: DisplayRule, start: Date): Partial<Pattern> {
  if (FREQ === 'DAILY') return { type: 'daily' }
  if (FREQ === 'YEARLY')
    return { type: 'absoluteYearly', month: start.getUTCMonth() + 1, dayOfMonth: start.getUTCDate() }
  if (FREQ === 'WEEKLY' && typeof BYDAY !== 'string') {
    const codes = BYDAY ?? [WEEKSTRARR[start.getUTCDay()]]
    return { type: 'weekly', firstDayOfWeek: 'sunday', daysOfWeek: codes.map((code) => dayName(code)) }
  }
  if (FREQ !== 'MONTHLY') return {}
  if (BYMONTHDAY) return { type: 'absoluteMonthly', dayOfMonth: BYMONTHDAY[0] === -1 ? LAST_DAY : BYMONTHDAY[0] }
  const index = num && Object.keys(ORDINALS).find((name) => ORDINALS[name] === num)
  return index ? { type: 'relativeMonthly', index, daysOfWeek: [dayName(weekly)] } : {}
}

/** `start` is the series' own, and gives UNTIL its time of day. */
export function formatRule({ pattern, range }: GraphRecurrence, start?: number): string {
  // "The second Sunday of May" is every twelfth month's second Sunday, which the expansion can follow.
  const interval = pattern.interval * (pattern.type === 'relativeYearly' ? 12 : 1)
  const parts = [`FREQ=${frequencyOf(pattern)}`]
  if (interval > 1) parts.push(`INTERVAL=${interval}`)
  if (range.type === 'numbered') parts.push(`COUNT=${range.numberOfOccurrences}`)
  if (range.type === 'endDate') parts.push(`UNTIL=${basicForm(range.endDate)}T${untilTime(range, start)}00Z`)
  return parts.join(';')
}

function frequencyOf({ type, daysOfWeek = [], index = '', dayOfMonth }: Pattern): string {
  const weekdays = (ordinal: number | string = '') =>
    daysOfWeek.length ? `;BYDAY=${daysOfWeek.map((day) => ordinal + day.slice(0, 2).toUpperCase()).join()}` : ''
  switch (type) {
    case 'daily':
      return 'DAILY'
    case 'weekly':
      return `WEEKLY${weekdays()}`
    case 'absoluteMonthly':
      return `MONTHLY;BYMONTHDAY=${dayOfMonth === LAST_DAY ? -1 : dayOfMonth}`
    case 'relativeMonthly':
    case 'relativeYearly':
      return `MONTHLY${weekdays(ORDINALS[index])}`
    default:
      return type === 'absoluteYearly' ? 'YEARLY' : ''
  }
}

/** The range's dates are local ones. A morning in the east is the day before in UTC, and is over by midnight. */
function untilTime({ startDate }: Range, start?: number): string {
  return start && utcDate(start) >= startDate ? basicForm(wallTime(start, 'UTC')).slice(9, 13) : '0000'
}
