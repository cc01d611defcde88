/*
 * Plays series of clicks on a fake clock and compares the order of the callbacks, with the flag
 * that the last one gets.
 */
import { expect, test, vi } from 'vitest'
import { ClickDiscriminator } from './click-discriminator'

test.each([
  ['one click', [0], ['single', true]],
  ['two within the delay', [0, 150], ['double', false]],
  ['three within the delay', [0, 50, 150], ['double', false]],
  ['two apart', [0, 250], ['single', true, 'single', true]],
])('%s', (_, times, expected) => {
  vi.useFakeTimers()
  const called: unknown[] = []
  const clicks = new ClickDiscriminator()
  for (const time of times) {
    // With a delay of 200, clicks at 0 and 250 are two singles: the first timer has reset the
    // count at 200.
    setTimeout(
      () =>
        clicks.click(
          200,
          () => called.push('single'),
          () => called.push('double'),
          (isSingle) => called.push(isSingle),
        ),
      time,
    )
  }
  vi.runAllTimers()
  expect(called).toEqual(expected)
})
