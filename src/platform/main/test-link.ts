/**
 * Lets the program that started this one with a message channel, a test, read and click what is shown outside the
 * windows, and measure the process: `{ id, path: ['tray', 'menu', 1, 'click'] }` calls that function, any other path gives the value.
 */
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { app } from './app'
import { displays } from './displays'
import { power } from './power'
import { shown } from './shown'

interface Question {
  id: number
  path: (string | number)[]
  args?: unknown[]
}

let delay: ReturnType<typeof monitorEventLoopDelay> | undefined

/** The longest that the process has stood still since the last call, in milliseconds. */
function standstill(): number {
  const longest = (delay?.max ?? 0) / 1e6
  delay?.disable()
  delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  return longest
}

export function answerTests() {
  if (!process.send) return
  const surfaces = {
    shown,
    power,
    displays,
    memory: process.memoryUsage.rss,
    processorTime: process.cpuUsage,
    standstill,
  }
  // A test that ends in the middle must not leave the program behind.
  process.on('disconnect', () => app.stop())
  process.on('message', async ({ id, path, args = [] }: Question) => {
    let owner: unknown
    let value: unknown = surfaces
    for (const step of path) {
      owner = value
      value = (value as Record<string | number, unknown> | undefined)?.[step]
    }
    const answer = typeof value === 'function' ? await value.apply(owner, args) : value
    process.send!({ id, answer: JSON.stringify(answer) ?? null })
  })
}
