/*
 * Checks the markup of both drawings at a width of 600, with fractions rounded to two places.
 */
import { expect, test } from 'vitest'
import { drawSmileDivider, drawXxooDivider } from './drawing'

const rounded = (drawing: string) => drawing.replace(/\d+\.\d+/g, (number) => String(Number(Number(number).toFixed(2))))

test('the lace hangs between its rings', () => {
  expect(rounded(drawSmileDivider(600, 26, '1'))).toContain('M11 11C44.76 23.2 544.24 23.2 589 11')
})

test('the row of X and O fills its width exactly', () => {
  const drawing = rounded(drawXxooDivider(600, 34, '1'))
  // A pair takes 52, so 600 / 52 rounds up to 12 circles, and a closing cross follows.
  expect(drawing.match(/<circle/g)).toHaveLength(12)
  expect(drawing).toMatch(/"M1.5 12l10 10.*cx="569.04".*"M588.5 12l10 10M598.5/)
})
