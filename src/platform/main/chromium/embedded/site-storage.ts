/**
 * Keeps what an embedded site stores off the disk, where it would outlive the sign-out. Both of its storages lie in the
 * frame's session storage, which the browser holds in memory, under names that only this view uses. What it can only
 * keep on the disk is missing, as in a browser that forbids it.
 */
export const storageScript = (view: string) => `(${installStorage})(${JSON.stringify(view)})`

// This function is sent to the page as text: it may use nothing from outside itself.
function installStorage(view: string) {
  const page = globalThis as any
  for (const name of ['indexedDB', 'caches', 'cookieStore']) delete page[name]
  delete page.Navigator.prototype.serviceWorker
  delete page.Navigator.prototype.storageBuckets
  delete page.StorageManager?.prototype.getDirectory

  let held: any
  try {
    held = page.sessionStorage
  } catch {
    // A sandboxed frame has no storage at all.
    return
  }

  function storageNamed(kind: string) {
    const prefix = `${view}/${kind}/`
    const names = () =>
      Object.keys(held).flatMap((name) => (name.startsWith(prefix) ? [name.slice(prefix.length)] : []))
    const methods: Record<string, unknown> = {
      __proto__: page.Storage.prototype,
      getItem: (name: string) => held.getItem(prefix + name),
      setItem: (name: string, value: unknown) => held.setItem(prefix + name, value),
      removeItem: (name: string) => held.removeItem(prefix + name),
      clear: () => names().forEach((name) => held.removeItem(prefix + name)),
      key: (index: number) => names()[index] ?? null,
    }
    const read = (name: string | symbol) =>
      typeof name === 'string' ? (held.getItem(prefix + name) ?? undefined) : undefined
    return new Proxy(methods, {
      get: (_, name) => (name === 'length' ? names().length : name in methods ? methods[name as string] : read(name)),
      set: (_, name, value) => (held.setItem(prefix + String(name), value), true),
      has: (_, name) => name in methods || read(name) !== undefined,
      deleteProperty: (_, name) => (held.removeItem(prefix + String(name)), true),
      ownKeys: names,
      getOwnPropertyDescriptor: (_, name) => {
        const value = read(name)
        return value === undefined ? undefined : { value, writable: true, enumerable: true, configurable: true }
      },
    })
  }

  for (const kind of ['localStorage', 'sessionStorage']) {
    const storage = storageNamed(kind)
    Object.defineProperty(page, kind, { configurable: true, enumerable: true, get: () => storage })
  }
}
