/**
 * `Storage`: the program's one key-value store, the same for the main process and every page. Reads answer at once.
 * Each side puts its own backend under it before anything reads: the store file, a page's live copy of it, or the
 * browser's local storage in the web build.
 */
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

/** What is stored under the keys that have a fixed form. Modules add their own. */
export interface StoredValues {}

type ValueOf<K extends string> = K extends keyof StoredValues ? StoredValues[K] | undefined : unknown

/** The stored value, or `undefined`. For a key without a fixed form the caller names the type that it stored. */
function getItem<K extends keyof StoredValues>(key: K): StoredValues[K] | undefined
function getItem<T = unknown>(key: string): T | undefined
function getItem(key: string): unknown {
  return backend.getItem(key)
}

export const Storage = {
  getItem,

  setItem<K extends string>(key: K, value: ValueOf<K>) {
    if (value !== undefined) backend.setItem(key, value)
  },

  removeItem(key: string) {
    backend.removeItem(key)
  },

  has(key: string): boolean {
    return backend.has(key)
  },

  clear() {
    backend.clear()
  },
}

/** Keeps values for the life of the process only: what tests use, and what answers before a backend is there. */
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

/** One change on its way between the processes: a key without text was removed, no key at all means everything. */
export interface StorageChange {
  key?: string
  /** The value's JSON text. */
  text?: string
}

declare module '@/platform/common/channels' {
  interface ToMain {
    storageChange: (change: StorageChange) => void
  }
  interface ToPage {
    storageChanged: (change: StorageChange) => void
  }
  interface Lookups {
    /** Every key with its value's JSON text. */
    'storage/all': () => Record<string, string>
  }
}
