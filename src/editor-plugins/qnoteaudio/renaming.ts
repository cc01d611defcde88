/** A click on the name of a selected recording makes the name editable. */
import type { Editor } from 'hugerte'
import { rangeOverContents } from '../shared/caret'
import { FILLER, findInNote } from '../shared/dom'
import { delegateEvent, later } from '../shared/events'
import { changeQuietly } from '../shared/quiet-change'
import { BLOCK, NAME_HEADING, RECORD } from './audio-block'

const editedHeading = (editor: Editor) => editor.getBody().querySelector<HTMLElement>(`${NAME_HEADING}.edit`)

export function allowRenaming(editor: Editor) {
  delegateEvent(editor, `.ordinary ${NAME_HEADING}.readonly`, 'click', (heading) => {
    // The engine's own handling of the click gives the focus back to the note.
    if (editor.selection.getNode() === heading.closest(BLOCK)) later(editor, 0, () => toEditStatus(editor, heading))
  })
  editor.on('keydown', (event) => {
    if (event.key === 'Enter' && !event.isComposing && toReadyOnlyStatus(editor)) event.preventDefault()
  })
  editor.on('SelectionChange', () => {
    if (!editor.getBody().querySelector(BLOCK)) return
    const current = editor.selection.getNode().closest(BLOCK)
    if (editedHeading(editor)?.closest(BLOCK) !== current) toReadyOnlyStatus(editor)
    if (!editor.QnoteIsDragging) markSelected(editor, current)
  })
  // The note may be left with the caret still in the name.
  editor.on('blur endRecordingAudio', () => void toReadyOnlyStatus(editor))
}

/** The engine takes its mark off a block when the caret enters it. */
function markSelected(editor: Editor, current: Element | null) {
  const isRenamed = Boolean(editedHeading(editor)) && !editor.getBody().classList.contains('selectionActive')
  const isMarked = isRenamed || editor.selection.getNode() === current
  for (const block of findInNote(editor, BLOCK)) {
    editor.dom.setAttrib(block, 'data-mce-selected', isMarked && block === current ? '1' : null)
  }
}

function toEditStatus(editor: Editor, heading: HTMLElement) {
  changeQuietly(editor, () => {
    heading.classList.replace('readonly', 'edit')
    heading.contentEditable = 'true'
  })
  heading.focus()
  editor.selection.setRng(rangeOverContents(editor, heading))
}

/** Returns whether a name was being edited. */
export function toReadyOnlyStatus(editor: Editor): boolean {
  const heading = editedHeading(editor)
  if (!heading) return false
  const block = heading.closest<HTMLElement>(BLOCK)!
  const record = block.querySelector<HTMLElement>(RECORD)!
  const hasCaret = heading.contains(editor.selection.getNode())
  const name = heading.textContent.replaceAll(FILLER, '').trim() || record.dataset.name!
  changeQuietly(editor, () => {
    heading.classList.replace('edit', 'readonly')
    heading.removeAttribute('contenteditable')
    record.dataset.name = name
    for (const label of block.querySelectorAll('.audio-ready__name')) label.textContent = name
  })
  if (hasCaret && editor.hasFocus()) editor.selection.select(block)
  editor.getContent()
  return true
}
