/**
 * Gives the web build's pages the functions that the oldest browsers it serves lack: Safari 17, and for idle callbacks
 * every Safari. They do what the program asks of them, not all that their standards say.
 */
export function addMissingFunctions() {
  window.requestIdleCallback ??= (run) => window.setTimeout(run, IDLE_MS)
  URL.parse ??= (address, base) => (URL.canParse(address, base) ? new URL(address, base) : null)
  Promise.withResolvers ??= withResolvers
  Map.groupBy ??= groupBy
  Object.groupBy ??= <K extends PropertyKey, T>(items: Iterable<T>, keyOf: (item: T, index: number) => K) =>
    Object.fromEntries(groupBy(items, keyOf)) as Record<K, T[]>
  AbortSignal.any ??= firstOf
  Element.prototype.checkVisibility ??= function isRendered(this: Element) {
    return this.getClientRects().length > 0
  }
}

/** Long enough for the first screen to show. */
const IDLE_MS = 200

function withResolvers<T>(): PromiseWithResolvers<T> {
  const settlers = {} as Omit<PromiseWithResolvers<T>, 'promise'>
  const promise = new Promise<T>((resolve, reject) => Object.assign(settlers, { resolve, reject }))
  return { promise, ...settlers }
}

function groupBy<K, T>(items: Iterable<T>, keyOf: (item: T, index: number) => K): Map<K, T[]> {
  const groups = new Map<K, T[]>()
  for (const [index, item] of [...items].entries()) {
    const key = keyOf(item, index)
    const group = groups.get(key)
    if (group) group.push(item)
    else groups.set(key, [item])
  }
  return groups
}

function firstOf(signals: AbortSignal[]): AbortSignal {
  const first = new AbortController()
  for (const signal of signals) {
    const abort = () => first.abort(signal.reason)
    if (signal.aborted) abort()
    signal.addEventListener('abort', abort, { signal: first.signal })
  }
  return first.signal
}
