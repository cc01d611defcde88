/**
 * Puts the page's backend under `Storage`: on the desktop a live copy of the main process's store, in the web build
 * the browser's local storage.
 */
import { lookUp, on, send } from '@/platform/channels'
import { AES } from './common/cipher'
import { setStorageBackend, type StorageBackend, type StorageChange } from './common/storage'

export function startLiveStorage() {
  const texts = new Map(Object.entries(lookUp('storage/all') ?? {}))
  let lastNumber = 0
  /** By key: the number of the page's last change. */
  const ownChanges = new Map<string, number>()
  const keysOf = ({ key }: StorageChange) => (key === undefined ? [...texts.keys()] : [key])
  const take = (key: string, text?: string) => (text === undefined ? texts.delete(key) : texts.set(key, text))
  const change = (change: StorageChange) => {
    lastNumber++
    for (const key of keysOf(change)) {
      ownChanges.set(key, lastNumber)
      take(key, change.text)
    }
    send('storageChange', change, lastNumber)
  }
  on('storageChanged', (change, applied) => {
    for (const key of keysOf(change)) {
      // A newer change of the page's own is still on its way, and will replace this one.
      if ((ownChanges.get(key) ?? 0) <= applied) take(key, change.text)
    }
  })
  setStorageBackend({
    getItem(key) {
      const text = texts.get(key)
      return text === undefined ? undefined : JSON.parse(text)
    },
    setItem(key, value) {
      const text = JSON.stringify(value)
      if (text !== texts.get(key)) change({ key, text })
    },
    removeItem: (key) => texts.has(key) && change({ key }),
    has: (key) => texts.has(key),
    clear: () => change({}),
  })
}

const ENCIPHERED = 'userInfo'

/** Values are stored as JSON; in the account record each value is encrypted separately. */
export function browserStorageBackend(storage: Storage = localStorage): StorageBackend {
  return {
    getItem(key) {
      try {
        const value: unknown = JSON.parse(storage.getItem(key) ?? 'null')
        return key === ENCIPHERED
          ? eachLeaf(value, (text) => (typeof text === 'string' ? AES.Decrypt(text) : {}))
          : value
      } catch (error) {
        return new Error(`参数异常:${error}`)
      }
    },
    setItem(key, value) {
      const kept = key === ENCIPHERED ? eachLeaf(value, (leaf) => AES.Encrypt(String(leaf))) : value
      try {
        storage.setItem(key, JSON.stringify(kept))
      } catch {
        // A full store keeps the earlier value.
      }
    },
    removeItem: (key) => storage.removeItem(key),
    has: (key) => storage.getItem(key) !== null,
    clear: () => storage.clear(),
  }
}

/** Arrays become objects with numeric keys and null becomes {}, as in the account records already stored. */
function eachLeaf(value: unknown, change: (leaf: unknown) => unknown): unknown {
  if (value === null) return {}
  if (typeof value !== 'object') return change(value)
  return Object.fromEntries(Object.entries(value).map(([key, inner]) => [key, eachLeaf(inner, change)]))
}
