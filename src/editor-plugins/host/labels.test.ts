/*
 * Checks that menu texts keep their numbered placeholders, even where a translation puts them in
 * another order.
 */
import { expect, test, vi } from 'vitest'
import { menuTexts } from './labels'

vi.mock('hugerte', () => ({ default: {} }))

test('messages with values keep the places for them', () => {
  const texts: Record<string, string> = menuTexts()
  expect(texts['{0}数量不可超过{1}{2}']).toBe('{0}: no more than {1} per note')
  expect(texts['{0}年{1}月{2}日 {3}']).toBe('{1}/{2}/{0} {3}')
})
