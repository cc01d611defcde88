/** Tells when the screen is locked and unlocked, and when the computer goes to sleep and comes back. */
import { EventEmitter } from 'node:events'

class Power extends EventEmitter<{ lock: []; unlock: []; suspend: []; resume: [] }> {
  private isLocked = false

  /** Called by the shell, once for each window that has noticed it. */
  reportLock(isLocked: boolean) {
    if (isLocked === this.isLocked) return
    this.isLocked = isLocked
    this.emit(isLocked ? 'lock' : 'unlock')
  }
}

export const power = new Power()
