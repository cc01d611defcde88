/*
 * Sends unknown elements through `documentOf`, which must seal them before parsing and restore
 * them when writing.
 */
import { expect, test } from 'vitest'
import type { Note } from '../common/records'
import { documentOf } from './note-record'

test('content from a newer version reaches the editor as it came', () => {
  // Parsing would lowercase `Kind` and drop the `<td>`; the end tag in the comment must not end
  // the block.
  const content =
    '<p>a <qnote-inline-unknown Kind="b">c <item/><td>&lt;d</td></qnote-inline-unknown></p>' +
    '<qnote-unknown alt="<e>"><qnote-unknown Level="1"/><item/><!-- </qnote-unknown> --><style name="f"/></qnote-unknown><p>g</p>'
  expect(documentOf({ guid: 'n', content } as Note)).toBe(
    `<qnote-title guid="n"></qnote-title><qnote-config></qnote-config>${content}`,
  )
})
