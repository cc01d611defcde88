/** Lays objects over each other, field by field at every depth. A list replaces the list below it. */
import { isJsonObject } from '@/base/common/json'
import type { Fields } from './records'

export function deepMerge<T extends object>(base: T, ...layers: (object | undefined)[]): T {
  const merged = new Map<string, unknown>()
  for (const [key, value] of [base, ...layers].flatMap((layer) => Object.entries(layer ?? {}))) {
    if (value === undefined) continue
    const below = merged.get(key)
    merged.set(key, isJsonObject(value) && isJsonObject(below) ? deepMerge<Fields>(below, value) : value)
  }
  return Object.fromEntries(merged) as T
}
