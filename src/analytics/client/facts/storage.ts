/** The client's items in the browser's storage. Storage that is missing or fails reads as empty. */
const TWO_YEARS_SECONDS = 63_072_000

const expiryKey = (key: string) => `${key}.expires`

function attempt<T>(work: () => T): T | undefined {
  try {
    return work()
  } catch {
    return undefined
  }
}

/** When an item expires or has expired, in ms since the epoch. */
export function storedExpiry(key: string): number | undefined {
  const text = attempt(() => localStorage.getItem(expiryKey(key)))
  return text ? Number(text) : undefined
}

export function getLocalStorage(key: string): string | undefined {
  return attempt(() => {
    if ((storedExpiry(key) ?? Infinity) > Date.now()) return localStorage.getItem(key) ?? undefined
    localStorage.removeItem(key)
    localStorage.removeItem(expiryKey(key))
    return undefined
  })
}

/** The ms that an item has left. */
export function getLocalStorageKeyExpires(key: string): number | undefined {
  const left = (storedExpiry(key) ?? 0) - Date.now()
  if (left > 0) return left
  attempt(() => localStorage.removeItem(expiryKey(key)))
  return undefined
}

export function setLocalStorage(key: string, value: unknown, seconds = TWO_YEARS_SECONDS): boolean {
  const write = () => {
    localStorage.setItem(expiryKey(key), String(Date.now() + seconds * 1000))
    localStorage.setItem(key, typeof value === 'string' ? value : JSON.stringify(value))
    return true
  }
  return attempt(write) ?? false
}

const inMemory = new Map<string, string>()

export const sessionStorage = {
  getItem: (key: string) => inMemory.get(key) ?? attempt(() => window.sessionStorage.getItem(key)),

  setItem(key: string, value: string) {
    try {
      window.sessionStorage.setItem(key, value)
      inMemory.delete(key)
    } catch {
      inMemory.set(key, value)
    }
  },
}
