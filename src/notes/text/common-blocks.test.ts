/*
 * Runs `commonBlocks` on long lists under a time limit, and checks that its pairs are complete and
 * equal.
 */
import { expect, test } from 'vitest'
import { commonBlocks } from './common-blocks'

test.each([
  ['few changes of a very long note', 30_000, 1],
  ['many changes', 300, 100],
])('%s are found at once', { timeout: 5000 }, (_name, length, added) => {
  const before = Array.from({ length }, (_, at) => `<p>${at}</p>`)
  // Blocks 1 and `length - 9` lose their partners; with 100 additions the blocks between them
  // shift by 99, so `reach` grows to 256.
  const after = before.toSpliced(-9, 1, '<p>new</p>').toSpliced(1, 1, ...Array(added).fill('<p>new</p>'))
  const pairs = commonBlocks(before, after)
  expect(pairs).toHaveLength(length - 2)
  expect(pairs.filter(([i, j]) => before[i] !== after[j])).toEqual([])
})
