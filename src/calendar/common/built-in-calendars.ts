/** The calendars that every account has, and the rules for calendars that carry their names. */
import type { CalendarFacts } from './records.ts'

/** Built-in calendars are told apart by their `accountName`. */
export const Account = {
  LOCAL: 'Local account',
  WORK: 'quor Default',
  BIRTHDAY: 'Birthday',
  ANNIVERSARY: 'Quor Anniversary',
  COUNTDOWN: 'Quor Days Matter',
  /** Every calendar that the user has added. */
  CUSTOM: 'Quor custom',
  /** The reminders of notes and to-dos. */
  NOTES: 'veveruri',
  ASSISTANT: 'Assistant',
} as const

/** Each default calendar's account and display name, in the order in which they are listed. */
const DISPLAY_NAMES = new Map<string | undefined, string>([
  [Account.LOCAL, 'Local calendar'],
  [Account.WORK, 'quor work'],
  [Account.BIRTHDAY, 'Birthday'],
  [Account.ANNIVERSARY, 'Quor Anniversary'],
  [Account.COUNTDOWN, 'Quor Days Matter'],
])
const BASE_NAMES: (string | undefined)[] = [...DISPLAY_NAMES.values()]

export const isBaseDisplayName = (name: string | undefined) => BASE_NAMES.includes(name)

/** 1 to 5 for the default calendars, 6 for all others. */
export const rankOfName = (name: string | undefined) => BASE_NAMES.indexOf(name) + 1 || BASE_NAMES.length + 1

export const isCountdown = ({ accountName }: CalendarFacts) => accountName === Account.COUNTDOWN

/** The display name and the account don't belong together. */
export function isDirtyDisplayName({ accountName, displayName }: CalendarFacts): boolean {
  if (accountName === Account.CUSTOM) return isBaseDisplayName(displayName)
  return DISPLAY_NAMES.has(accountName) && DISPLAY_NAMES.get(accountName) !== displayName
}

/** The default calendars, each name once, and then all others. Two devices may each have uploaded the defaults. */
export function filterDisplayName<T extends CalendarFacts>(calendars: readonly T[]): T[] {
  const base = calendars.filter((calendar) => isBaseDisplayName(calendar.displayName))
  return [
    ...base.filter((calendar) => calendar === base.find((first) => first.displayName === calendar.displayName)),
    ...calendars.filter((calendar) => !isBaseDisplayName(calendar.displayName)),
  ]
}

export function displayNameFormat(name: string | undefined) {
  if (name === 'Birthday') return 'birthday'
  if (name === 'Quor Anniversary') return 'anniversary'
  return name === 'Quor Days Matter' ? 'daysMatter' : 'common'
}
