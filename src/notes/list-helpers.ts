/** Orders and small tools for lists of records. The sorts are stable and change the given list. */
import type { Note } from './common/records'

type NumericField<T> = { [K in keyof T]-?: NonNullable<T[K]> extends number ? K : never }[keyof T]

export function orderBySpecifyProp<T>(list: T[], field: NumericField<T>, direction?: string): T[] {
  const sign = direction === 'ascending' ? 1 : -1
  return list.sort((a, b) => sign * (Number(a[field]) - Number(b[field])))
}

/** @public */
export const orderBySpecifyPropNoteBook = orderBySpecifyProp

/** By the later of pinning and last change, newest first. */
export function orderByMaxSUT<T extends Note>(notes: T[]): T[] {
  const time = (note: T) => Math.max(note.stickTopTime ?? 0, note.updateTime ?? 0)
  return notes.sort((a, b) => time(b) - time(a))
}

/** By the given order of `clientType`s, where one that isn't listed comes first; then oldest first. */
export function orderBySpecifyValues<T extends { clientType?: string; createTime?: number }>(
  list: T[],
  order: string[],
) {
  const rank = (item: T) => order.indexOf(item.clientType ?? '')
  return list.sort((a, b) => rank(a) - rank(b) || (a.createTime ?? 0) - (b.createTime ?? 0))
}

/** The first number from 0 up that the ascending list lacks. */
export function findContinouseNumberArray(numbers: number[]): { isContinouse: boolean; target: number } {
  if (numbers[0] !== 0) return { isContinouse: true, target: 0 }
  const last = numbers.findIndex((number, at) => numbers[at + 1] !== number + 1)
  return { isContinouse: last === numbers.length - 1, target: numbers[last]! + 1 }
}

export function excludeNilProp<T extends object>(record: T): T {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== null && value !== undefined)) as T
}

type Identified = { guid: string }

export const guidsOf = (records: readonly Identified[] = []) => records.map(({ guid }) => guid)

export const byGuid = <T extends Identified>(records: readonly T[] = []) =>
  new Map(records.map((record) => [record.guid, record]))

/** The first record of each guid. */
export function uniqueByGuid<T extends Identified>(records: readonly T[]): T[] {
  const seen = new Set<string>()
  return records.filter(({ guid }) => !seen.has(guid) && seen.add(guid))
}

export function without<T extends Identified>(records: readonly T[], guids: Iterable<string>): T[] {
  const gone = new Set(guids)
  return records.filter(({ guid }) => !gone.has(guid))
}
