/*
 * Checks that text without a record or list reads as an empty record in the lenient parser and
 * throws in the strict one.
 */
import { expect, test } from 'vitest'
import { deserializeJson, getJsonParse, isJSON } from './json'

// 'null' parses without an error and its typeof is 'object', yet it must count as holding nothing.
test.each([
  ['{"a":1}', true, { a: 1 }],
  ['[1]', true, [1]],
  ['null', false, {}],
  ['5', false, {}],
  ['{broken', false, {}],
  [{ a: 1 }, undefined, {}],
])('%j: holds a record or list %s, read as %j', (value, holds, read) => {
  expect(isJSON(value)).toBe(holds)
  expect(getJsonParse(value)).toEqual(read)
})

test('a record is found below several layers of JSON text', () => {
  expect(deserializeJson(JSON.stringify(JSON.stringify({ a: 1 })))).toEqual({ a: 1 })
  // '"text"' is unwrapped once and fails on the second parse, while undefined skips parsing and
  // fails the final check.
  for (const none of ['5', 'null', '[1]', '"text"', '', undefined]) {
    expect(() => deserializeJson(none)).toThrow('Invalid JSON string')
  }
})
