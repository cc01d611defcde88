import { afterEach, beforeEach, expect, test, vi } from 'vitest'

const shown: string[] = []

let send: (text: string) => unknown

beforeEach(async () => {
  vi.useFakeTimers()
  shown.length = 0
  // The repeat filter lives as long as the module, so each test loads its own.
  vi.resetModules()
  const { $message } = await import('./message')
  send = (message) => $message({ message }) && shown.push(message)
})
// What draws the toasts is fetched with the first.
afterEach(async () => {
  vi.useRealTimers()
  const drawn = () => [...document.querySelectorAll('.el-message')].map((toast) => toast.textContent)
  await vi.waitFor(() => expect(drawn()).toEqual(shown))
  document.body.replaceChildren()
})

test('a repeated text is dropped for three seconds', () => {
  send('a')
  vi.advanceTimersByTime(2900)
  send('a')
  expect(shown).toEqual(['a'])

  // Drops don't extend the three seconds.
  vi.advanceTimersByTime(100)
  send('a')
  expect(shown).toEqual(['a', 'a'])
})

test('another text is shown at once and lets the one before it come again', () => {
  for (const text of ['a', 'b', 'a', 'a']) send(text)
  expect(shown).toEqual(['a', 'b', 'a'])
})
