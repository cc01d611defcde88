/** Describes a recurrence rule in Chinese, such as 每周(周一、周三). The end of a series is never mentioned. */
import { intervalOf, ruleParts, WEEKSTRARR } from './rule.ts'

/** A rule as the event dialog shows it: only the first `BYDAY` item decides its form. */
export interface DisplayRule {
  FREQ?: string
  INTERVAL: number
  /** A list of weekday codes; the string as written when its first item has an ordinal. */
  BYDAY?: string | string[]
  BYMONTHDAY?: number[]
  COUNT?: string
  UNTIL?: string
  WKST?: string
  /** "BYDAY" is an ordinal `num` with the weekday `weekly`; the last day of the month is -1 with an empty weekday. */
  type?: 'BYDAY' | 'BYMONTHDAY'
  num?: number
  weekly?: string
}

/** The weekday choices of the event dialog. @public */
export const weeklyList: readonly { label: string; value: string }[] = [
  ...WEEKSTRARR.map((value, day) => ({ label: `周${'日一二三四五六'[day]}`, value })),
  { label: '工作日(周一至周五)', value: 'MO,TU,WE,TH,FR' },
  { label: '周末', value: 'SU,SA' },
  { label: '自然日', value: '' },
]

/** @public */
export const getWeekDate = (weekday: number) => WEEKSTRARR[weekday]

export function ruleStrToObj(text = ''): DisplayRule {
  const { INTERVAL, BYMONTHDAY, ...parts } = ruleParts(text)
  const rule: DisplayRule = { ...parts, INTERVAL: intervalOf(INTERVAL) }
  if (parts.BYDAY) {
    const items = parts.BYDAY.split(',')
    const ordinal = ordinalOf(items[0]!)
    return ordinal ? { ...rule, type: 'BYDAY', ...ordinal } : { ...rule, BYDAY: items }
  }
  if (!BYMONTHDAY) return rule
  rule.BYMONTHDAY = BYMONTHDAY.split(',').map((day) => parseInt(day, 10))
  const isLastDay = rule.BYMONTHDAY.length === 1 && rule.BYMONTHDAY[0] === -1
  return isLastDay ? { ...rule, type: 'BYDAY', weekly: '', num: -1 } : { ...rule, type: 'BYMONTHDAY' }
}

function ordinalOf(item: string): { num: number; weekly: string } | undefined {
  if (item.startsWith('-')) return { num: -1, weekly: item.slice(2, 4) }
  return item.length > 2 ? { num: Number(item[0]), weekly: item.slice(1, 3) } : undefined
}

const weekdayLabel = (code = '') => weeklyList.find(({ value }) => value === code)?.label ?? code

function ordinalLabel({ num = 0, weekly }: Pick<DisplayRule, 'num' | 'weekly'>): string {
  return (num === -1 ? '最后一个' : `第${'〇一二三四五六七八九'[num] ?? ''}个`) + weekdayLabel(weekly)
}

/** @public */
export function formatWeekly(items: readonly string[]): string[] {
  return items.map((item) => {
    const ordinal = ordinalOf(item)
    return ordinal ? ordinalLabel(ordinal) : weekdayLabel(item)
  })
}

export function formatRepeatRule(rule: Partial<DisplayRule>): string {
  const every = `每${(rule.INTERVAL ?? 1) > 1 ? rule.INTERVAL : ''}`
  const listed = (labels: string[] = []) => (labels.length ? `(${labels.join('、')})` : '')
  if (rule.FREQ === 'DAILY') return `${every}天`
  if (rule.FREQ === 'WEEKLY') {
    const items = typeof rule.BYDAY === 'string' ? rule.BYDAY.split(',') : (rule.BYDAY ?? [])
    return `${every}周${listed(formatWeekly(items))}`
  }
  if (rule.FREQ !== 'MONTHLY') return `${every}年`
  if (rule.type === 'BYMONTHDAY') return `${every}月${listed(rule.BYMONTHDAY?.map((day) => `${day}日`))}`
  return `${every}月${rule.type ? listed([ordinalLabel(rule)]) : ''}`
}
