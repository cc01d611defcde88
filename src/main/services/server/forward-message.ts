/** Passes on what programs post to "/forwardMessage". Main-process features may listen here by event name. */
type Listener = (...args: unknown[]) => void

export class forwardMessage {
  private static instance?: forwardMessage
  private readonly listeners = new Map<string, readonly Listener[]>()

  static getInstance() {
    return (this.instance ??= new this())
  }

  /** Listens until the returned function is called. */
  on(event: string, listener: Listener): () => void {
    this.listeners.set(event, [...(this.listeners.get(event) ?? []), listener])
    return () => this.off(event, listener)
  }

  /** @public */
  once(event: string, listener: Listener): () => void {
    const stop = this.on(event, (first) => {
      listener(first)
      stop()
    })
    return stop
  }

  off(event: string, listener: Listener) {
    const listeners = this.listeners.get(event) ?? []
    const at = listeners.indexOf(listener)
    if (at >= 0) this.listeners.set(event, listeners.toSpliced(at, 1))
  }

  /** @public */
  clear() {
    this.listeners.clear()
  }

  dispatch(event: string, ...args: unknown[]) {
    for (const listener of this.listeners.get(event) ?? []) listener(...args)
  }
}
