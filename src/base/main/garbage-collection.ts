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
  // Moving the old objects together takes 12 ms and more in one piece, and wins 2 MB of a heap as small as this one.
  setFlagsFromString('--no-compact')
}
