/*
 * Checks when an item counts as full: with 21 wide characters in it a letter is refused, one
 * composed exclamation mark still goes in, and of a paste only what fits is kept.
 */
import { expect, test } from 'vitest'
import { compose, frame, load, openEditor, paste, type } from './open-editor'

openEditor({ options: { plugins: ['todowordcountlimit'] } })

const FULL = '字'.repeat(21)

test.each([
  ['a letter too many', FULL, () => type('a'), FULL],
  ['an exclamation mark', FULL, () => compose('！'), `${FULL}！`],
  ['a letter after the mark', `${FULL}！`, () => type('a'), `${FULL}！`],
  ['a paste', FULL.slice(1), () => paste({ text: 'é😀b' }), `${FULL.slice(1)}é`],
])('an item is full after %s', async (_name, before, enter, after) => {
  await load(`<p>${before}^</p>`, '')
  await enter()
  expect(await frame.evaluate(`document.querySelector('p[overStrLength]').textContent`)).toBe(after)
})
