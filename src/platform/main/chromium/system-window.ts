/** The system's window around a page. Its position and state are set and read through the browser, one call at a time. */
import type { Protocol } from 'devtools-protocol'
import { setTimeout as wait } from 'node:timers/promises'
import type { DevtoolsSession } from './devtools-pipe'

/** The system needs a moment to minimise a window and to bring it back. Until then it takes no new place. */
const SETTLE_MS = 100
/**
 * A busy system gets this long to minimise a window, which would seem to have been brought back meanwhile. Some window
 * managers never do it.
 */
const MINIMISE_MS = 3000

export class SystemWindow {
  private lastChange: Promise<unknown> = Promise.resolve()
  private wantedState: Protocol.Browser.WindowState | undefined

  constructor(
    private readonly browser: DevtoolsSession,
    private readonly windowId: number,
  ) {}

  tell(bounds: Protocol.Browser.Bounds) {
    this.wantedState = bounds.windowState ?? this.wantedState
    this.inTurn(async () => {
      await this.browser.send('Browser.setWindowBounds', { windowId: this.windowId, bounds })
      if (bounds.windowState) await wait(SETTLE_MS)
      if (bounds.windowState !== 'minimized') return
      for (let rest = MINIMISE_MS; rest > 0 && this.wantedState === 'minimized'; rest -= SETTLE_MS) {
        if ((await this.read()).windowState === 'minimized') return
        await wait(SETTLE_MS)
      }
    })
  }

  private async read(): Promise<Protocol.Browser.Bounds> {
    return (await this.browser.send('Browser.getWindowBounds', { windowId: this.windowId })).bounds
  }

  /** Runs after all changes that were asked for before. */
  inTurn(change: () => Promise<unknown>) {
    this.lastChange = this.lastChange
      .then(change)
      .catch((error) => globalThis.__log?.info(`[window]a change was refused: ${error}`))
  }

  /** Reads the window's bounds after all queued changes, including those queued while waiting. */
  async ask(): Promise<Protocol.Browser.Bounds> {
    for (;;) {
      const { lastChange } = this
      await lastChange
      const bounds = await this.read()
      if (lastChange === this.lastChange) return bounds
    }
  }
}
