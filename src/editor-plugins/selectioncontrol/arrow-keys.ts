/** Helps the arrow keys out of a selection, and out of the texts in a block, where browser and engine leave them stuck. */
import type { Editor } from 'hugerte'
import { setCaret, setCaretAfter, setCaretAtEnd, setCaretBefore } from '../shared/caret'
import { closest, findAll, matches, TITLE_BLOCK } from '../shared/dom'
import { later } from '../shared/events'
import { isInRightToLeftLine } from '../shared/text-direction'

const BLOCK = `[data-qnote-tag]:not(${TITLE_BLOCK})`
const FIELD = '[contenteditable="true"]:not(input)'

export function guideArrowKeys(editor: Editor) {
  editor.on('keydown', (event) => {
    const { key, shiftKey, ctrlKey, altKey, metaKey } = event
    if (!key?.startsWith('Arrow') || shiftKey || ctrlKey || altKey || metaKey || event.isDefaultPrevented()) return
    const { startContainer, startOffset, collapsed } = editor.selection.getRng()
    const isForward = key === 'ArrowDown' || key === (isInRightToLeftLine(startContainer) ? 'ArrowLeft' : 'ArrowRight')
    const field = closest(startContainer, `${BLOCK} ${FIELD}`)
    const isBlockSelected = matches(editor.selection.getNode(), '[data-mce-selected]')

    if (!collapsed && !isBlockSelected && /Left|Right/.test(key)) {
      event.preventDefault()
      editor.selection.collapse(!isForward)
    } else if (collapsed && field) {
      later(editor, 0, () => {
        const now = editor.selection.getRng()
        const isStuck =
          !event.isDefaultPrevented() && now.startContainer === startContainer && now.startOffset === startOffset
        // The engine also puts the caret between the parts of a block, where nothing can be typed.
        const isLost = closest(field, BLOCK)!.contains(now.startContainer) && !closest(now.startContainer, FIELD)
        if (isStuck || isLost) leaveField(editor, field, isForward)
      })
    }
  })
}

/** For the next text in the block, or else for the line beside the block. */
function leaveField(editor: Editor, field: HTMLElement, isForward: boolean) {
  const block = closest(field, BLOCK)!
  const fields = findAll(block, FIELD)
  const next = block.matches('.plugin-table') ? undefined : fields[fields.indexOf(field) + (isForward ? 1 : -1)]
  ;(next ?? editor.getBody()).focus()
  if (next) (isForward ? setCaret : setCaretAtEnd)(editor, next)
  else (isForward ? setCaretAfter : setCaretBefore)(editor, block)
}
