/** Runs before each test file: `vi.waitFor` and `vi.waitUntil` give up after a second otherwise, and no setting says so. */
import { vi } from 'vitest'

/** As `expect.poll` has it in vitest.config.ts. */
const WAIT_MS = 30_000

type Options = number | { timeout?: number; interval?: number }
const patient = (options?: Options) => (typeof options === 'number' ? options : { timeout: WAIT_MS, ...options })

const { waitFor, waitUntil } = vi
vi.waitFor = (callback, options) => waitFor(callback, patient(options))
vi.waitUntil = (callback, options) => waitUntil(callback, patient(options))
