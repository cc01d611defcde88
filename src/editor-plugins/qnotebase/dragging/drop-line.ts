/** The line that shows where a dragged block or tool would land. The caret is kept at the same place. */
import type { Editor } from 'hugerte'
import { setCaretAfter, setCaretAtEnd } from '../../shared/caret'
import { closest, CONFIG_BLOCK, MARKER, SYMBOL, TITLE_BLOCK } from '../../shared/dom'
import { cssLength, zoomOf } from '../../shared/page-zoom'

/** How far inside the text column a pointer counts that is beside it. */
const COLUMN_INSET = 10

const lineOf = (editor: Editor) => editor.getBody().querySelector<HTMLElement>('.draggerline')

export const hideDropLine = (editor: Editor) => lineOf(editor)?.classList.add('hide')
export const removeDropLine = (editor: Editor) => lineOf(editor)?.remove()

const marginOf = (editor: Editor) => parseFloat(getComputedStyle(editor.getBody()).paddingLeft) * zoomOf(editor)

/** Over the page's margin, the element at that height in the text column. */
export function elementUnder(editor: Editor, { clientX, clientY }: MouseEvent): Element | null {
  const doc = editor.getDoc()
  // The engine's ghost of a dragged block lies under the pointer too.
  const at = (x: number) =>
    doc.elementsFromPoint(x, clientY).find((each) => !each.closest('.mce-drag-container')) ?? null
  const element = at(clientX)
  return element === doc.body ? at(marginOf(editor) + COLUMN_INSET) : element
}

export function showDropLine(editor: Editor, node: Node | null) {
  const block = closest(node, `[data-qnote-tag]:not(${MARKER}, ${SYMBOL}, qnote-inline-unknown), p.hasrt`)
  const target = closest(node, 'li') ?? block ?? closest(node, 'p:not([data-mce-caret])')
  if (!target || target.matches(`${TITLE_BLOCK}, ${CONFIG_BLOCK}`)) return
  if (target === block) setCaretAfter(editor, target)
  else setCaretAtEnd(editor, target)

  const line =
    lineOf(editor) ??
    editor.getBody().appendChild(editor.dom.create('div', { class: 'draggerline', 'data-mce-bogus': 'all' }))
  line.style.top = cssLength(editor, target.getBoundingClientRect().bottom)
  line.style.marginInline = cssLength(editor, marginOf(editor))
  line.classList.remove('hide')
}
