/** Reads and writes dates by the patterns that screens hand to the pickers, such as "yyyy-MM-dd HH:mm". */
import dayjs from 'dayjs'
import customParseFormat from 'dayjs/plugin/customParseFormat'

dayjs.extend(customParseFormat)

/** What a screen may bind to a picker. */
export type BoundValue = Date | number | string | null | undefined

/** Says that a bound value is a number of milliseconds. */
const TIMESTAMP = 'timestamp'

/** The bound value as a date; undefined when there is none or it can't be parsed. */
export function readValue(value: BoundValue, valueFormat?: string): Date | undefined {
  if (value === null || value === undefined || value === '') return undefined
  if (value instanceof Date) return valid(new Date(value))
  if (valueFormat === TIMESTAMP) return valid(new Date(Number(value)))
  return valueFormat ? parseDate(String(value), valueFormat) : valid(dayjs(value).toDate())
}

export function writeValue(date: Date, valueFormat?: string): Date | number | string {
  if (!valueFormat) return date
  return valueFormat === TIMESTAMP ? date.getTime() : formatDate(date, valueFormat)
}

export function formatDate(date: Date, pattern: string): string {
  return dayjs(date).format(toDayjs(pattern))
}

/** "MM-dd" of "MM-dd HH:mm". */
export function datePart(pattern: string): string {
  return pattern.match(/[yMd](.*[yMd])?/)?.[0] ?? ''
}

/** "HH:mm" of "MM-dd HH:mm". */
export function timePart(pattern: string): string {
  return pattern.match(/[Hhms](.*[HhmsaA])?/)?.[0] ?? ''
}

/** Parses a text by its pattern; undefined when it is no date. A pattern without a year uses the given one. */
export function parseDate(text: string, pattern: string, year?: number): Date | undefined {
  const lacksYear = year !== undefined && !pattern.includes('y')
  const fullPattern = toLenient(toDayjs(lacksYear ? `yyyy ${pattern}` : pattern))
  const fullText = lacksYear ? `${year} ${text}` : text
  const parsed = dayjs(fullText, fullPattern)
  // The library carries a 31st of June over into July.
  return parsed.isValid() && haveSameNumbers(parsed.format(fullPattern), fullText) ? parsed.toDate() : undefined
}

function haveSameNumbers(one: string, other: string): boolean {
  const numbers = (text: string) => String(text.match(/\d+/g)?.map(Number))
  return numbers(one) === numbers(other)
}

/** The screens write years and days in lower case; runs of three and more are the names of weekdays in both. */
function toDayjs(pattern: string): string {
  return pattern.replace(/y+|(?<!d)d{1,2}(?!d)/g, (token) => token.toUpperCase())
}

/** "MM" asks for two digits, "M" takes one or two. */
function toLenient(pattern: string): string {
  return pattern.replace(/(?<!M)MM(?!M)|(?<!D)DD(?!D)|HH|hh|mm|ss/g, ([letter]) => letter!)
}

const valid = (date: Date) => (Number.isNaN(date.getTime()) ? undefined : date)
