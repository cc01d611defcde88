/**
 * Copies data on its way into a store and out of it, so that no two owners change the same record. Whatever has a life
 * of its own (sockets, devices, other class instances, functions) stays the same object, and Vue leaves it alone.
 */
import { markRaw, toRaw } from 'vue'

export function deepCopy<T>(value: T): T {
  return copy(value, new Map()) as T
}

/** `copies` holds the objects copied so far, so that a circular reference ends. */
function copy(value: unknown, copies: Map<object, unknown>): unknown {
  if (typeof value !== 'object' || value === null) return value
  const source = toRaw(value)
  if (copies.has(source)) return copies.get(source)
  if (Array.isArray(source)) {
    const list: unknown[] = []
    copies.set(source, list)
    for (const each of source) list.push(copy(each, copies))
    return list
  }
  if (source instanceof Date) return new Date(source)
  if (!isPlainRecord(source)) return markRaw(source)
  const record: Record<string, unknown> = {}
  copies.set(source, record)
  for (const [key, each] of Object.entries(source)) record[key] = copy(each, copies)
  return record
}

function isPlainRecord(value: object): boolean {
  const prototype = Object.getPrototypeOf(value)
  return prototype === null || Object.getPrototypeOf(prototype) === null
}
