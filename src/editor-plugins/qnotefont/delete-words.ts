/** The browser deletes a word, or up to the start of the line, with the markers in it. So that text is selected first. */
import type { Editor, EditorEvent } from 'hugerte'
import { closest, isText, MARKER } from '../shared/dom'
import { isDeleteKey } from '../shared/keys'
import { endOf, rangeBetween } from '../shared/points'
import { BODY, caretOf, textsOf, withoutFillers } from './bodies'
import { LINE } from './cuts'

/** A key that deletes more than a character, at a caret in a line with a decoration or beside one. */
export function isWordDeletion(editor: Editor, event: EditorEvent<KeyboardEvent>): boolean {
  if (!isDeleteKey(event) || !(event.ctrlKey || event.altKey || event.metaKey) || event.isDefaultPrevented())
    return false
  const line = editor.selection.isCollapsed() ? closest(caretOf(editor).node, LINE) : null
  const joined = event.key === 'Delete' ? line?.nextElementSibling : line?.previousElementSibling
  return [line, joined].some((each) => each?.querySelector(`${MARKER}, ${BODY}`))
}

/** Must hear the key before the rules for deleting a selection do. */
export function selectWordBeforeDeletion(editor: Editor) {
  editor.on('keydown', (event) => {
    if (!isWordDeletion(editor, event)) return
    const caret = caretOf(editor)
    const forward = event.key === 'Delete'
    const body = closest(caret.node, BODY)
    // A word ends at the edge of its body. Outside one it ends with its text node.
    const texts = body ? textsOf(body) : isText(caret.node) ? [caret.node] : []
    if (!texts.length) return
    const edge = forward ? endOf(texts.at(-1)!) : { node: texts[0]!, offset: 0 }
    const reach = forward ? rangeBetween(caret, edge) : rangeBetween(edge, caret)
    if (!withoutFillers(reach.toString())) return

    const selection = editor.selection.getSel()!
    selection.modify('extend', forward ? 'forward' : 'backward', event.metaKey ? 'lineboundary' : 'word')
    if (!reach.isPointInRange(selection.focusNode!, selection.focusOffset)) editor.selection.setRng(reach)
  })
}
