/** Title and configuration outlive every edit of the content, such as typing over "select all". */
import type { Editor } from 'hugerte'
import { selectContent, selectWholeBlocks } from '../selectioncontrol/edge-lines'
import { isAtContentStart } from '../selectioncontrol/first-line'
import { isLoadingNote } from '../shared/blocks'
import { rangeOverContents, setCaretAtContentStart } from '../shared/caret'
import { closest, firstContentElement, headEnd, POPUP, titleHeading } from '../shared/dom'
import { before } from '../shared/points'

const MODIFIERS = ['Control', 'Shift', 'Alt', 'Meta']
const MOVES = /^(Arrow|Page|Home|End)/

export function keepHeadOutOfEdits(editor: Editor) {
  const narrow = () => narrowSelection(editor)
  const settle = () => {
    narrow()
    selectWholeBlocks(editor)
  }
  // Before the engine's own handlers, and before those of every plug-in.
  editor.on('cut paste compositionstart', settle, true)
  // A note that was only opened has no selection yet, and the toolbar works all the same.
  editor.on('BeforeExecCommand', ({ command }) => {
    // The first click into a note gives it the focus, and is still on its way to the title or a table cell.
    if (command !== 'mceFocus' && !isLoadingNote(editor)) settle()
  })
  editor.on(
    'keydown',
    (event) => {
      if (MOVES.test(event.key)) narrow()
      else if (!MODIFIERS.includes(event.key)) settle()
      // It would reach for the configuration block. In a list it takes the item out of the list instead.
      const isParagraph = firstContentElement(editor)?.matches('p')
      if (event.key === 'Backspace' && isParagraph && isAtContentStart(editor)) event.preventDefault()
    },
    true,
  )
  // At the first key of a word it is too late: a change of the selection costs an input method that word.
  editor.on('keyup', ({ key }) => {
    if (MOVES.test(key)) narrow()
  })
  editor.on('mouseup', () => {
    if (!editor.selection.isCollapsed()) narrow()
  })
}

function narrowSelection(editor: Editor) {
  const head = headEnd(editor)
  const range = editor.selection.getRng().cloneRange()
  if (!head || titleHeading(editor)?.contains(range.commonAncestorContainer) || closest(range.startContainer, POPUP))
    return
  const content = rangeOverContents(editor, editor.getBody())
  content.setStartAfter(head)
  if (content.comparePoint(range.startContainer, range.startOffset) >= 0) return

  const first = firstContentElement(editor)
  if (!first) head.after(editor.dom.create('p', {}, '<br data-mce-bogus="1">'))
  if (range.collapsed || !first || !range.intersectsNode(first)) return setCaretAtContentStart(editor)
  const end = { node: range.endContainer, offset: range.endOffset }
  selectContent(editor, before(first), end, editor.selection.isForward())
}
