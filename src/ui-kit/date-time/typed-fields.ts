/**
 * The rules for typing a date and a time into the five fields of the date-time picker: what a keystroke makes of a
 * field's text, and which moment the five texts name.
 */
import { twoDigits } from '@/base/common/number-texts'
import { t } from '@/base/texts'
import { FIRST_YEAR, LAST_YEAR } from './calendars'
import type { FieldName } from './date-names'

export type FieldTexts = Record<FieldName, string>

export const DATE_FIELDS = ['year', 'month', 'date'] as const
export const TIME_FIELDS = ['hour', 'minute'] as const

export const tooLate = () => t('home.latest-year', LAST_YEAR)
export const tooEarly = () => t('home.earliest-year', FIRST_YEAR)

const YEAR_LENGTH = 4

/** What becomes of a field after a keystroke. */
export interface Typed {
  text: string
  /** The five fields are to be read as the new moment. */
  setsDate: boolean
  /** The whole text is to be selected, so that the next keystroke replaces it. */
  selects: boolean
  /** Why the text was refused. */
  refusal?: string
}

/** The texts of a moment. The edited field keeps its plain number, so that typing on isn't disturbed. */
export function dateObjectFormat(moment: Date, inputKey?: FieldName): FieldTexts {
  const numbers = numbersOf(moment)
  const text = (field: FieldName) => (field === inputKey ? String(numbers[field]) : twoDigits(numbers[field]))
  return { year: text('year'), month: text('month'), date: text('date'), hour: text('hour'), minute: text('minute') }
}

export function readKeystroke(field: FieldName, texts: FieldTexts, picked: Date): Typed {
  const text = texts[field]
  const untouched = { text, setsDate: false, selects: false }
  if (text === '') return untouched
  if (!/^\d+$/.test(text)) return { text: dateObjectFormat(picked)[field], setsDate: false, selects: true }
  if (field !== 'year') return fitNumber(field, texts, picked)
  if (text.length < YEAR_LENGTH) return untouched
  const refusal = refuseYear(Number(text))
  return { text: refusal ? String(picked.getFullYear()) : text, setsDate: true, selects: true, refusal }
}

/** A number that is too large keeps its last digit: typing 1, then 3, into the month gives March. */
function fitNumber(field: Exclude<FieldName, 'year'>, texts: FieldTexts, picked: Date): Typed {
  let text = texts[field]
  if (Number(text) > largest(field, texts)) {
    text = text.slice(-1)
    if (text === '0' && (field === 'month' || field === 'date')) text = String(numbersOf(picked)[field])
  }
  return { text, setsDate: true, selects: text.length === 2 }
}

function largest(field: Exclude<FieldName, 'year'>, { year, month }: FieldTexts): number {
  if (field === 'month') return 12
  if (field === 'hour') return 23
  if (field === 'minute') return 59
  return new Date(Number(year), Number(month), 0).getDate()
}

function refuseYear(year: number): string | undefined {
  if (year > LAST_YEAR) return tooLate()
  return year < FIRST_YEAR ? tooEarly() : undefined
}

export const isShortYear = (text: string) => text.length < YEAR_LENGTH

/** An hour or a minute may be 0, the others not. */
export function isEmptyOrZero(field: FieldName, text: string): boolean {
  return text === '' || (Number(text) === 0 && field !== 'hour' && field !== 'minute')
}

/** The moment that the five fields name; undefined when it doesn't exist, such as a 31st of June. */
export function readMoment(texts: FieldTexts): Date | undefined {
  const { year, month, date, hour, minute } = texts
  const moment = new Date(Number(year), Number(month) - 1, Number(date), Number(hour), Number(minute))
  const numbers = numbersOf(moment)
  const isThatDay = DATE_FIELDS.every((field) => numbers[field] === Number(texts[field]))
  return isThatDay && hour !== '' && minute !== '' ? moment : undefined
}

function numbersOf(moment: Date): Record<FieldName, number> {
  return {
    year: moment.getFullYear(),
    month: moment.getMonth() + 1,
    date: moment.getDate(),
    hour: moment.getHours(),
    minute: moment.getMinutes(),
  }
}
