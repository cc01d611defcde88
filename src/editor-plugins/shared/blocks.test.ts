/*
 * Saves twice through one stub editor, since the last written forms are kept per editor: the first
 * save fills them, the second has to fall back on them.
 */
import type { Editor } from 'hugerte'
import { expect, test, vi } from 'vitest'
import { serializeEachSafely } from './blocks'
import { createNode, serializeChildren, textNode } from './markup'

test('a block that fails to be written is saved as it was the last time', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const editor = { on: vi.fn(), dispatch: vi.fn() } as unknown as Editor
  function save(ids: string[], failing: string[]) {
    const blocks = ids.map((id) => createNode('div', { 'data-qnote-tag': 'qnote-image', 'data-plugin-id': id }))
    const body = createNode('body', {}, [textNode('a<b'), ...blocks])
    serializeEachSafely(editor, blocks, (block) => {
      const id = block.attr('data-plugin-id')!
      if (failing.includes(id)) throw new Error('broken')
      block.replace(createNode('qnote-image', { id }))
    })
    return serializeChildren(body)
  }

  const saved = save(['old', 'sound'], [])
  expect(saved).toBe('a&lt;b<qnote-image id="old"></qnote-image><qnote-image id="sound"></qnote-image>')
  // "old" returns in its first form, while "new" has none and is left out, so the result equals
  // the first save. Each of the two failures accounts for one dispatch.
  expect(save(['old', 'new', 'sound'], ['old', 'new'])).toBe(saved)
  expect(editor.dispatch).toHaveBeenCalledTimes(2)
})
