/**
 * The browser deletes a word, or up to the start of the line, with the markers and symbols beside it. So the text alone
 * is selected first.
 */
import type { Editor, EditorEvent } from 'hugerte'
import { closest, findAll, isText, LIST, MARKER, SYMBOL, textNodesOf } from '../shared/dom'
import { isDeleteKey } from '../shared/keys'
import { after, before, endOf, rangeBetween, type Point } from '../shared/points'
import { BODY, caretOf, isEmptyDecoration, textsOf, withoutFillers } from './bodies'
import { LINE } from './cuts'

const UNIT = `${MARKER}, ${BODY}, ${SYMBOL}`

/** A key that deletes more than a character, at a caret in a line with a decoration or symbol, or beside such a line. */
export function isWordDeletion(editor: Editor, event: EditorEvent<KeyboardEvent>): boolean {
  if (!isDeleteKey(event) || !(event.ctrlKey || event.altKey || event.metaKey) || event.isDefaultPrevented())
    return false
  const line = editor.selection.isCollapsed() ? closest(caretOf(editor).node, LINE) : null
  const joined = event.key === 'Delete' ? line?.nextElementSibling : line?.previousElementSibling
  return [line, joined].some((each) => each?.querySelector(UNIT))
}

/** A word ends at the edge of its body. Outside one it ends at the next unit. */
function edgeOfText(caret: Point, forward: boolean): Point {
  const body = closest(caret.node, BODY)
  if (body) return forward ? endOf(textsOf(body).at(-1)!) : { node: textsOf(body)[0]!, offset: 0 }
  const line = closest(caret.node, LINE)!
  const units = findAll(line, `${UNIT}, ${LIST}`).filter((unit) => !unit.contains(caret.node))
  const isAhead = (unit: Element) => {
    const { node, offset } = before(unit)
    return rangeBetween(caret, caret).comparePoint(node, offset) >= 0
  }
  const unit = forward ? units.find(isAhead) : units.findLast((each) => !isAhead(each))
  const neighbour = unit?.[forward ? 'previousSibling' : 'nextSibling']
  const text = isText(neighbour) ? neighbour : neighbour && textNodesOf(neighbour).at(forward ? -1 : 0)
  if (text) return forward ? endOf(text) : { node: text, offset: 0 }
  if (unit) return (forward ? before : after)(unit)
  return forward ? endOf(line) : { node: line, offset: 0 }
}

/** Must hear the key before the rules for a single character do. */
export function deleteWords(editor: Editor) {
  editor.on('keydown', (event) => {
    if (!isWordDeletion(editor, event)) return
    const caret = caretOf(editor)
    const forward = event.key === 'Delete'
    const edge = edgeOfText(caret, forward)
    const reach = forward ? rangeBetween(caret, edge) : rangeBetween(edge, caret)
    if (!withoutFillers(reach.toString())) return

    event.preventDefault()
    // Undo then brings back the caret, not the selection.
    editor.undoManager.transact(() => {
      // Over the engine's empty element, in which a format waits for text, the browser would lose the blank beside it.
      const holder = closest(caret.node, '[data-mce-type="format-caret"]')
      if (holder && isEmptyDecoration(holder)) holder.remove()
      const selection = editor.selection.getSel()!
      selection.modify('extend', forward ? 'forward' : 'backward', event.metaKey ? 'lineboundary' : 'word')
      if (!reach.isPointInRange(selection.focusNode!, selection.focusOffset)) editor.selection.setRng(reach)
      editor.execCommand(forward ? 'ForwardDelete' : 'Delete')
    })
  })
}
