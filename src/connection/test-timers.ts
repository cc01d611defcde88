/** For tests that nothing is left over: where the connection code's own timers were set that still run. */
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
    // A page of the dialog has its second to be seen, whatever happens to its attempt.
    const isOwn = /src\/connection\/(?!.*test)/.test(stack.split('\n')[2] ?? '') && !stack.includes('untilSeen')
    if (isOwn) runningTimers.set(timer, stack)
    return timer
  })
  vi.stubGlobal('clearTimeout', (timer: ReturnType<typeof set>) => {
    runningTimers.delete(timer)
    clear(timer)
  })
}
