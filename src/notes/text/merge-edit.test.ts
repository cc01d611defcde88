/*
 * Writes notes in a shorthand and checks that `mergeEdit` carries the change between two texts
 * over to a third. The table passes no loaded forms; the last test does, so that rewritten markup
 * is matched with what was stored.
 */
import { expect, test } from 'vitest'
import { mergeEdit } from './merge-edit'

/** "Title: a b" is a note of two paragraphs; "_" is an empty one. */
function note(text: string) {
  // Reversed, so that the lines come first even where a text has no title.
  const [lines, title = ''] = text.split(': ').toReversed()
  const blocks = lines!.split(' ').map((line) => `<p>${line.replace('_', '<br>')}</p>`)
  return `<qnote-title>${title}</qnote-title><qnote-config></qnote-config>${blocks.join('')}`
}

// The columns are before, after, other and merged. Where both changed a block, theirs stands in
// front of ours; of two new titles, ours wins.
test.each([
  ['neighbouring blocks', 'a b', 'A b', 'a B', 'A B'],
  ['one block, changed by both', 'a b c', 'a mine c', 'a theirs c', 'a theirs mine c'],
  ['one block, changed alike', 'a b', 'a B', 'a B', 'a B'],
  ['a block deleted here and changed there', 'a b c', 'a c', 'a B c', 'a B c'],
  ['a block changed here and deleted there', 'a b c', 'a B c', 'a c', 'a B c'],
  ['edits around what the other has changed and deleted', 'a b c d e', 'A b c d E', 'a B c e', 'A B c E'],
  ['additions at the end', 'a', 'a mine', 'a theirs', 'a theirs mine'],
  ['an insertion before a changed block', 'a b', 'a new b', 'a B', 'a new B'],
  ['text in one of several empty lines', 'a _ b _', 'a _ b mine', '_ a _ b _', '_ a _ b mine'],
  ['the title, changed there', 'Old: a', 'Old: A', 'Theirs: a', 'Theirs: A'],
  ['the title, changed by both', 'Old: a', 'Mine: a', 'Theirs: A', 'Mine: A'],
])('%s', (_, before, after, other, merged) => {
  expect(mergeEdit(note(before), note(after), note(other))).toBe(note(merged))
})

test('markup that the editor has only rewritten is no edit', () => {
  const rewritten = (xml: string) => xml.replaceAll('b>', 'strong>').replace('<qnote-title', '$& guid="n"')
  // The other version lacks the first two blocks. If their `<strong>` forms counted as edits, they
  // would come back, and the added `guid` would bring back the title "Old".
  const stored = note('Old: <b>gone</b> <b>changed</b> <b>edited</b>')
  const loaded = { stored, written: rewritten(stored) }
  const edit = loaded.written.replace('edited', 'mine')
  const other = note('Theirs: theirs <b>edited</b>')
  // The edit may start from either form: stored blocks are translated, written ones are compared
  // as they are.
  for (const before of Object.values(loaded)) {
    expect(mergeEdit(before, edit, other, loaded)).toBe(note('Theirs: theirs <strong>mine</strong>'))
  }
})
