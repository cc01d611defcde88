/** Prepares calendars for the lists of the settings: their titles, colours and order. */
import { Account } from './built-in-calendars.ts'
import { colorFormat } from './colors.ts'
import type { CalendarRecord } from './records.ts'

/** The built-in calendars that are listed first, in this order. */
const PLACED_TITLES: [account: string, title: string][] = [
  [Account.LOCAL, '个人'],
  [Account.WORK, '工作'],
  [Account.BIRTHDAY, '生日'],
  [Account.ANNIVERSARY, '纪念日'],
  [Account.COUNTDOWN, '倒数日'],
  [Account.NOTES, '笔记'],
]
const TITLES = new Map<string | undefined, string>([...PLACED_TITLES, [Account.ASSISTANT, 'Mirl']])

export interface ListedCalendar extends CalendarRecord {
  title: string
  index: number
  /** A CSS colour. */
  colorValue: string
}

/** @public */
export const calTitleFormat = (accountName: string | undefined) => TITLES.get(accountName) ?? ''

/** Adds the three fields to the given records. The built-in calendars come first, then all others by name. */
export function formatCalType(calendars: CalendarRecord[], keepsOrder = false): ListedCalendar[] {
  const listed = calendars.map((calendar, position) => {
    const place = PLACED_TITLES.findIndex(([account]) => account === calendar.accountName)
    return Object.assign(calendar, {
      title: calTitleFormat(calendar.accountName) || (calendar.displayName ?? ''),
      index: place >= 0 ? place : PLACED_TITLES.length + position,
      colorValue: colorFormat(calendar.color) || String(calendar.color),
    })
  })
  const builtIn = listed.filter(({ index }) => index < PLACED_TITLES.length)
  const others = listed.filter(({ index }) => index >= PLACED_TITLES.length)
  return [...(keepsOrder ? builtIn : builtIn.sort((a, b) => a.index - b.index)), ...others.sort(byName)]
}

function byName({ displayName: a = '' }: CalendarRecord, { displayName: b = '' }: CalendarRecord): number {
  return a < b ? -1 : Number(a > b)
}
