/** Tunes the main process's garbage collector for short pauses. Called once, early in the start. */
import { setFlagsFromString } from 'node:v8'

/**
 * Left alone, V8 grows its young generation while large replies pass through, and one collection then blocks every
 * window's channel for 20 to 60 ms. Kept at its initial size, it is collected in a few milliseconds, and more quickly on
 * this thread than by waking helper threads.
 */
export function keepCollectionsShort() {
  setFlagsFromString('--semi-space-growth-factor=1')
  setFlagsFromString('--no-parallel-scavenge')
  // Compacting blocks for 12 ms or more and saves only 2 MB.
  setFlagsFromString('--no-compact')
}
