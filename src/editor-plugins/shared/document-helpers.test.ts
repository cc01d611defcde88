/*
 * Tests helpers for walking, parsing and changing note content on small HTML fragments and
 * hand-made editor stubs. The shared stub offers nothing but a schema, which is enough for the
 * block lookups and, having no undo manager, also serves as the editor whose history fails.
 */
import type { Editor } from 'hugerte'
import { expect, test, vi } from 'vitest'
import { noteBlockElementNames } from './blocks'
import { nodesBetween } from './decoration-caret'
import { setAttr } from './dom'
import { parseHtmlFragment, parseInert, textBlockToSpan } from './markup'
import { replaceLastUndoLevel } from './undo'

const schema = {
  getTextBlockElements: () => ({ p: {}, pre: {} }),
  getBlockElements: () => ({ p: {}, 'qnote-todo': {} }),
}
const editor = { schema } as unknown as Editor

test('the nodes between two points run over items and out of a list, without the containers', () => {
  const root = parseInert('<ul><li>a<i></i>b</li><li><b>c</b></li></ul><p>d<u></u>e</p>')
  const nodes = nodesBetween(root.querySelector('i'), root.querySelector('u'))
  // The empty `i` and `u` have no text, so their node names stand in for it. "a" lies before the
  // start and is missing.
  expect(nodes.map((node) => node.textContent || node.nodeName)).toEqual(['I', 'b', 'c', 'd', 'U'])
})

test('only the first text block becomes a span, with its attributes', () => {
  expect(textBlockToSpan(editor, '<pre id="a">a</pre><p>b</p>')).toBe('<span id="a">a</span><p>b</p>')
})

test('of a whole document the body is taken, and its text nodes get no attribute', () => {
  const nodes = parseHtmlFragment('<html><head><title>t</title></head><body>a<p>b</p></body></html>')
  // The first node is the bare text "a", so this also checks that `setAttr` accepts a node without
  // attributes.
  for (const node of nodes) setAttr(node, 'id', 'x')
  expect(nodes.map((node) => (node as Element).outerHTML ?? node.textContent)).toEqual(['a', '<p id="x">b</p>'])
})

test("the note's own block elements are told from those of HTML", () => {
  expect(noteBlockElementNames(editor)).toEqual(['qnote-todo'])
})

test('a change takes the place of the last undo level, and is made even when the history fails', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const data = ['start', 'waiting']
  const change = () => void data.push('done')
  replaceLastUndoLevel({ undoManager: { data, transact: (run: () => void) => run() } } as unknown as Editor, change)
  expect(data).toEqual(['start', 'done'])
  // This editor has no `undoManager`, yet the change must still run, hence the second "done".
  replaceLastUndoLevel(editor, change)
  expect(data).toEqual(['start', 'done', 'done'])
})
