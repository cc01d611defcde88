/** A recording in progress can't be deleted by a key, or be part of a selection. */
import type { Editor } from 'hugerte'
import { findInNote } from '../shared/dom'
import { showMessage } from '../shared/events'
import { isDeleteKey } from '../shared/keys'
import { BLOCK, RECORDING_VIEW } from './audio-block'

export function protectRunningRecording(editor: Editor) {
  const refuseDeletion = (event: KeyboardEvent) => {
    if (!isDeleteKey(event) || !selectedRecording(editor)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    showMessage(editor, 'warning', '录音未完成，无法删除')
  }
  // Before the plug-ins that delete a selection by themselves.
  editor.on('keydown', refuseDeletion, true)

  editor.on('mouseup', () => {
    const block = selectedRecording(editor)
    // A click on the block itself selects it too, and is no attempt at anything.
    const wasClicked = editor.selection.getNode() === block
    if (!block) return
    editor.selection.collapse(!wasClicked)
    if (!wasClicked) showMessage(editor, 'warning', '录音未完成，无法操作')
  })
}

function selectedRecording(editor: Editor): HTMLElement | undefined {
  const range = editor.selection.getRng()
  if (range.collapsed) return undefined
  return findInNote(editor, `${BLOCK}:has(> ${RECORDING_VIEW})`).find((block) => range.intersectsNode(block))
}
