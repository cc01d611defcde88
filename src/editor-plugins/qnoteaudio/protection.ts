/** A recording in progress can't be deleted or replaced by a key, or be part of a selection that the mouse makes. */
import type { Editor, EditorEvent } from 'hugerte'
import { FILLER, findInNote } from '../shared/dom'
import { showMessage } from '../shared/events'
import { isDeleteKey } from '../shared/keys'
import { after, before, isBefore, rangeBetween } from '../shared/points'
import { BLOCK, RECORDING_VIEW } from './audio-block'

export function protectRunningRecording(editor: Editor) {
  const refuse = (event: EditorEvent<unknown>) => {
    event.preventDefault()
    event.stopImmediatePropagation()
    showMessage(editor, 'warning', '录音未完成，无法删除')
  }
  // Before the plug-ins that delete a selection by themselves.
  editor.on(
    'keydown',
    (event) => {
      const isReached = isDeleteKey(event) && recordingAtCaret(editor, event.key === 'Delete')
      if (isReached || (replacesSelection(event) && selectedRecording(editor))) refuse(event)
    },
    true,
  )
  editor.on('BeforeExecCommand', (event) => {
    if (/^(delete|forwarddelete|mceinsertcontent)$/i.test(event.command) && selectedRecording(editor)) refuse(event)
  })
  // An input method can't be refused, so its word goes beside the selection.
  editor.on('compositionstart', () => void (selectedRecording(editor) && editor.selection.collapse()), true)

  editor.on('mouseup', () => {
    const block = selectedRecording(editor)
    // A click on the block itself selects it too, and is no attempt at anything.
    const wasClicked = editor.selection.getNode() === block
    if (!block) return
    editor.selection.collapse(!wasClicked)
    if (!wasClicked) showMessage(editor, 'warning', '录音未完成，无法操作')
  })
}

function replacesSelection(event: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey } = event
  const isTyping = key?.length === 1 && !ctrlKey && !metaKey
  return isDeleteKey(event) || key === 'Enter' || isTyping || ((ctrlKey || metaKey) && key === 'x')
}

const runningRecordings = (editor: Editor) => findInNote(editor, `${BLOCK}:has(> ${RECORDING_VIEW})`)

function selectedRecording(editor: Editor): HTMLElement | undefined {
  const range = editor.selection.getRng()
  return range.collapsed ? undefined : runningRecordings(editor).find((block) => range.intersectsNode(block))
}

/** The one that the key would reach: between it and the caret there is only the end or the start of the caret's line. */
function recordingAtCaret(editor: Editor, isForward: boolean): HTMLElement | undefined {
  const { startContainer: node, startOffset: offset } = editor.selection.getRng()
  return runningRecordings(editor).find((block) => {
    if (isBefore(before(block), { node, offset }) === isForward) return false
    const gap = isForward ? rangeBetween({ node, offset }, before(block)) : rangeBetween(after(block), { node, offset })
    const passed = gap.cloneContents()
    return (
      !passed.textContent.replaceAll(FILLER, '') &&
      !passed.querySelector('[data-qnote-tag]') &&
      passed.querySelectorAll('p, li').length <= 1
    )
  })
}
