/*
 * Checks which host `getTinymcePath` picks, with a stubbed `location`.
 */
import { expect, test, vi } from 'vitest'
import { settings } from '@/base/common/settings'
import { getTinymcePath } from './editor-files'

// Vitest moves this call above the imports, so the tested module already sees a web build.
vi.mock('@/base/common/build', () => ({ isWeb: true }))

test("the web build takes the editor's files from the page's own host only when that is one of the suite's", () => {
  const [first, second] = settings.suiteHosts
  const hostOn = (host?: string) => {
    vi.stubGlobal('location', { host })
    return new URL(getTinymcePath()).host
  }
  expect([hostOn(second), hostOn('stranger.example')]).toEqual([second, first])
})
