/*
 * Checks the window arithmetic with fixed numbers: which size differences count as a frame, and
 * how a window too tall for the screen is cut and centred.
 */
import { expect, test } from 'vitest'
import { centred, frameBetween, roomIn, windowSize } from './window-fit'

test("what a hidden or half-resized page reports isn't taken for a frame", () => {
  const window = { width: 402, height: 395 }
  expect(frameBetween(window, { width: 872, height: 800 })).toBeUndefined()
  // Differences of 402 and 395 exceed the limit of 120; the case above gives negative ones.
  expect(frameBetween(window, { width: 0, height: 0 })).toBeUndefined()
  expect(frameBetween(window, { width: 386, height: 356 })).toEqual({ width: 16, height: 39 })
})

test.each([
  ['inside its bounds', { width: 16, height: 39 }, { x: 239, y: 0, width: 888, height: 728 }],
  ['outside them', { width: 0, height: 0 }, { x: 247, y: 32, width: 872, height: 688 }],
])('on a low screen a window with its title bar %s stays in reach', (_, frame, expected) => {
  // With no frame height, 32 above and 8 below are set aside: 728 becomes 688, starting at y 32.
  const room = roomIn({ x: 0, y: 0, width: 1366, height: 728 }, frame)
  const size = windowSize({ width: 872, height: 800 }, frame, room)
  expect({ ...centred(size, room), ...size }).toEqual(expected)
})
