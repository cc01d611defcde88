/*
 * Checks how paths and addresses are quoted for Explorer, and what the listener hears when the
 * opener can't start.
 */
import { expect, test, vi } from 'vitest'
import { explorerAddress, explorerPath, onOpenFailed, openAddress } from './desktop'

test.each([
  [String.raw`C:\\Videos/a, b`, String.raw`C:\Videos\a, b`],
  [String.raw`\\server\\folder`, String.raw`\\server\folder`],
])('Explorer is given %s as %s', (path, expected) => expect(explorerPath(path)).toBe(expected))

test('no part of an address becomes an argument of its own', () =>
  expect(explorerAddress('mailto:a?subject=",\\\\server\\a.exe,"')).toBe(
    '"mailto:a?subject=%22,\\\\server\\a.exe,%22"',
  ))

test('an address that no program opens is told without its query', async () => {
  // On Linux `open` returns at once without a display, so one is named here; the replaced PATH
  // then keeps the opener from being found.
  vi.stubEnv('DISPLAY', ':0')
  vi.stubEnv('PATH', '')
  const failed = vi.fn()
  onOpenFailed(failed)
  openAddress('https://account.example/centre?token=t')
  await vi.waitFor(() => expect(failed).toHaveBeenCalledWith('https://account.example/centre'))
  vi.unstubAllEnvs()
})
