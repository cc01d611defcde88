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

test("a repeated text is dropped for three seconds, but for the first repeat of the page's first text", () => {
  for (let time = 0; time < 3; time++) send('a')
  expect(shown).toEqual(['a', 'a'])

  vi.advanceTimersByTime(2900)
  send('a')
  expect(shown).toHaveLength(2)

  // Drops don't extend the three seconds.
  vi.advanceTimersByTime(100)
  send('a')
  expect(shown).toHaveLength(3)
})

test('another text is shown at once and lets the one before it come again', () => {
  for (const text of ['first', 'a', 'b', 'a', 'a']) send(text)
  expect(shown).toEqual(['first', 'a', 'b', 'a'])
})
