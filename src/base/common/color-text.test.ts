/*
 * Runs each converter on one string and compares the exact result, letter case included.
 */
import { expect, test } from 'vitest'
import { formatARGBToHex, formatColorHexToARGB, formatColorRGBAToARGB } from './color-text'

// Half opacity is 127.5, cut to 127 and so 7F; '#abc' isn't an rgb form and only gains FF and
// upper case.
test.each([
  [formatColorHexToARGB, '#579CF8', '#FF579CF8'],
  [formatColorHexToARGB, '', ''],
  [formatARGBToHex, '#FF80FF00', '#80FF00'],
  [formatARGBToHex, '#80FF0000', '#80FF0000'],
  [formatColorRGBAToARGB, 'rgba(255, 0, 0, 0.5)', '7FFF0000'],
  [formatColorRGBAToARGB, 'rgb(1,2,3)', 'FF010203'],
  [formatColorRGBAToARGB, '#abc', 'FF#ABC'],
])('%o turns %j into %j', (format, color, text) => expect(format(color)).toBe(text))
