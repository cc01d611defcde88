/** Tells when the screen is locked and unlocked, and when the computer goes to sleep and comes back. */
import { EventEmitter } from 'node:events'

export const power = new EventEmitter<{
  lock: []
  unlock: []
  suspend: []
  resume: []
}>()
