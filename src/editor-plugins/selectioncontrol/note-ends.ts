/**
 * "Select all" takes the content of the note, and the keys that go to the ends of a note stay in its content. The
 * browser would begin at the title, which no edit of the content may touch.
 */
import type { Editor } from 'hugerte'
import { rangeOverContents, setCaret, setCaretAtEnd } from '../shared/caret'
import { closest, contentElements, FILLER, findAll, titleHeading } from '../shared/dom'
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

  // In an empty field the engine would go on to the line above or below. It also would where the caret stands in the
  // field's element and not in its text, as after a paste or "select all". So the caret goes into the text first.
  editor.on('keydown', (event) => {
    const isKey = ['Home', 'End'].includes(event.key) && !event.ctrlKey && !event.metaKey
    const field = isKey && fieldAtCaret()
    if (!field) return
    if (!field.textContent.replaceAll(FILLER, '')) return event.preventDefault()
    const isHome = event.key === 'Home'
    const caret = editor.selection.getRng().cloneRange()
    caret.collapse(isHome)
    if (event.shiftKey || caret.startContainer !== field) return
    const line = findAll(field, 'p').at(isHome ? 0 : -1)
    if (line) return (isHome ? setCaret : setCaretAtEnd)(editor, line)
    const text = new Text(FILLER)
    caret.insertNode(text)
    setCaret(editor, text)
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
