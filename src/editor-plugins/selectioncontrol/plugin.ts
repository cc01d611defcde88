/** What the engine's selection can't do: dragging across non-editable elements, and handles at a formatted range. */
import type { Editor } from 'hugerte'
import { fire, later, type NoArguments } from '../shared/events'
import { throttle } from '../shared/throttle'
import { addDragSelection } from './drag-selection'
import { guideArrowKeys } from './arrow-keys'
import { goOnBehindBlocks } from './behind-blocks'
import { settleEdgeLines } from './edge-lines'
import { guideKeysInFirstLine, keepCaretBelowHead } from './first-line'
import { addHandles } from './handles'
import { reachNoteEnds } from './note-ends'
import { settleQuickDrops } from './quick-drops'
import { keepSelectionForMenu } from './right-click'
import { keepTripleClickInLine } from './triple-click'

declare module '../shared/events' {
  interface NoteEvents {
    qnoteDrawSelection: NoArguments
    /** The mouse was released outside the editing document. */
    qnoteMouseUp: NoArguments
    /** The page has scrolled under a pointer that stands still. */
    qnotePageScroll: NoArguments
  }
}

const DRAW_SELECTION_MS = 10

export default function selectioncontrol(editor: Editor) {
  editor.on(
    'SelectionChange',
    throttle(editor, DRAW_SELECTION_MS, () => void fire(editor, 'qnoteDrawSelection')),
  )
  addHandles(editor)
  addDragSelection(editor)
  settleEdgeLines(editor)
  reachNoteEnds(editor)
  guideArrowKeys(editor)
  guideKeysInFirstLine(editor)
  keepCaretBelowHead(editor)
  goOnBehindBlocks(editor)
  settleQuickDrops(editor)
  keepTripleClickInLine(editor)
  keepSelectionForMenu(editor)
  editor.on('mouseup keydown', () => {
    editor.qnoteSelctionChanging = false
    // The engine drops a dragged block on this same release, and the drop asks what was dragged.
    later(editor, 0, () => (editor.QnoteIsDragging = false))
  })
}
