/** Title and configuration outlive every edit of the content, such as typing over "select all". */
import type { Editor } from 'hugerte'
import { rangeOverContents, setCaret } from '../shared/caret'
import { closest, firstContentElement, headEnd, POPUP, titleHeading } from '../shared/dom'

export function keepHeadOutOfEdits(editor: Editor) {
  const narrow = () => narrowSelection(editor)
  // Before the engine's own handlers, and before those of every plug-in.
  editor.on('cut paste compositionstart', narrow, true)
  editor.on('BeforeExecCommand', ({ command }) => {
    if (/^(delete|forwarddelete|mceinsertcontent)$/i.test(command)) narrow()
  })
  editor.on(
    'keydown',
    (event) => {
      const isTyping = event.key?.length === 1 && !event.ctrlKey && !event.metaKey
      if (isTyping || ['Backspace', 'Delete', 'Enter'].includes(event.key)) narrow()
      if (event.key === 'Backspace' && isAtContentStart(editor)) event.preventDefault()
    },
    true,
  )
}

function narrowSelection(editor: Editor) {
  const head = headEnd(editor)
  const range = editor.selection.getRng().cloneRange()
  if (!head || titleHeading(editor)?.contains(range.commonAncestorContainer) || closest(range.startContainer, POPUP))
    return
  const content = rangeOverContents(editor, editor.getBody())
  content.setStartAfter(head)
  if (content.comparePoint(range.startContainer, range.startOffset) >= 0) return

  let first = firstContentElement(editor)
  if (
    !first?.matches('p:not([contenteditable="false"])') &&
    (range.collapsed || !first || !range.intersectsNode(first))
  ) {
    first = editor.dom.create('p', {}, '<br data-mce-bogus="1">')
    head.after(first)
  }
  if (range.collapsed || !range.intersectsNode(first!)) return setCaret(editor, first!)
  if (first!.isContentEditable) range.setStart(first!.querySelector('li') ?? first!, 0)
  else range.setStartBefore(first!)
  editor.selection.setRng(range)
}

/** Backspace there would reach for the configuration block. In a list it takes the item out of the list instead. */
function isAtContentStart(editor: Editor): boolean {
  const { startContainer, startOffset, collapsed } = editor.selection.getRng()
  const first = firstContentElement(editor)
  if (!collapsed || !first?.matches('p') || !first.contains(startContainer)) return false
  const before = rangeOverContents(editor, first)
  before.setEnd(startContainer, startOffset)
  return (
    !before.toString().replaceAll('\uFEFF', '') && !before.cloneContents().querySelector('[data-qnote-tag], br, img')
  )
}
