/** The texts of a row in the note list: its subtitle and dates. */
import dayjs from 'dayjs'

const SINGLE_LINE_LENGTH = 120
const FIRST_LINE_LENGTH = 30
/**
 * An end position in the whole text, not a length: the second line gets at most 118 - 30 = 88
 * characters.
 */
const BOTH_LINES_LENGTH = 118

/**
 * The texts are joined without a separator. In the two-line form `otherContent` is an empty string
 * when 30 characters or fewer exist; in the single-line form it is absent.
 */
export function getSubTitle(texts: string[], isSingleLine = false): { subTitle: string; otherContent?: string } {
  const text = texts.join('')
  if (isSingleLine) return { subTitle: text.slice(0, SINGLE_LINE_LENGTH) }
  return { subTitle: text.slice(0, FIRST_LINE_LENGTH), otherContent: text.slice(FIRST_LINE_LENGTH, BOTH_LINES_LENGTH) }
}

const dayFormat = (time: dayjs.Dayjs) => (time.isSame(dayjs(), 'year') ? 'M月D日' : 'YYYY年M月D日')

export function formatMonthDate(value: Date | number | string): string {
  const time = dayjs(value)
  return time.format(time.isSame(dayjs(), 'day') ? 'HH:mm' : dayFormat(time))
}

/**
 * The time may arrive as a string of digits, which dayjs would read as a written date, hence the
 * conversion to a number first. What is no number gives an empty text.
 */
export function formatMonthDateForConflictTime(milliseconds: number | string): string {
  const time = dayjs(Number(milliseconds))
  if (!time.isValid()) return ''
  return time.format(`${time.isSame(dayjs(), 'day') ? '今天' : dayFormat(time)} HH:mm`)
}

/** @public */
export const createFormatedTime = () => dayjs().format('YYYY-MM-DD HH:mm:ss')

const PICTOGRAPHS = String.raw`[\u{1F300}-\u{1F64F}\u{1F680}-\u{1F6FF}\u{1F900}-\u{1F9FF}]`
const FLAG = String.raw`[\u{1F1E6}-\u{1F1FF}]{1,2}`
/**
 * The closing U+20E3 is required, so ordinary digits in a text don't match.
 */
const KEYCAP = String.raw`[#*0-9]\uFE0F?\u20E3`
/** These also exist as plain symbols, so a variation selector may follow. */
const SYMBOLS = [
  String.raw`\u2600-\u27BF\u24C2\u{1F170}\u{1F171}\u{1F17E}\u{1F17F}\u{1F18E}\u{1F191}-\u{1F19A}`,
  String.raw`\u2194-\u2199\u21A9\u21AA\u2B05-\u2B07\u2B1B\u2B1C\u2B50\u2B55\u2934\u2935\u3030\u303D\u3297\u3299`,
  String.raw`\u{1F201}\u{1F202}\u{1F21A}\u{1F22F}\u{1F232}-\u{1F23A}\u{1F250}\u{1F251}`,
  String.raw`\u203C\u2049\u25AA\u25AB\u25B6\u25C0\u25FB-\u25FE\u00A9\u00AE\u2122\u2139\u{1F004}\u{1F0CF}`,
  String.raw`\u231A\u231B\u2328\u23CF\u23E9-\u23F3\u23F8-\u23FA`,
].join('')
const EMOJI = new RegExp(String.raw`${PICTOGRAPHS}|${FLAG}|${KEYCAP}|[${SYMBOLS}]\uFE0F?`, 'gu')

/**
 * Gives null, not an empty list, when there is no emoji.
 */
export const matchEmoji = (text: string) => text.match(EMOJI)
