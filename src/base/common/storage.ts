/**
 * `Storage`: the program's one key-value store, the same for the main process and every page. Reads answer at once.
 * Each side puts its own backend under it before anything reads: the store file, a page's live copy of it, or the
 * browser's local storage in the web build.
 */
import type { ProgramValues } from './stored-values'

export interface StorageBackend {
  getItem(key: string): unknown
  setItem(key: string, value: unknown): void
  removeItem(key: string): void
  has(key: string): boolean
  clear(): void
}

let backend: StorageBackend = memoryBackend()

export function setStorageBackend(other: StorageBackend) {
  backend = other
}

/** Every key with the type of its value. Features add their own keys, beside the code that writes them. */
export interface StoredValues extends ProgramValues {}

export type StorageKey = keyof StoredValues

/** The keys whose values are of this type. */
export type KeyHolding<T> = { [K in StorageKey]: StoredValues[K] extends T ? K : never }[StorageKey]

export const Storage = {
  getItem<K extends StorageKey>(key: K): StoredValues[K] | undefined {
    return backend.getItem(key) as StoredValues[K] | undefined
  },

  setItem<K extends StorageKey>(key: K, value: StoredValues[K] | undefined) {
    if (value !== undefined) backend.setItem(key, value)
  },

  removeItem(key: StorageKey) {
    backend.removeItem(key)
  },

  has(key: StorageKey): boolean {
    return backend.has(key)
  },

  clear() {
    backend.clear()
  },
}

/** Keeps values in memory only. Tests use it, and it is the default until a real backend is set. */
export function memoryBackend(values: Record<string, unknown> = {}): StorageBackend {
  const held = new Map(Object.entries(values))
  return {
    getItem: (key) => structuredClone(held.get(key)),
    setItem: (key, value) => void held.set(key, structuredClone(value)),
    removeItem: (key) => void held.delete(key),
    has: (key) => held.has(key),
    clear: () => held.clear(),
  }
}

/** One change, sent between processes. Without `text` the key was removed; without `key` the store was cleared. */
export interface StorageChange {
  key?: string
  /** The value's JSON text. */
  text?: string
}

declare module '@/platform/common/channels' {
  interface ToMain {
    /** A page numbers its changes from 1. */
    storageChange: (change: StorageChange, number: number) => void
  }
  interface ToPage {
    /** `applied` is the number of the page's own last change that was stored before this one. */
    storageChanged: (change: StorageChange, applied: number) => void
  }
  interface Lookups {
    /** Every key with its value's JSON text. */
    'storage/all': () => Record<string, string>
  }
}

/** As `Storage.setItem`, but an empty key stores nothing. */
export function updateStorageByKey<K extends StorageKey>(key: K | '', value: StoredValues[K]) {
  if (key) Storage.setItem(key, value)
}
