/** The caret goes on behind a block that was inserted, and behind a last block when the paper below it is clicked. */
import type { Editor } from 'hugerte'
import { setCaretAfter } from '../shared/caret'
import { closest, contentElements, FILLER, matches } from '../shared/dom'

const BLOCK = 'div[contenteditable="false"][data-qnote-tag]'

export function goOnBehindBlocks(editor: Editor) {
  // The engine selects a block that it has inserted, and the next key, file or recording would take its place.
  editor.on('SetContent', ({ selection }) => {
    const block = editor.selection.getNode()
    if (selection && block.matches(BLOCK)) setCaretAfter(editor, block)
  })

  // The engine's line for the caret beside a block is saved once text was typed in it. With a format that is chosen there
  // it holds more than the caret, and a paste into it would be lost. And the engine itself makes a line of it only when
  // the key is up, with an undo step for the first letter alone.
  editor.on('FormatApply input', () => {
    const line = closest(editor.selection.getRng().startContainer, 'p[data-mce-caret]')
    if (!line?.textContent.replaceAll(FILLER, '') && !line?.querySelector('#_mce_caret')) return
    for (const name of ['data-mce-caret', 'data-mce-bogus', 'style', 'data-mce-style']) line.removeAttribute(name)
    editor.selection.setRng(editor.selection.getRng())
  })

  editor.on('click', ({ target, clientY }) => {
    const last = matches(target, 'html, body') && contentElements(editor).at(-1)
    if (!last || !last.matches(BLOCK) || clientY < last.getBoundingClientRect().bottom) return
    if (editor.selection.isCollapsed()) setCaretAfter(editor, last)
  })
}
