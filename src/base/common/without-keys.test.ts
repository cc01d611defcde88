/*
 * Checks that secrets are masked at several depths of nested JSON and in a truncated line.
 */
import { expect, test } from 'vitest'
import { withoutKeys } from './without-keys'

/**
 * Each level stringifies again, so the quotes gain backslashes: `\"` at depth 1, `\\\"` at depth
 * 2.
 */
const nested = (fields: object, depth: number): string =>
  JSON.stringify(depth ? { payload: nested(fields, depth - 1) } : fields)

test.each([0, 1, 2])('keys are left out of JSON that lies %i strings deep, and the rest stays', (depth) => {
  const line = nested({ key: 'se"cret', iv: 'secret', token: '', monkey: 'kept' }, depth)
  expect(withoutKeys(line)).toBe(nested({ key: '***', iv: '***', token: '', monkey: 'kept' }, depth))
})

test('a key is left out of a line that was cut off', () => {
  expect(withoutKeys('sent {"key":"sec')).toBe('sent {"key":"***"')
})
