/*
 * Runs the two placement functions against one window and menu size, moving the pointer or entry
 * to force a flip. Results are compared whole, except in the last test, which looks at the style
 * alone.
 */
import { expect, test } from 'vitest'
import { placeMenu, placeSubmenu } from './placement'

const view = { width: 1000, height: 700 }
const menu = { width: 160, height: 300 }

const at = (x: number, y: number) => ({ x, y })

test.each([
  ['in the middle', at(400, 200), false, at(400, 200)],
  ['near the bottom right corner', at(990, 690), false, at(830, 390)],
  ['in the middle, from right to left', at(400, 200), true, at(240, 200)],
  ['in a window without room above or below', at(400, 200), false, at(400, 0), { ...view, height: 450 }],
  ['near the left edge, from right to left', at(100, 200), true, at(100, 200)],
])('a menu opened %s', (_, pointer, isRtl, place, window = view) => {
  // In the window 450 high, 300 + 200 reaches the edge, so the menu flips up to 200 - 300 = -100
  // and is then held at 0.
  expect(placeMenu(pointer, menu, window, isRtl)).toEqual(place)
})

const entry = (x: number, y: number) => ({ left: x, right: x + 148, bottom: y + 48 }) as DOMRectReadOnly

test.each([
  ['has room', entry(200, 200), { classes: ['right', 'top'] }],
  ['is near the right edge', entry(800, 200), { classes: ['left', 'top'] }],
  ['is near the bottom', entry(200, 600), { classes: ['right', 'bottom'], style: { bottom: '-6px' } }],
])('a submenu whose entry %s', (_, rect, place) => {
  expect(placeSubmenu(rect, menu, view, false)).toEqual(place)
})

test('a submenu that is higher than the space above it sticks out below its entry', () => {
  const place = placeSubmenu(entry(200, 300), { width: 160, height: 400 }, view, false)
  // The entry's bottom is 348, so the excess is 400 - 348 + 46 = 98, added to the 6 of padding.
  expect(place.style).toEqual({ bottom: '-104px' })
})
