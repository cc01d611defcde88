/** Calls back at an interval, and seldom while the page is hidden. */
import { eventBus } from '@/base/event-bus'

declare module '@/base/event-bus' {
  interface BusEvents {
    /** The page's lifecycle state has changed, as to or from "hidden". */
    statechange: (change: { oldState: string; newState: string }) => void
  }
}

const DEFAULT_MS = 5000
const HIDDEN_MS = 180_000

export class PollingTimer {
  running = false
  interval = DEFAULT_MS
  /** The interval to return to when the page shows again. */
  intervalBackUp = DEFAULT_MS
  callback?: () => unknown
  private pending?: ReturnType<typeof setTimeout>

  constructor() {
    eventBus.on('statechange', ({ oldState, newState }) => {
      if (newState === 'hidden') this.interval = HIDDEN_MS
      else if (oldState === 'hidden') {
        this.interval = this.intervalBackUp
        if (this.running) this.start()
      }
    })
  }

  /** What is left out stays as it was. */
  start(callback = this.callback, interval?: number, isImmediate = false) {
    clearTimeout(this.pending)
    this.running = true
    this.callback = callback
    if (interval) this.interval = this.intervalBackUp = interval
    if (isImmediate) this.execute()
    else this.pending = setTimeout(() => this.execute(), this.interval)
  }

  execute(timer: PollingTimer = this) {
    if (!timer.running) return
    timer.callback?.()
    timer.start()
  }

  stop() {
    this.running = false
  }

  /** @public */
  set_interval(interval: number) {
    this.start(undefined, interval)
  }
}
