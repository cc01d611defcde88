/*
 * Reads the colours out of the style sheet's text and computes the contrast of each button colour
 * against two dark ones, so that a changed token can't make buttons unreadable.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

const tokens = readFileSync('src/ui-kit/tokens.css', 'utf8')

/** As the accessibility guidelines define it. */
function luminance(name: string): number {
  // Takes the first definition, which has to be six hex digits; another notation throws here.
  const hex = new RegExp(`--color-${name}: #(\\w{6});`).exec(tokens)![1]!
  const linear = (part: number) => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4)
  const [red = 0, green = 0, blue = 0] = [...Buffer.from(hex, 'hex')].map((part) => linear(part / 255))
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

test.each(['accent', 'danger', 'success', 'warning', 'neutral'])(
  'a button in the %s colour can be read, filled and outlined',
  (colour) => {
    for (const dark of ['text-on-accent', 'raised']) {
      // The button colour has to be the lighter of the two: a darker one gives a ratio below 1.
      expect((luminance(colour) + 0.05) / (luminance(dark) + 0.05), dark).toBeGreaterThanOrEqual(4.5)
    }
  },
)
