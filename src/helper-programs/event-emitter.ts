/** `AppEventEmitter`: listeners by event name, called in the order in which they came. */
type Listener = (...args: never[]) => unknown

export class AppEventEmitter {
  private readonly listeners = new Map<string, readonly Listener[]>()

  /** Listens until the returned function is called. */
  on(name: string, listener: Listener): () => void {
    this.listeners.set(name, [...(this.listeners.get(name) ?? []), listener])
    return () => this.off(name, listener)
  }

  once(name: string, listener: Listener): () => void {
    const stop = this.on(name, (...args) => {
      // Removed first: the listener may raise the event again.
      stop()
      listener(...args)
    })
    return stop
  }

  /** Calls the current listeners. Listeners added or removed during the calls take effect next time. */
  emit(name: string, ...args: unknown[]) {
    for (const listener of this.listeners.get(name) ?? []) listener(...(args as never[]))
  }

  off(name: string, listener: Listener) {
    const left = this.listeners.get(name)?.filter((each) => each !== listener)
    if (left?.length) this.listeners.set(name, left)
    else this.listeners.delete(name)
  }

  removeAllListeners(name: string) {
    this.listeners.delete(name)
  }
}
