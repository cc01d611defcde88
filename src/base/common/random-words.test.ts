/*
 * Pins the string hash to fixed values and the id to its form.
 */
import { expect, test } from 'vitest'
import { guid, hashCode } from './random-words'

// 'ab' gives 31 * 97 + 98 = 3105.
test.each([
  ['', 0],
  ['a', 97],
  ['ab', 3105],
  ['a long text whose hash would leave the range of exact numbers 拓澜', 600155375],
])('the hash of %j is %i', (text, hash) => expect(hashCode(text)).toBe(hash))

test('an id is 32 hexadecimal digits, another each time', () => {
  // The fixed 4 is the UUID's version digit.
  expect(guid()).toMatch(/^[0-9a-f]{12}4[0-9a-f]{19}$/)
  expect(guid()).not.toBe(guid())
})
