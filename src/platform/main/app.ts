/** The application as a whole: how it is activated, asked to quit, and ended. */
import { spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { endStartedPrograms } from './commands'
import { allWindows, type CloseRequest } from './windows'

interface AppEvents {
  /** The user has opened the program while it is already running. */
  activate: []
  /** The program is asked to quit; a listener may hold that back. */
  'before-quit': [request: CloseRequest]
  /** The program is ending. Listeners clean up synchronously; nothing they start is awaited. */
  'will-quit': []
  quit: []
}

/** How long a last write, such as that of the logs, may take before the program ends without it. */
const LAST_WRITE_MS = 2000

class App extends EventEmitter<AppEvents> {
  /** Nothing can stop the program's end any more. */
  isEnding = false
  private isQuitting = false
  private startsAgain = false
  private readonly lastWrites: (() => Promise<unknown>)[] = []

  /** Work that is still done when the program ends, such as writing the last log lines. */
  beforeEnd(write: () => unknown, limit = LAST_WRITE_MS) {
    this.lastWrites.push(() => Promise.race([write(), new Promise((resolve) => setTimeout(resolve, limit))]))
  }

  /** Asks listeners and windows, each of which may hold the quit back. */
  quit() {
    if (this.isEnding || this.isQuitting) return
    if (this.isHeldBack()) return
    this.isQuitting = true
    for (const window of allWindows()) window.close()
    this.isQuitting = false
    if (!allWindows().length) this.end()
  }

  private isHeldBack(): boolean {
    const request = {
      isHeld: false,
      hold() {
        this.isHeld = true
      },
    }
    this.emit('before-quit', request)
    return request.isHeld
  }

  /** Ends the program with full clean-up, without asking listeners or windows. */
  stop(code = 0) {
    this.end(code)
  }

  /** Called when the last window has closed. A quit that is closing the windows ends the program itself. */
  windowsAllClosed() {
    if (!this.isQuitting) this.end()
  }

  private end(code = 0) {
    if (this.isEnding) return
    this.isEnding = true
    this.emit('will-quit')
    this.emit('quit')
    void this.leave(code)
  }

  /** Ends the program at once; nobody is asked. */
  exit(code = 0) {
    this.isEnding = true
    return this.leave(code)
  }

  /** The program starts again as soon as it has ended. */
  relaunch() {
    this.startsAgain = true
  }

  private async leave(code: number): Promise<never> {
    await Promise.allSettled([endStartedPrograms(), ...this.lastWrites.map(async (write) => write())])
    const { TOLVANE_START_AGAIN_CODE: codeForStarter } = process.env
    // A starter that waits for this process starts the next one itself.
    if (this.startsAgain && codeForStarter) process.exit(Number(codeForStarter))
    if (this.startsAgain) {
      const [program, ...args] = process.argv
      spawn(program!, [...process.execArgv, ...args], { detached: true, stdio: 'ignore' }).unref()
    }
    process.exit(code)
  }
}

export const app = new App()
