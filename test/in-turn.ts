import { afterAll, beforeAll, beforeEach, TestRunner, type RunnerTestCase } from 'vitest'

/** A second try may go through all tests of its file. */
const TIMEOUT_MS = 600_000

/**
 * For files whose tests build on each other. CI tries a failed one once more: that try begins with a new start, and first
 * goes through the tests before it again.
 */
export function testInTurn(start: () => Promise<unknown>, stop: () => Promise<unknown> | undefined) {
  beforeAll(start)
  afterAll(stop)
  const earlier: RunnerTestCase[] = []
  beforeEach(async ({ task }) => {
    if (!task.result?.retryCount) return void earlier.push(task)
    await stop()
    await start()
    for (const test of earlier) {
      if (test !== task && test.result?.state !== 'skip') await TestRunner.getTestFn(test)()
    }
  }, TIMEOUT_MS)
}
