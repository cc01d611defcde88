/*
 * Pins the length at which masking starts and the exact matching of brands.
 */
import { expect, test } from 'vitest'
import { is_quor, maskHostName } from './phone-brand'

test('names of computers are masked in the middle only, and brands count with their case', () => {
  const names = ['DESKTOP-ABCDEFG', 'ABCDEFG', 'ABCDEF', '']
  // Seven characters are the shortest name that is masked: ABCDEFG loses only its D.
  expect(names.map(maskHostName)).toEqual(['DES****EFG', 'ABC****EFG', 'ABCDEF', ''])
  expect(['Quor', 'pexo', 'kzt', undefined].map(is_quor)).toEqual([false, true, true, false])
})
