/** Both builds: an edit of a text that has been changed elsewhere meanwhile. */
import { textOf, type NoteText } from '../common/records'
import { mergeEdit } from '../text/merge-edit'
import { columnsOf, documentOf } from '../text/note-record'

/** The columns of `stored` with the edit in it. `base` is the text that the edit started from. */
export function mergedText(guid: string, { base, edit, stored }: Record<'base' | 'edit' | 'stored', NoteText>) {
  const xmlOf = (text: NoteText) => documentOf({ guid, ...textOf(text) })
  return columnsOf(mergeEdit(xmlOf(base), xmlOf(edit), xmlOf(stored), globalThis.$editor?.loadedXml))
}
