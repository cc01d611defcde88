/** Both builds: an edit of a text that has been changed elsewhere meanwhile. */
import { textOf, type NoteText } from '../common/records'
import { mergeEdit, type LoadedXml } from '../text/merge-edit'
import { columnsOf, documentOf } from '../text/note-record'

/** By note: what the editor had made of the text that an edit started from. When it is merged, another note may be open. */
const loadedXml = new Map<string, LoadedXml>()

/** Call it for each edit that doesn't add to one that waits already. */
export function keepLoadedXml(guid: string) {
  const { qnoteGuid, loadedXml: shown } = globalThis.$editor ?? {}
  if (shown && qnoteGuid === guid) loadedXml.set(guid, shown)
  else loadedXml.delete(guid)
}

/** The columns of `stored` with the edit in it. `base` is the text that the edit started from. */
export function mergedText(guid: string, { base, edit, stored }: Record<'base' | 'edit' | 'stored', NoteText>) {
  const xmlOf = (text: NoteText) => documentOf({ guid, ...textOf(text) })
  return columnsOf(mergeEdit(xmlOf(base), xmlOf(edit), xmlOf(stored), loadedXml.get(guid)))
}
