/**
 * The caret at the start of the content. Behind it stands the hidden configuration block, which the engine takes for a
 * place to go to.
 */
import type { Editor } from 'hugerte'
import { isLoadingNote } from '../shared/blocks'
import { setCaretAtEnd } from '../shared/caret'
import { FILLER, firstContentElement, headEnd, titleHeading } from '../shared/dom'
import { after, isBefore, rangeBetween } from '../shared/points'
import { isInRightToLeftLine } from '../shared/text-direction'

export function guideKeysInFirstLine(editor: Editor) {
  editor.on('keydown', (event) => {
    const { key, shiftKey, ctrlKey, altKey, metaKey } = event
    if (shiftKey || ctrlKey || altKey || metaKey || event.isDefaultPrevented()) return
    if (key === 'Home') return addLineAboveContent(editor)

    const isRtl = isInRightToLeftLine(editor.selection.getRng().startContainer)
    if (key !== (isRtl ? 'ArrowRight' : 'ArrowLeft') || !isAtContentStart(editor)) return
    event.preventDefault()
    const heading = titleHeading(editor)
    if (heading?.isContentEditable) setCaretAtEnd(editor, heading)
  })
}

/**
 * Between two blocks the engine shows the caret at the first one, unless the caret moves forward. When the only block was
 * deleted, there is no line for it at all, and an input method needs one before its first key.
 */
export function keepCaretBelowHead(editor: Editor) {
  editor.on('SetSelectionRange', (event) => {
    const { startContainer, startOffset, collapsed } = event.range
    const head = headEnd(editor)
    if (!head || !collapsed || startContainer.childNodes[startOffset - 1] !== head) return
    event.forward = true
    if (firstContentElement(editor) || isLoadingNote(editor)) return
    const line = editor.dom.create('p', {}, '<br data-mce-bogus="1">')
    head.after(line)
    event.range.setStart(line, 0)
    event.range.collapse(true)
  })
}

/** Below another line, the engine finds the start of the first one. */
function addLineAboveContent(editor: Editor) {
  const line = editor.dom.create('p', { 'data-mce-bogus': 'all' }, '<br>')
  headEnd(editor)?.after(line)
  // All handlers of the key have run by then, and nothing was drawn yet.
  queueMicrotask(() => line.remove())
}

/** A to-do list carries a note tag too, and the caret stands in it. */
const SHOWN = '[data-qnote-tag]:not(dl), br, img'

/** Whether no text, symbol or block of the note stands before the caret. */
export function isAtContentStart(editor: Editor): boolean {
  const { startContainer: node, startOffset: offset, collapsed } = editor.selection.getRng()
  const [head, first] = [headEnd(editor), firstContentElement(editor)]
  if (!collapsed || !head || !isBefore(after(head), { node, offset })) return false
  if (first && isBefore(after(first), { node, offset })) return false
  const passed = rangeBetween(after(head), { node, offset })
  return !passed.toString().replaceAll(FILLER, '') && !passed.cloneContents().querySelector(SHOWN)
}
