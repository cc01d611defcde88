/** For leak tests: lists where the connection code's still running timers were set. */
import { vi } from 'vitest'

export const runningTimers = new Map<unknown, string>()

export function watchTimers() {
  const { setTimeout: set, clearTimeout: clear } = globalThis
  vi.stubGlobal('setTimeout', (run: (...args: unknown[]) => void, ms?: number, ...args: unknown[]) => {
    const stack = new Error('set here').stack!
    const timer = set(() => {
      runningTimers.delete(timer)
      run(...args)
    }, ms)
    // The dialog's one-second timer for showing a page runs on whatever happens to the attempt.
    const isOwn = /src\/connection\/(?!.*test)/.test(stack.split('\n')[2] ?? '') && !stack.includes('untilSeen')
    if (isOwn) runningTimers.set(timer, stack)
    return timer
  })
  vi.stubGlobal('clearTimeout', (timer: ReturnType<typeof set>) => {
    runningTimers.delete(timer)
    clear(timer)
  })
}
