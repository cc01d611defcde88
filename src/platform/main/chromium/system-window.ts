/** The system's window around a page: its place and state are told and asked through the browser, in order. */
import type { Protocol } from 'devtools-protocol'
import { setTimeout as wait } from 'node:timers/promises'
import type { DevtoolsSession } from './devtools-pipe'

/** The system needs a moment to minimise a window and to bring it back. Until then it takes no new place. */
const SETTLE_MS = 100

export class SystemWindow {
  private lastChange: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly browser: DevtoolsSession,
    private readonly windowId: number,
  ) {}

  tell(bounds: Protocol.Browser.Bounds) {
    this.lastChange = this.lastChange
      .then(() => this.browser.send('Browser.setWindowBounds', { windowId: this.windowId, bounds }))
      .then(() => bounds.windowState && wait(SETTLE_MS))
      .catch((error) => globalThis.__log?.info(`[window]bounds were refused: ${error}`))
  }

  async ask(): Promise<Protocol.Browser.Bounds> {
    await this.lastChange
    return (await this.browser.send('Browser.getWindowBounds', { windowId: this.windowId })).bounds
  }
}
