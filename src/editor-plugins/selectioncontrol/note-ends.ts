/**
 * "Select all" takes the content of the note, and the keys that go to the ends of a note stay in its content. The
 * browser would begin at the title, which no edit of the content may touch.
 */
import type { Editor } from 'hugerte'
import { rangeOverContents, setCaret, setCaretAtEnd } from '../shared/caret'
import { closest, contentElements, titleHeading } from '../shared/dom'
import { after, before, endOf } from '../shared/points'
import { selectContent } from './edge-lines'

export function reachNoteEnds(editor: Editor) {
  /** The text of the title, a table cell or a layout is a world of its own. */
  const fieldAtCaret = () => closest(editor.selection.getNode(), 'body [contenteditable="true"]')

  function contentEnds() {
    const content = contentElements(editor)
    return content[0] && { start: before(content[0]), end: after(content.at(-1)!) }
  }

  editor.addCommand('SelectAll', () => {
    const [field, ends] = [fieldAtCaret(), contentEnds()]
    if (field) editor.selection.setRng(rangeOverContents(editor, field))
    else if (ends) selectContent(editor, ends.start, ends.end)
  })
  editor.addShortcut('meta+a', '', 'SelectAll')

  // After a paste or "select all" the caret stands in the field itself, not in its text. The engine then overlooks the
  // field, and would go on to the line above or below.
  editor.on('keydown', (event) => {
    const { key, shiftKey, ctrlKey, altKey, metaKey } = event
    const isHome = key === 'Home'
    if (!(isHome || key === 'End') || shiftKey || ctrlKey || altKey || metaKey || event.isDefaultPrevented()) return
    const field = fieldAtCaret()
    const { startContainer, endContainer } = editor.selection.getRng()
    if (!field || field !== (isHome ? startContainer : endContainer)) return
    event.preventDefault()
    const selection = editor.selection.getSel()!
    selection.modify('move', isHome ? 'backward' : 'forward', 'lineboundary')
    // From a symbol at the edge the browser goes on, too.
    if (!field.contains(selection.focusNode)) (isHome ? setCaret : setCaretAtEnd)(editor, field)
  })

  editor.on('keydown', (event) => {
    const isKey = event.ctrlKey && !event.altKey && ['Home', 'End'].includes(event.key)
    if (!isKey || event.isDefaultPrevented()) return
    const field = fieldAtCaret()
    const leavesTitle = event.key === 'End' && !event.shiftKey && field === titleHeading(editor)
    // The browser would select beyond the field, and the next key would delete its whole block.
    const fieldEnds = field && event.shiftKey && { start: { node: field, offset: 0 }, end: endOf(field) }
    const ends = fieldEnds || ((!field || leavesTitle) && contentEnds())
    if (!ends) return
    event.preventDefault()
    if (leavesTitle) editor.getBody().focus()
    const { anchorNode, anchorOffset } = editor.getWin().getSelection()!
    const fixed = event.shiftKey && anchorNode && { node: anchorNode, offset: anchorOffset }
    const isStart = event.key === 'Home'
    selectContent(editor, isStart || !fixed ? ends.start : fixed, !isStart || !fixed ? ends.end : fixed, !isStart)
    if (!fixed) editor.selection.collapse(isStart)
    editor.selection.scrollIntoView()
    // Which selects anew, and always forwards.
    editor.selection.setRng(editor.selection.getRng(), !isStart)
  })
}
