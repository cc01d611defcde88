/** Reads a recurrence rule ("FREQ=WEEKLY;BYDAY=MO,WE") for its expansion. Rules come from phones and foreign servers. */
import { commonLog } from '../../../base/common/log.ts'

export const WEEKSTRARR: readonly string[] = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA']

export interface Rule {
  FREQ?: string
  /** At least 1. */
  INTERVAL: number
  BYDAY?: {
    /** The ordinal of the last item: 2 for "2TU", -1 for "-1FR", NaN without one. */
    which: number
    /** 0 is Sunday; ascending. */
    needRepeatDays: number[]
  }
  /** Ascending; -1 is the last day of the month. */
  BYMONTHDAY?: number[]
  /** At least 1. */
  COUNT?: number
  UNTIL?: number
}

const wholeNumber = (text = '') => parseInt(text, 10)
const ascending = (numbers: number[]) => [...new Set(numbers)].sort((a, b) => a - b)

/** Each "name=value" of the rule. */
export const ruleParts = (text: string): Record<string, string | undefined> =>
  Object.fromEntries(text.split(';').map((part) => part.split('=')))

export function intervalOf(text?: string): number {
  return Math.min(Math.max(wholeNumber(text) || 1, 1), Number.MAX_SAFE_INTEGER)
}

/** Parts that the expansion doesn't use stay strings. Undefined for a rule that is no string. */
export function ruleFormat(text: unknown): Rule | undefined {
  if (typeof text !== 'string') {
    commonLog('[calendar][util] Error formatting duplicate rule', 'error')
    return undefined
  }
  const { INTERVAL, BYDAY, BYMONTHDAY, COUNT, UNTIL, ...others } = ruleParts(text)
  const rule: Rule = { ...others, INTERVAL: intervalOf(INTERVAL) }
  if (BYDAY) rule.BYDAY = weekdays(BYDAY.split(','))
  if (BYMONTHDAY) rule.BYMONTHDAY = ascending(BYMONTHDAY.split(',').map(wholeNumber).filter(isMonthDay))
  if (!Number.isNaN(wholeNumber(COUNT))) rule.COUNT = Math.max(wholeNumber(COUNT), 1)
  if (UNTIL) rule.UNTIL = utcInstant(UNTIL)
  return rule
}

const isMonthDay = (day: number) => day === -1 || (day >= 1 && day <= 31)

function weekdays(items: string[]): Rule['BYDAY'] {
  const days = items.map((item) => WEEKSTRARR.indexOf(item.replace(/^[+-]?\d+/, '')))
  return { which: wholeNumber(items.at(-1)), needRepeatDays: ascending(days.filter((day) => day >= 0)) }
}

/** "20240501T120000Z", or a date alone for its 00:00. */
function utcInstant(text: string): number | undefined {
  const [, year, month, day, hour = 0, minute = 0, second = 0] =
    /^(\d{4})(\d\d)(\d\d)(?:T(\d\d)(\d\d)(\d\d))?/.exec(text) ?? []
  return year ? Date.UTC(+year, Number(month) - 1, Number(day), +hour, +minute, +second) : undefined
}
