/**
 * Tells when the screen is locked and unlocked. Neither Node nor the browser hears that the computer is about to sleep,
 * so "suspend" is left to a shell that does.
 */
import { EventEmitter } from 'node:events'

class Power extends EventEmitter<{ lock: []; unlock: []; suspend: [] }> {
  private isLocked = false

  /** Called by the shell, once for each window that has noticed it. */
  reportLock(isLocked: boolean) {
    if (isLocked === this.isLocked) return
    this.isLocked = isLocked
    this.emit(isLocked ? 'lock' : 'unlock')
  }
}

export const power = new Power()
