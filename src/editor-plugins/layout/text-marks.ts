/** The small marks that follow what is typed into a layout. The style sheet draws them from these attributes. */
import type { Editor } from 'hugerte'
import { findAll, findInNote } from '../shared/dom'

export function markTexts(editor: Editor) {
  // The placeholder shows in a part that is empty, and browser and engine leave a line break in one.
  for (const part of findInNote(editor, '.plugin-layout [data-qnote-placeholder]')) {
    if (!editor.composing && /^(<p[^>]*>)?<br[^>]*>(<\/p>)?$/.test(part.innerHTML)) part.replaceChildren()
  }
  // The year stands out until the date is changed.
  for (const date of findInNote(editor, '.plugin-layout-quote-title-date')) {
    const initial = date.dataset.initDate ?? ''
    date.dataset.attrDate = initial.slice(-4)
    date.classList.toggle('showRed', date.textContent === initial)
  }
  for (const date of findInNote(editor, '.plugin-layout-symbol-date')) {
    const isComposing = editor.composing && date.contains(editor.selection.getNode())
    date.dataset.qnoteDate = isComposing ? '' : date.textContent.slice(-2)
    date.classList.toggle('showBold', !isComposing)
  }

  for (const part of findInNote(editor, '.plugin-layout-quote-paragraph')) {
    for (const line of linesOf(part)) line.dataset.labelShow = String(line.textContent.endsWith('。'))
  }
  for (const part of findInNote(editor, '.plugin-layout-waterfall-title-text')) {
    const lines = linesOf(part)
    for (const line of lines) line.dataset.labelShow = 'false'
    const last = lines.at(-1)!
    if (last.textContent.endsWith('.')) last.dataset.labelShow = 'true'
    else delete last.dataset.labelShow
  }
}

/** A part holds paragraphs once Enter was pressed in it. */
function linesOf(part: HTMLElement): HTMLElement[] {
  const paragraphs = findAll(part, 'p')
  part.classList.toggle('hasp', paragraphs.length > 0)
  return paragraphs.length ? paragraphs : [part]
}
