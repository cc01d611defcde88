/** Runs before each test file, so that all of them also pass on a busy computer. */
import { afterAll, afterEach, beforeEach, vi } from 'vitest'

/** As for `expect.poll` in vitest.config.ts. `vi.waitFor` and `vi.waitUntil` would give up after a second. */
const WAIT_MS = 30_000

type Options = number | { timeout?: number; interval?: number }
const patient = (options?: Options) => (typeof options === 'number' ? options : { timeout: WAIT_MS, ...options })

const { waitFor, waitUntil } = vi
vi.waitFor = (callback, options) => waitFor(callback, patient(options))
vi.waitUntil = (callback, options) => waitUntil(callback, patient(options))

// A dynamic import may still be loading when the last test is done. If it finished after the end
// of its file it would fail the whole run.
afterAll(() => vi.dynamicImportSettled())

// A second try counts only its own calls.
beforeEach(({ task }) => {
  if (task.result?.retryCount) vi.clearAllMocks()
})

// A test that needed a second try is worth a look.
afterEach(({ task }) => {
  if (task.result?.retryCount) console.warn(`Tried again: ${task.name}`)
})
