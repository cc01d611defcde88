/** Lets a dragged symbol or block land where the mouse was released, however fast that was. */
import type { Editor } from 'hugerte'
import { later } from '../shared/events'

export function settleQuickDrops(editor: Editor) {
  // The engine puts the caret where a dragged element will land, but some time after the mouse has moved there, and
  // leaves out moves that follow fast. So a release waits for one more move.
  editor.on(
    'mouseup',
    (event) => {
      if (!editor.QnoteIsDragging || !event.isTrusted) return
      event.stopImmediatePropagation()
      const repeatAs = (type: string) => event.target.dispatchEvent(new MouseEvent(type, event))
      later(editor, 0, () => {
        repeatAs('mousemove')
        later(editor, 0, () => {
          // Over some blocks there is no place for the caret. A release outside the page ends the drag without a drop.
          if (!editor.selection.getSel()?.rangeCount) document.dispatchEvent(new MouseEvent('mouseup'))
          repeatAs('mouseup')
        })
      })
    },
    true,
  )
}
