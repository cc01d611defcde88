/*
 * Checks that `setResizeFun` spreads the height that is left over after equal rows.
 */
import { expect, test } from 'vitest'
import { setResizeFun, VIEW_SELECTORS } from './view-helpers'

test('twelve hours fill the week view to the pixel, the spare ones going to first quarters', () => {
  document.body.innerHTML = `<div data-calendar="time-grid">${'<i data-calendar="slot"></i>'.repeat(192)}</div>`
  // The header, 48 rows of 10 pixels, and 2 to spare.
  Object.defineProperty(document.querySelector(VIEW_SELECTORS.timeGrid), 'offsetHeight', { value: 44 + 482 })
  setResizeFun(12)
  const heights = [...document.querySelectorAll<HTMLElement>(VIEW_SELECTORS.slotCell)].map(({ style }) => style.height)
  // The two spare pixels go to the first quarters of the first two hours, each with its label and
  // lane: cells 0 and 1, then 8 and 9.
  expect(heights.flatMap((height, at) => (height === '10px' ? [] : `${at}: ${height}`))).toEqual(
    [0, 1, 8, 9].map((at) => `${at}: 11px`),
  )
})
