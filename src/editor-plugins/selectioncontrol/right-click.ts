/** A right-click on the selection keeps it, also at a link or an end of the note, where it would be replaced. */
import type { Editor } from 'hugerte'
import { closest } from '../shared/dom'
import { pointAt } from '../shared/points'

const RIGHT_BUTTON = 2

export function keepSelectionForMenu(editor: Editor) {
  let kept: Range | undefined
  // Both before all other handlers: one may select anew, and another opens the menu for what is selected.
  editor.on(
    'mousedown',
    ({ button, target, clientX, clientY }) => {
      kept = undefined
      // A block is selected by itself, since its menu is for it alone.
      if (button !== RIGHT_BUTTON || closest(target, '[contenteditable="false"]')) return
      const range = editor.selection.getRng()
      const point = pointAt(editor, clientX, clientY)
      if (point && !range.collapsed && range.isPointInRange(point.node, point.offset)) kept = range.cloneRange()
    },
    true,
  )
  editor.on(
    'contextmenu',
    () => {
      if (kept) editor.selection.setRng(kept)
      // The menu key may follow.
      kept = undefined
    },
    true,
  )
}
