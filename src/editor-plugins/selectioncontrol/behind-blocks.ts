/** The caret goes on behind a block that was inserted, and behind a last block when the paper below it is clicked. */
import type { Editor } from 'hugerte'
import { setCaretAfter } from '../shared/caret'
import { contentElements, matches } from '../shared/dom'

const BLOCK = 'div[contenteditable="false"][data-qnote-tag]'

export function goOnBehindBlocks(editor: Editor) {
  // The engine selects a block that it has inserted, and the next key, file or recording would take its place.
  editor.on('SetContent', ({ selection }) => {
    const block = editor.selection.getNode()
    if (selection && block.matches(BLOCK)) setCaretAfter(editor, block)
  })

  editor.on('click', ({ target, clientY }) => {
    const last = matches(target, 'html, body') && contentElements(editor).at(-1)
    if (!last || !last.matches(BLOCK) || clientY < last.getBoundingClientRect().bottom) return
    if (editor.selection.isCollapsed()) setCaretAfter(editor, last)
  })
}
