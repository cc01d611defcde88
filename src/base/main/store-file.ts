/**
 * The store's file and its one writer, the main process. Each write replaces the whole file at once, so that a program
 * killed at any moment finds the earlier values again. Pages read a live copy and hand their changes over.
 */
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { open, rename } from 'node:fs/promises'
import { dirname } from 'node:path'
import { allWindows } from '@/platform/main/windows'
import { answerLookup, on } from '@/platform/main/channels'
import type { StorageBackend, StorageChange } from '../common/storage'
import { putAside } from './damaged-file'

/** Encrypts the values of certain keys in the file. */
export interface Seal {
  keys: string[]
  close(text: string): string
  open(sealed: string): string
}

export interface StoreFile extends StorageBackend {
  /** Completes when the file holds every value so far. */
  flush(): Promise<void>
  flushSync(): void
  /** Every key with its value's JSON text. */
  all(): Record<string, string>
  onChange(listener: (change: StorageChange) => void): void
}

interface Sealed {
  $sealed: string
}

/** A full disk may have room again soon. */
const RETRY_MS = 5000

/** Opens the store. A file that can't be read is put aside under another name, and the store begins empty. */
export function openStoreFile(path: string, seal: Seal, retryMs = RETRY_MS): StoreFile {
  // Values are kept as JSON, so that each reader gets its own copy.
  const texts = new Map(
    Object.entries(readStore(path)).map(([key, value]) => [key, JSON.stringify(unseal(value, seal))]),
  )
  const listeners: ((change: StorageChange) => void)[] = []
  let isDirty = false
  let writing: Promise<void> | undefined
  let retry: NodeJS.Timeout | undefined
  let hasFailed = false

  const content = () => {
    const pairs = [...texts].map(([key, text]) => {
      const value = seal.keys.includes(key) ? JSON.stringify({ $sealed: seal.close(text) } satisfies Sealed) : text
      return `${JSON.stringify(key)}:${value}`
    })
    return `{${pairs.join(',\n')}}`
  }

  async function write() {
    // Changes made in the same tick are written together.
    await new Promise((resolve) => setImmediate(resolve))
    while (isDirty) {
      isDirty = false
      const next = `${path}.next`
      try {
        const file = await open(next, 'w', 0o600)
        try {
          await file.writeFile(content())
          await file.sync()
        } finally {
          await file.close()
        }
        await rename(next, path)
        hasFailed = false
      } catch (error) {
        isDirty = true
        // Once until it works again: the log lies on the same disk.
        if (!hasFailed) reportFailure(error)
        hasFailed = true
        clearTimeout(retry)
        retry = setTimeout(() => (writing ??= write()), retryMs).unref()
        break
      }
    }
    writing = undefined
  }

  function changed(change: StorageChange) {
    isDirty = true
    writing ??= write()
    for (const listener of listeners) listener(change)
  }

  return {
    getItem(key) {
      const text = texts.get(key)
      return text === undefined ? undefined : JSON.parse(text)
    },
    setItem(key, value) {
      const text = JSON.stringify(value)
      if (text === undefined || text === texts.get(key)) return
      texts.set(key, text)
      changed({ key, text })
    },
    removeItem(key) {
      if (texts.delete(key)) changed({ key })
    },
    has: (key) => texts.has(key),
    clear() {
      texts.clear()
      changed({})
    },
    async flush() {
      if (isDirty) writing ??= write()
      await writing
    },
    flushSync() {
      if (!isDirty && !writing) return
      isDirty = false
      try {
        writeFileSync(`${path}.last`, content(), { mode: 0o600 })
        renameSync(`${path}.last`, path)
      } catch (error) {
        reportFailure(error)
      }
    },
    all: () => Object.fromEntries(texts),
    onChange: (listener) => void listeners.push(listener),
  }
}

function reportFailure(error: unknown) {
  const message = `The settings could not be saved: ${(error as Error).message}`
  console.error(message)
  globalThis.__log?.error(message)
}

function readStore(path: string): Record<string, unknown> {
  mkdirSync(dirname(path), { recursive: true })
  if (!existsSync(path)) return {}
  try {
    const store: unknown = JSON.parse(readFileSync(path, 'utf8'))
    if (typeof store === 'object' && store !== null && !Array.isArray(store)) return store as Record<string, unknown>
    throw new Error('no record')
  } catch (error) {
    putAside(path, error)
    return {}
  }
}

/** An earlier version may have stored the value unencrypted. */
function unseal(value: unknown, seal: Seal): unknown {
  const sealed = (value as Sealed | null)?.$sealed
  if (typeof sealed !== 'string') return value
  try {
    return JSON.parse(seal.open(sealed))
  } catch {
    // Encrypted by another user or on another computer, so it can't be read here.
    return null
  }
}

/** Gives pages a snapshot of the store, sends them every change, and applies theirs. */
export function shareStore(store: StoreFile) {
  let changedBy: number | undefined
  /** By window: the document that showed when the page read the store, and the number of the page's last change. */
  const readers = new Map<number, { documentId: number; applied: number }>()
  answerLookup('storage/all', ({ id, documentId }) => {
    readers.set(id, { documentId, applied: 0 })
    return store.all()
  })
  on('storageChange', ({ id }, { key, text }, number) => {
    const reader = readers.get(id)
    if (reader) reader.applied = number
    changedBy = id
    if (key === undefined) store.clear()
    else if (text === undefined) store.removeItem(key)
    else store.setItem(key, JSON.parse(text))
    changedBy = undefined
  })
  store.onChange((change) => {
    for (const { id, page } of allWindows()) {
      const reader = readers.get(id)
      // A page that hasn't read the store yet would get this change late, and let it overwrite a newer one.
      const hasRead = reader?.documentId === page.documentId
      if (hasRead && id !== changedBy) page.send('storageChanged', change, reader.applied)
    }
  })
}
