/** Runs the mouse and keyboard relay for the program, as the connect service does; a stand-in plays it. */
import { spawn, type ChildProcess } from 'node:child_process'
import { resolve } from 'node:path'

export class RelayRunner {
  private readonly relays = new Map<string, ChildProcess>()
  private readonly onEnd: () => void

  /** The listener hears only of ends that were not asked for. */
  constructor(onEnd: () => void) {
    this.onEnd = onEnd
  }

  start(commandLine: string) {
    const words = Array.from(commandLine.matchAll(/"([^"]*)"|\S+/g), ([word, quoted]) => quoted ?? word)
    const hashId = decodeURIComponent(/hashId=([^"&\s]+)/.exec(commandLine)?.[1] ?? '')
    const relay = spawn(process.execPath, [resolve('stand-ins/helper-program.ts'), ...words], { stdio: 'ignore' })
    this.relays.set(hashId, relay)
    relay.on('exit', () => {
      if (this.relays.get(hashId) !== relay) return
      this.relays.delete(hashId)
      this.onEnd()
    })
  }

  stop(hashId: string) {
    const relay = this.relays.get(hashId)
    this.relays.delete(hashId)
    relay?.kill()
  }

  stopAll() {
    for (const hashId of [...this.relays.keys()]) this.stop(hashId)
  }
}
